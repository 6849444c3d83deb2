/*
 * Compares the console's transfers over SFTP, S3 and WebDAV with sftp and curl against the same
 * local peers, and measures memory growth, many small files over a slow line and the stall of a
 * folder scan. Each pairing holds a console task and a tool call for the same file, upload first,
 * because the download reads what the upload has stored. The transfers all go through one helper
 * that empties the download folder before it measures. Memory has to be measured before the speed
 * runs.
 */
import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { vi } from 'vitest';
import { scanDir } from '../../main/storage/scan';
import { openApp, type App } from '../app';
import { startRelay } from '../peers/relay';
import { startS3 } from '../peers/s3';
import { startSshd } from '../peers/sshd';
import { startWebdav } from '../peers/webdav';
import { figure, ms, type Figures } from './figure';
import { measure } from './in-console';
import { median } from './median';
import { longestStall } from './stall';

vi.mock('electron', () => import('../electron-stub'));

export const name = '云存储传输';

const ROUNDS = 3;
const SCANNED_FILES = 50_000;
const SMALL_FILES = 120;

type Direction = '上传' | '下载';
type Method = `${'s3' | 'sftp' | 'webdav'}${'Upload' | 'Download'}`;
/** The same transfer by the console and by the bare tool. */
type Ways = Record<Direction, { task: [Method, object]; tool: () => Promise<unknown> }>;

const runTool = promisify(execFile);

/** Ends with the task's last event: polling would blur a transfer of half a second. */
const transfer = ({ page }: App, task: [Method, object]) =>
  page.evaluate(
    ([method, args]) =>
      new Promise<void>((resolve, reject) => {
        // Drops the listeners of the transfer before, and listens before the task starts, so that
        // even a quick end is seen.
        api.taskOffProgress();
        api.taskOnProgress(({ status, message }) => {
          if (status === 'completed') resolve();
          else if (status !== 'running') reject(new Error(message));
        });
        // The returned promise matters here only when it fails; completion comes through the
        // events.
        api[method](args as never).catch(reject);
      }),
    task,
  );

function writeRandom(path: string, megabytes: number): void {
  // One random megabyte is repeated, so a file of 1 GB needs no more than that in memory; 0 leaves
  // an empty file.
  const piece = randomBytes(1024 * 1024);
  writeFileSync(path, '');
  for (let written = 0; written < megabytes; written++) appendFileSync(path, piece);
}

/**
 * The folder must be new, as mkdirSync fails on an existing one. The scan runs in this process,
 * where the event loop is watched.
 */
async function scanStall(folder: string): Promise<number> {
  mkdirSync(folder);
  for (let index = 0; index < SCANNED_FILES; index++) writeFileSync(join(folder, `${index}.txt`), '');
  const { signal } = new AbortController();
  return longestStall(() => scanDir(folder, { followLinks: true, signal }));
}

