/*
 * Reads projects, deployments and preview tokens from the Pages API and converts the service's
 * records into the types of the bridge. Each exported function makes one request through
 * pagesApiRequest, replaces a null list with an empty one and keeps no state between calls.
 * getDeploymentList serves both the history of a project and the polling of a single deployment.
 */
import {
  PAGE_SIZE,
  type PagesDeployment,
  type PagesLatestDeployment,
  type PagesProject,
  type PagesProjectList,
} from '@bridge/edgeone-pages';
import { pagesApiRequest } from './client';

/**
 * Holds for lookups by ID as well, so a call with more than five IDs still asks for five records
 * at most.
 */
const NEWEST_DEPLOYMENTS = 5;
const TOKEN_REFUSED = '获取加密 Token 失败: ';

export interface DeploymentRecord {
  DeploymentId: string;
  Status?: string;
  BuildCost?: number | null;
  Env?: string;
  PreviewUrl?: string;
  CreatedOn?: string;
  ModifiedOn?: string;
}

export interface ProjectRecord {
  ProjectId: string;
  Name: string;
  Status?: string;
  Provider?: string;
  Area?: string;
  PresetDomain?: string;
  PresetDomainStatus?: string;
  /**
   * Null as well as a missing field becomes an empty list in toProject.
   */
  CustomDomains?: { Domain: string; Status?: string }[] | null;
  NodejsVersion?: string;
  CreatedOn?: string;
  ModifiedOn?: string;
  Deployment?: DeploymentRecord | null;
}

/**
 * The short form kept inside a project; toDeployment adds the build cost and the time of change
 * for the history.
 */
const toLatestDeployment = (record: DeploymentRecord): PagesLatestDeployment => ({
  deploymentId: record.DeploymentId,
  status: record.Status,
  env: record.Env,
  previewUrl: record.PreviewUrl,
  createdOn: record.CreatedOn,
});

const toDeployment = (record: DeploymentRecord): PagesDeployment => ({
  ...toLatestDeployment(record),
  buildCost: record.BuildCost,
  modifiedOn: record.ModifiedOn,
});

const toProject = (record: ProjectRecord): PagesProject => ({
  projectId: record.ProjectId,
  name: record.Name,
  status: record.Status,
  provider: record.Provider,
  area: record.Area,
  presetDomain: record.PresetDomain,
  presetDomainStatus: record.PresetDomainStatus,
  customDomains: (record.CustomDomains ?? []).map(({ Domain, Status }) => ({
    domain: Domain,
    status: Status,
  })),
  nodejsVersion: record.NodejsVersion,
  createdOn: record.CreatedOn,
  modifiedOn: record.ModifiedOn,
  deployment: record.Deployment ? toLatestDeployment(record.Deployment) : null,
});

/**
 * The offset counts projects, not pages: the third page starts at 2 × PAGE_SIZE. An empty or
 * missing keyword spreads to nothing, which leaves Filters out of the request.
 */
export async function getProjectList(
  credentialId: number,
  offset: number,
  keyword?: string,
): Promise<PagesProjectList> {
  const { Projects, TotalCount } = await pagesApiRequest<{
    Projects: ProjectRecord[] | null;
    TotalCount: number;
  }>(credentialId, 'DescribePagesProjects', {
    Offset: offset,
    Limit: PAGE_SIZE,
    OrderBy: 'CreatedOn',
    ...(keyword && { Filters: [{ Name: 'Name', Values: [keyword] }] }),
  });
  const projects = (Projects ?? []).map(toProject);
  // A missing or zero total falls back to the length of this page: three projects without a total
  // give 3, while an empty page with a total of 40 keeps 40.
  return { projects, totalCount: TotalCount || projects.length };
}

/** The newest deployments of a project, newest first, or those with the given ids. */
export async function getDeploymentList(
  credentialId: number,
  projectId: string,
  ids?: string[],
): Promise<PagesDeployment[]> {
  // Leaving out ids asks for the newest. An empty array is truthy and would still be sent as
  // DeploymentIds.
  const { Deployments } = await pagesApiRequest<{ Deployments: DeploymentRecord[] | null }>(
    credentialId,
    'DescribePagesDeployments',
    {
      ProjectId: projectId,
      Offset: 0,
      Limit: NEWEST_DEPLOYMENTS,
      OrderBy: 'CreatedOn',
      Order: 'Desc',
      ...(ids && { DeploymentIds: ids }),
    },
  );
  return (Deployments ?? []).map(toDeployment);
}

/** The address with the token without which a preview does not open. */
export async function resolvePreviewUrl(credentialId: number, url: string): Promise<string> {
  const { Token, Timestamp } = await pagesApiRequest<{ Token: string; Timestamp: number }>(
    credentialId,
    'DescribePagesEncipherToken',
    { Text: url.replace(/^https?:\/\//, '') },
    TOKEN_REFUSED,
  );
  if (!Token) throw new Error(`${TOKEN_REFUSED}应答中没有 Token`);
  return `${url}?eo_token=${Token}&eo_time=${Timestamp}`;
}
