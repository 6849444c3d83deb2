/*
 * Measures deployments of static sites from the app to a simulated Pages service. It first times a
 * scan of 100000 files in this process, then follows a deployment of 5000 files while it samples
 * the app's open files and the main process's delays. Last, it cancels a deployment whose uploads
 * are held and waits for them to stop.
 */
import { mkdirSync, readdirSync, readlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { listFiles } from '../../main/edgeone-pages/files';
import { openApp, type App } from '../app';
import { PAGES_CREDENTIAL, startPages } from '../peers/edgeone-pages/service';
import { figure, ms } from './figure';
import { followTask } from './in-console';

export const name = 'EdgeOne Pages 部署';

const FILES_PER_FOLDER = 100;

function plantSite(root: string, count: number): string {
  for (let index = 0; index < count; index++) {
    // File 250 goes to folder 2. A folder is made when its first file comes, at each multiple of
    // 100, so the files must be written in ascending order.
    const folder = join(root, String(Math.floor(index / FILES_PER_FOLDER)));
    if (index % FILES_PER_FOLDER === 0) mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, `${index}.html`), `<p>${index}</p>`);
  }
  return root;
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

/**
 * Counts the descriptors of the app's process that point below `folder`. It reads `/proc`, so it
 * needs Linux.
 */
function openFilesUnder({ child }: App, folder: string): number {
  const descriptors = `/proc/${child.pid}/fd`;
  return readdirSync(descriptors).filter((name) => {
    try {
      return readlinkSync(join(descriptors, name)).startsWith(folder);
    } catch {
      // Closed meanwhile.
      return false;
    }
  }).length;
}

/** Asks the main process without pause, until the returned function is called; that returns the longest wait. */
async function watchMainLoop({ page }: App) {
  const watch = await page.evaluateHandle(() => {
    const state = { longest: 0, running: true };
    // Not awaited, so the handle comes back at once while the loop goes on changing the same
    // `state` object.
    void (async () => {
      while (state.running) {
        const began = performance.now();
        await api.windowIsMaximized();
        // A request waits as long as the main process is busy, so the longest round trip shows its
        // longest stall, plus the cost of the call itself.
        state.longest = Math.max(state.longest, performance.now() - began);
        await new Promise((resolve) => setTimeout(resolve, 5));
      }
    })();
    return state;
  });
  // `Object.assign` returns the state it has changed, so one call ends the loop and reads the
  // result.
  return () => watch.evaluate((state) => Object.assign(state, { running: false }).longest);
}

export async function run() {
  const pages = await startPages();
  const app = await openApp({ settings: pages.settings, env: { NODE_EXTRA_CA_CERTS: pages.caFile } });
  // Credential 1 is the one created below in the new profile; nothing can be deployed before that.
  const deploy = (localPath: string) =>
    app.page.evaluate(
      (localPath) => api.edgeonePagesDeploy({ credentialId: 1, projectId: 'pages-blog', localPath }),
      localPath,
    );
  try {
    pages.account.add('blog');
    await app.page.evaluate((given) => api.credentialCreate(given), PAGES_CREDENTIAL);
    const large = plantSite(join(app.profile, 'large'), 100_000);
    const { signal } = new AbortController();
    const scan = await timeOf(() => listFiles(large, signal));

    // The first deployment loads the upload client.
    await followTask(app, () => deploy(plantSite(join(app.profile, 'first'), 1)));
    const site = plantSite(join(app.profile, 'site'), 5000);
    let mostOpen = 0;
    // Looks every 20 ms and keeps the highest count.
    const counting = setInterval(() => (mostOpen = Math.max(mostOpen, openFilesUnder(app, site))), 20);
    const endWatch = await watchMainLoop(app);
    // The sampling ends even if the deployment fails; otherwise the timer would go on reading a
    // process that may be gone.
    const { seconds } = await followTask(app, () => deploy(site)).finally(() => clearInterval(counting));
    const stall = await endWatch();

    // The hold is set before the deployment, whose task is not followed to its end, since it could
    // not finish. Cancelling starts once an upload has reached the service.
    const held = pages.faults.hold('/bucket');
    const taskId = await deploy(site);
    await held.reached;
    // The time runs until the service has no unanswered request left, not just until the cancel
    // call returns.
    const cancel = await timeOf(async () => {
      await app.page.evaluate((id) => api.taskCancel(id), taskId);
      while (pages.unanswered()) await new Promise((resolve) => setTimeout(resolve, 5));
    });

    return {
      '扫描 100000 个文件': ms(scan, { atMost: 2000 }),
      '部署 5000 个小文件（含 3 秒等待构建）': figure(seconds, 's'),
      其间主进程最长停顿: ms(stall, { atMost: 100 }),
      其间最多打开的文件: figure(mostOpen, '个', { atMost: 99 }),
      取消后上传全部停止: ms(cancel, { atMost: 1000 }),
    };
  } finally {
    await Promise.all([app.close(), pages.stop()]);
  }
}
