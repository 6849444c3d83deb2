/*
 * Declares the requests through which a page lists EdgeOne Pages projects, deploys a local path to
 * one of them and reads its deployments. A project is addressed by its id together with the
 * credential of its account. The two choosers are built by shared helpers from `./storage`.
 */
import { request } from './declare';
import { selectFiles, selectFolder } from './storage';

export type PagesEnvironment = 'Production' | 'Preview';

/** Statuses and times are the service's own texts. */
export interface PagesLatestDeployment {
  deploymentId: string;
  status?: string;
  env?: string;
  previewUrl?: string;
  createdOn?: string;
}

/**
 * Only adds fields, so code written for a project's latest deployment also takes a row of the
 * deployment list.
 */
export interface PagesDeployment extends PagesLatestDeployment {
  /** Milliseconds. */
  buildCost?: number | null;
  modifiedOn?: string;
}

export interface PagesProject {
  projectId: string;
  name: string;
  status?: string;
  provider?: string;
  area?: string;
  presetDomain?: string;
  presetDomainStatus?: string;
  customDomains: { domain: string; status?: string }[];
  nodejsVersion?: string;
  createdOn?: string;
  modifiedOn?: string;
  /**
   * May be null, so a page must check it before it reads a field such as `previewUrl`.
   */
  deployment: PagesLatestDeployment | null;
}

export interface PagesProjectList {
  projects: PagesProject[];
  totalCount: number;
}

/** The projects of one reply. */
export const PAGE_SIZE = 10;

/**
 * Takes a number only, unlike the accounts in `dns.ts`: an id that is still a text must be
 * converted first.
 */
interface Account {
  credentialId: number;
}
export type PagesProjectRef = Account & { projectId: string };

export const edgeonePages = {
  edgeonePagesProjectList:
    request<(query: Account & { offset?: number; keyword?: string }) => PagesProjectList>(
      'edgeonePages:projectList',
    ),
  /** Returns the id of the task. */
  edgeonePagesDeploy:
    request<(order: PagesProjectRef & { localPath: string; env?: PagesEnvironment }) => string>(
      'edgeonePages:deploy',
    ),
  edgeonePagesDeploymentList: request<(project: PagesProjectRef) => PagesDeployment[]>(
    'edgeonePages:deploymentList',
  ),
  edgeonePagesResolvePreviewUrl: request<(preview: Account & { url: string }) => string>(
    'edgeonePages:resolvePreviewUrl',
  ),
  edgeonePagesSelectFolder: selectFolder('edgeonePages:selectFolder'),
  edgeonePagesSelectFile: selectFiles('edgeonePages:selectFile'),
};