export async function run() {
  const [app, sshd, s3, webdav] = await Promise.all([openApp(), startSshd(), startS3(), startWebdav()]);
  const relay = await startRelay(sshd.config.port, { roundTrip: 40 });
  const inProfile = (name: string) => join(app.profile, name);
  const localPath = inProfile('large.bin');
  const downloads = inProfile('downloads');
  const saved = join(downloads, 'large.bin');
  // The ssh tools refuse a private key that others can read.
  writeFileSync(inProfile('key'), sshd.config.privateKey, { mode: 0o600 });

  let credentials = 0;
  const addCredential = async (type: string, config: object) => {
    const credential = { name: `存储 ${++credentials}`, type, config: JSON.stringify(config) };
    return (await app.page.evaluate((given) => api.credentialCreate(given), credential)).id;
  };

  // Each call rewrites the one batch file, so calls must not overlap. In batch mode a failed
  // transfer ends sftp with an error status, which rejects the promise.
  function sftpTool(port: number, command: string) {
    writeFileSync(inProfile('batch'), command);
    return runTool('sftp', [
      ...['-F', 'none', '-o', 'StrictHostKeyChecking=no', '-o', `UserKnownHostsFile=${inProfile('hosts')}`],
      ...['-i', inProfile('key'), '-b', inProfile('batch'), '-P', String(port), '127.0.0.1'],
    ]);
  }

  async function overSftp(port: number): Promise<Ways> {
    const credentialId = await addCredential('ssh', { ...sshd.config, port });
    const remotePath = inProfile('remote.bin');
    // Gives back a function and not a running command: every round starts the tool afresh, inside
    // the timing.
    const tool = (command: string) => () => sftpTool(port, command);
    return {
      上传: {
        task: ['sftpUpload', { credentialId, items: [{ localPath, remotePath }] }],
        tool: tool(`put ${localPath} ${remotePath}`),
      },
      下载: {
        task: ['sftpDownload', { credentialId, remotePath }],
        tool: tool(`get ${remotePath} ${saved}`),
      },
    };
  }

  async function overHttp(type: 's3' | 'webdav', config: object, target: string[]): Promise<Ways> {
    const credentialId = await addCredential(type, config);
    // With -f an HTTP error makes curl fail, and runTool rejects instead of timing an error page.
    const curl = (...args: string[]) => runTool('curl', ['-sf', '--noproxy', '*', ...args, ...target]);
    return {
      上传: {
        task: [`${type}Upload`, { credentialId, items: [{ localPath }] }],
        tool: () => curl('-T', localPath),
      },
      下载: {
        task: [`${type}Download`, { credentialId, key: 'large.bin', path: '/large.bin' }],
        tool: () => curl('-o', saved),
      },
    };
  }

  function timed(work: () => Promise<unknown>) {
    // Runs before the measuring starts, so a download does not find the file of the round before.
    rmSync(downloads, { recursive: true, force: true });
    mkdirSync(downloads);
    return measure(app, work);
  }

  const { url, username, password } = webdav.config;
  const stores = {
    SFTP: await overSftp(sshd.config.port),
    S3: await overHttp('s3', s3.config, [`${s3.config.endpoint}/${s3.config.bucket}/large.bin`]),
    WebDAV: await overHttp('webdav', webdav.config, ['-u', `${username}:${password}`, `${url}/large.bin`]),
  };
  const figures: Figures = {};

  async function compare(label: string, ways: Ways, megabytes: number, least: number): Promise<void> {
    writeRandom(localPath, megabytes);
    for (const [direction, { task, tool }] of Object.entries(ways)) {
      const own: number[] = [];
      const bare: number[] = [];
      for (let round = 0; round < ROUNDS; round++) {
        // Speed, not time: 256 MB in 2 s gives 128. Console and tool take turns within each round.
        own.push(megabytes / (await timed(() => transfer(app, task))).seconds);
        bare.push(megabytes / (await timed(tool)).seconds);
      }
      const run = `${label} ${direction} ${megabytes} MB`;
      figures[run] = figure(median(own), 'MB/s');
      // Speeds of 90 and 100 MB/s give 0.9; a ratio above 1 means the console was faster.
      figures[`${run}，与命令行工具之比`] = figure(median(own) / median(bare), '', { atLeast: least });
    }
  }

  /** Over a long line, small files take as long as the replies that each of them waits for. */
  async function compareSmallFiles(): Promise<void> {
    const far = await startRelay(sshd.config.port, { roundTrip: 50 });
    const credentialId = await addCredential('ssh', { ...sshd.config, port: far.port });
    const folder = inProfile('small');
    mkdirSync(folder);
    for (let index = 0; index < SMALL_FILES; index++)
      writeFileSync(join(folder, `${index}`), randomBytes(2048));
    const [ownPlace, barePlace] = [inProfile('by-console'), inProfile('by-tool')];
    const items = [{ localPath: folder, remotePath: join(ownPlace, 'small') }];
    // The order counts, as each state builds on the one before: the places are made, then the
    // files are already there, then they are deleted while their folder stays.
    const states: [string, (place: string) => void][] = [
      ['新文件夹', (place) => mkdirSync(place)],
      ['再传一次', () => {}],
      [
        '已有的空文件夹',
        (place) => readdirSync(join(place, 'small')).forEach((name) => rmSync(join(place, 'small', name))),
      ],
    ];
    for (const [state, prepare] of states) {
      [ownPlace, barePlace].forEach(prepare);
      const own = await timed(() => transfer(app, ['sftpUpload', { credentialId, items }]));
      const bare = await timed(() => sftpTool(far.port, `put -r ${folder} ${barePlace}`));
      const run = `SFTP 往返 50 ms 上传 ${SMALL_FILES} 个小文件，${state}`;
      figures[run] = figure(own.seconds, 's');
      // These are times, so the tool's stands on top: 1.8 s against 2 s gives 0.9.
      figures[`${run}，与命令行工具之比`] = figure(bare.seconds / own.seconds, '', { atLeast: 0.9 });
    }
    await far.stop();
  }

  // First of all, or earlier transfers would have grown the process already; the small file loads the libraries.
  for (const megabytes of [0, 1024]) {
    writeRandom(localPath, megabytes);
    for (const [store, ways] of Object.entries(stores))
      for (const [direction, { task }] of Object.entries(ways)) {
        const { grown } = await timed(() => transfer(app, task));
        // Both passes write the same label, so the values of the full gigabyte replace those of
        // the empty file.
        figures[`${store} ${direction} 1 GB 的内存增长`] = figure(grown, 'MB', { atMost: 100 });
      }
  }
  await compare('SFTP 往返 40 ms', await overSftp(relay.port), 64, 0.9);
  await compareSmallFiles();
  await compare('SFTP 本机', stores.SFTP, 256, 0.75);
  await compare('S3', stores.S3, 256, 0.7);
  await compare('WebDAV', stores.WebDAV, 256, 0.7);
  figures[`扫描 ${SCANNED_FILES} 个文件的最长停顿`] = ms(await scanStall(inProfile('many')), { atMost: 100 });

  await Promise.all([app.close(), relay.stop(), sshd.stop(), s3.stop(), webdav.stop()]);
  return figures;
}
