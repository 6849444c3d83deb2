/*
 * Connects the Pages channels to their checks and to the code that talks to the service. Handlers
 * receive unknown arguments and validate them before anything else happens. Queries then go
 * through wrappers that log failures, while a deployment is started as a task and its handler
 * returns the string from startTask without waiting for the upload.
 */
import { edgeonePages, type PagesProjectRef } from '@bridge/edgeone-pages';
import { membersOf } from '../core/checks';
import { handle, handleFrom, logged } from '../core/ipc';
import { translated } from '../core/reason';
import { validateCredentialId } from '../credential/checks';
import { startTask } from '../task/manager';
import { showOpenDialog } from '../window/file-dialogs';
import {
  validateEnv,
  validateKeyword,
  validateLocalPath,
  validateOffset,
  validateProjectId,
  validateUrl,
} from './checks';
import { deployProject } from './deploy';
import { getDeploymentList, getProjectList, resolvePreviewUrl } from './projects';

const listProjects = logged('获取EdgeOne Pages项目列表', '', getProjectList);
const listDeployments = logged('获取Pages部署记录', '', getDeploymentList);
const resolvePreview = logged('解析预览URL', '', resolvePreviewUrl);

/**
 * Members are evaluated in the order written, so with both wrong the credential is the one
 * reported.
 */
function checkProject(args: unknown): PagesProjectRef {
  const { credentialId, projectId } = membersOf(args);
  return { credentialId: validateCredentialId(credentialId), projectId: validateProjectId(projectId) };
}

/**
 * Checks run in the order credential, project, path, env, and before startTask, so a refused order
 * leaves no task behind.
 */
function startDeployment(args: unknown): string {
  const { localPath, env } = membersOf(args);
  const order = { ...checkProject(args), localPath: validateLocalPath(localPath), env: validateEnv(env) };
  return startTask({
    name: 'Pages 部署',
    type: 'pages-deploy',
    data: order,
    logTitle: 'Pages 部署任务',
    // deployProject reads signal.aborted without a test, so the job has to be given a signal
    // although its type leaves it optional.
    job: (_id, signal, onProgress, addLog) =>
      deployProject(order, { signal: signal!, onProgress, addLog }).catch((error: unknown) => {
        // Must throw: a handler that merely returned would turn the failed deployment into a
        // fulfilled job.
        throw translated(error);
      }),
  });
}

/** Only the failures of the service are logged, not those of the checks. */
export function registerPagesIpc(): void {
  handle(edgeonePages.edgeonePagesProjectList, (args) => {
    const { credentialId, offset, keyword } = membersOf(args);
    return listProjects(validateCredentialId(credentialId), validateOffset(offset), validateKeyword(keyword));
  });
  handle(edgeonePages.edgeonePagesDeploy, startDeployment);
  handle(edgeonePages.edgeonePagesDeploymentList, (args) => {
    const { credentialId, projectId } = checkProject(args);
    // No IDs are passed, which selects the newest deployments.
    return listDeployments(credentialId, projectId);
  });
  handle(edgeonePages.edgeonePagesResolvePreviewUrl, (args) => {
    const { credentialId, url } = membersOf(args);
    return resolvePreview(validateCredentialId(credentialId), validateUrl(url));
  });
  handleFrom(edgeonePages.edgeonePagesSelectFolder, (page) =>
    showOpenDialog(page, { title: '选择构建产物目录', properties: ['openDirectory'] }),
  );
  // The filter fits deployProject, which treats a file as an archive by its .zip ending.
  handleFrom(edgeonePages.edgeonePagesSelectFile, (page) =>
    showOpenDialog(page, {
      title: '选择构建产物 ZIP 包',
      properties: ['openFile'],
      filters: [{ name: 'ZIP 文件', extensions: ['zip'] }],
    }),
  );
}
