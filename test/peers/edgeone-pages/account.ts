/*
 * Keeps the projects and deployments of one EdgeOne Pages account in memory and answers the API's
 * actions on them. A test adds projects with `add`, and actions look them up by id, refusing
 * unknown ones. Creating a deployment queues the project's build statuses, and each later look at
 * that deployment takes the next, so a build advances by polling rather than by time.
 */
import type { DeploymentRecord, ProjectRecord } from '../../../main/edgeone-pages/projects';
import { Refused } from '../dns/zone';
import { BUCKET, TEMPORARY_KEYS } from './bucket';

/**
 * The fields of all actions in one type; each action reads only those it needs.
 */
export interface Fields {
  ProjectId: string;
  Offset: number;
  Limit: number;
  Filters?: { Name: string; Values: string[] }[];
  DeploymentIds?: string[];
  Env: string;
  TempBucketPath: string;
  Text: string;
}

export interface Project {
  record: ProjectRecord;
  /** Newest first. */
  deployments: DeploymentRecord[];
  /** The statuses that each new build goes through, one for every look at it. */
  build: string[];
  /** Where its new deployments can be looked at. */
  previewUrl?: string;
}

/** The projects of one account, and the actions of the API on them. It starts without any. */
export function createAccount() {
  const projects: Project[] = [];
  // Held apart from the records so that the queue does not show in replies. It is keyed by object
  // identity, so a deployment must be changed in place and not replaced by a copy.
  const statusesToCome = new WeakMap<DeploymentRecord, string[]>();
  // Counts across projects, which keeps ids distinct in the whole account.
  let deploymentCount = 0;

  function projectOf({ ProjectId }: Fields): Project {
    const project = projects.find(({ record }) => record.ProjectId === ProjectId);
    if (!project) throw new Refused('项目不存在');
    return project;
  }

  function addDeployment(project: Project, fields: Partial<DeploymentRecord> = {}): DeploymentRecord {
    const id = `dp${++deploymentCount}`;
    const deployment = {
      DeploymentId: id,
      Status: 'Success',
      BuildCost: 12_340,
      Env: 'Production',
      PreviewUrl: project.previewUrl ?? `https://${project.record.Name}-${id}.pages.example`,
      CreatedOn: new Date().toISOString(),
      ...fields,
    };
    // Goes to the front because `DescribePagesProjects` shows the first entry as the project's
    // deployment.
    project.deployments.unshift(deployment);
    return deployment;
  }

  const actions: Record<string, (fields: Fields) => object> = {
    DescribePagesProjects({ Offset, Limit, Filters }) {
      // Only the first value of the first filter counts, as part of the project's name; without
      // filters it is empty text, which matches each name.
      const found = projects.filter(({ record }) => record.Name.includes(Filters?.[0]!.Values[0] ?? ''));
      const shown = found.slice(Offset, Offset + Limit);
      return {
        TotalCount: found.length,
        Projects: shown.map(({ record, deployments }) => ({ ...record, Deployment: deployments[0] })),
      };
    },
    DescribePagesDeployments(fields) {
      // Leaving out `DeploymentIds` selects all deployments, but an empty list selects none.
      const Deployments = projectOf(fields)
        .deployments.filter(({ DeploymentId }) => fields.DeploymentIds?.includes(DeploymentId) ?? true)
        .slice(0, fields.Limit);
      // With a build of "Running" then "Failure", the first look gives "Running", the second
      // "Failure", and later ones stay there. Deployments outside the reply do not advance.
      for (const deployment of Deployments)
        deployment.Status = statusesToCome.get(deployment)?.shift() ?? deployment.Status;
      return { Deployments };
    },
    DescribePagesCosTempToken: (fields) => ({
      ...BUCKET,
      TargetPath: `upload/${projectOf(fields).record.Name}`,
      Credentials: TEMPORARY_KEYS,
    }),
    CreatePagesDeployment(fields) {
      const project = projectOf(fields);
      if (project.record.Provider !== 'Upload') throw new Refused('项目不支持直接上传');
      const deployment = addDeployment(project, { Status: 'Pending', Env: fields.Env });
      // Copied because the looks shift entries off the queue, which would otherwise empty the
      // project's own list for its next build.
      statusesToCome.set(deployment, [...project.build]);
      return { DeploymentId: deployment.DeploymentId };
    },
    DescribePagesEncipherToken: ({ Text }) => ({ Token: `token-for-${Text}`, Timestamp: 1_800_000_000 }),
  };

  return {
    projects,
    actions,
    addDeployment,
    /** Its id is "pages-<name>", and its files go under "upload/<name>" in the bucket. */
    add(name: string, fields: Partial<ProjectRecord> = {}): Project {
      const record = {
        ProjectId: `pages-${name}`,
        Name: name,
        Status: 'Normal',
        Provider: 'Upload',
        Area: 'global',
        PresetDomain: `${name}.pages.example`,
        ModifiedOn: new Date().toISOString(),
        ...fields,
      };
      // The caller gets the stored object itself, so setting `build` or `previewUrl` on it affects
      // deployments created afterwards.
      const project = { record, deployments: [], build: ['Success'] };
      projects.push(project);
      return project;
    },
  };
}
