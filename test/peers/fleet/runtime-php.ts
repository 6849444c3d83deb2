/*
 * Plays a PHP environment whose settings exist twice: a stored document that the operator edits,
 * and an applied one that the status is built from. PUT checks and stores; POST apply starts a
 * task that copies the stored document over the applied one. Installed extensions and the owner of
 * the web files are kept in files of their own, so a task that writes them shows its effect
 * without an apply. Tasks pass through one gate that lets a single PHP task run at a time on the
 * peer.
 */
import { environmentRoutes, type PeerEnvironment } from './environment';
import { Refusal, type Family } from './routes';

const WEB_ROOT = '/var/www/html';
const WORKER = 'www-data';
const OWNER = 'www-config/owner';
const INSTALLED = 'www-config/installed.json';

const BUNDLED = [
  'Core',
  'ctype',
  'curl',
  'date',
  'json',
  'mbstring',
  'openssl',
  'PDO',
  'session',
  'Zend OPcache',
];

const PARAMS = [
  { key: 'memoryLimit', name: '内存限制', unit: 'M' },
  { key: 'uploadLimit', name: '最大上传', unit: 'M' },
  { key: 'executionTime', name: '执行时限', unit: 's' },
  { key: 'inputVars', name: '表单字段' },
];
/** What the image runs with until a preset is applied. */
const IMAGE_VALUES = { memoryLimit: 128, uploadLimit: 2, executionTime: 30, inputVars: 1000 };
const PRESETS = [
  {
    id: 'standard',
    name: '标准',
    hint: '适合多数网站',
    values: { memoryLimit: 256, uploadLimit: 50, executionTime: 60, inputVars: 3000 },
  },
  {
    id: 'large',
    name: '高性能',
    hint: '适合 4 GB 以上内存',
    values: { memoryLimit: 512, uploadLimit: 200, executionTime: 300, inputVars: 10_000 },
  },
];

/**
 * What each document reads as until it is first written. The keys also decide which config and
 * apply paths exist, and `schemaVersion` is the version that a PUT has to carry.
 */
const DEFAULTS = {
  php: { schemaVersion: 2, presetId: '', displayErrors: false, timezone: '' },
  extensions: {
    schemaVersion: 1,
    desired: [] as string[],
    disabled: [] as string[],
    customSo: [] as string[],
  },
  site: { schemaVersion: 1, documentRoot: '', rewrite: false },
};
type Documents = typeof DEFAULTS;
type DocumentName = keyof Documents;
type Stage = 'stored' | 'applied';

const fileOf = (stage: Stage, name: DocumentName) => `www-config/${stage}/${name}.json`;
const documentOf = <Name extends DocumentName>({ readJson }: PeerEnvironment, stage: Stage, name: Name) =>
  readJson<Documents[Name]>(fileOf(stage, name), DEFAULTS[name]);

/**
 * The body is typed as the three documents at once because `name` decides at run time which fields
 * are looked at. It throws on the first rule broken, so the caller must run it before writing.
 */
function check(
  name: DocumentName,
  body: Documents['php'] & Documents['extensions'] & Documents['site'],
): void {
  // Whole path segments are compared: `a/../b` leaves, while `a..b` is an ordinary name.
  const leavesWebRoot = (path: string) => path.split('/').includes('..');
  if (body.schemaVersion !== DEFAULTS[name].schemaVersion) throw new Refusal('配置版本不受支持', 400);
  if (name === 'php' && !PRESETS.some(({ id }) => id === body.presetId))
    throw new Refusal('性能方案不存在', 400);
  // `ext/a.so` passes; `../a.so` and `ext/a.dll` are refused.
  if (name === 'extensions' && body.customSo.some((path) => leavesWebRoot(path) || !path.endsWith('.so')))
    throw new Refusal('.so 路径不合法', 400);
  if (name === 'site' && leavesWebRoot(body.documentRoot)) throw new Refusal('运行目录不合法', 400);
}

/**
 * Undefined until a preset is applied, since the default `presetId` is empty and matches no
 * preset. The callers then fall back on the image's values.
 */
const appliedPreset = (environment: PeerEnvironment) =>
  PRESETS.find(({ id }) => id === documentOf(environment, 'applied', 'php').presetId);

function runningStatus(environment: PeerEnvironment) {
  const { displayErrors, timezone } = documentOf(environment, 'applied', 'php');
  const { disabled } = documentOf(environment, 'applied', 'extensions');
  const { memoryLimit, uploadLimit, inputVars } = appliedPreset(environment)?.values ?? IMAGE_VALUES;
  // The version is taken from the image name: `php:8.2-apache` gives `8.2.1`, and a name without
  // such a number gives `8.3.1`.
  return {
    running: true,
    phpVersion: `${/\d+\.\d+/.exec(environment.container.settings.image)?.[0] ?? '8.3'}.1`,
    extensions: [...BUNDLED, ...environment.readJson(INSTALLED, [])].filter(
      (name) => !disabled.includes(name),
    ),
    phpConfig: {
      memory_limit: `${memoryLimit}M`,
      upload_max_filesize: `${uploadLimit}M`,
      post_max_size: `${uploadLimit}M`,
      max_input_vars: String(inputVars),
      max_file_uploads: '20',
      date_timezone: timezone,
      display_errors: displayErrors ? '1' : '',
    },
  };
}

/** A document changes what the container runs with only when the task that applies it has ended. */
export const phpRoutes: Family = (peer) => {
  const route = environmentRoutes(peer, 'php');

  // The gate recognises its tasks by the prefix `php-`, so a type passed in here must begin with
  // it or it would not hold back the next one. It looks at the peer's whole task list, so a task
  // in one PHP environment also blocks another.
  function startAlone(environment: PeerEnvironment, type: string, done: () => void) {
    environment.requireRunning();
    if (peer.tasks.all().some((task) => task.status === 'running' && task.type.startsWith('php-')))
      throw new Refusal('另一个 PHP 任务正在执行', 409);
    return environment.task(type, done);
  }

  route('GET status', (environment) =>
    environment.container.running ? runningStatus(environment) : { running: false, message: '容器未运行' },
  );

  route('GET permissions', ({ read, requireRunning }) => {
    requireRunning();
    // With no owner file the files count as root's, so a fix is needed until the task has written
    // the worker's name.
    const owner = read(OWNER) ?? 'root';
    return {
      needsFix: owner !== WORKER,
      workerUser: WORKER,
      workerGroup: WORKER,
      currentOwner: owner,
      currentGroup: owner,
    };
  });
  route('POST permissions/fix', (environment) =>
    startAlone(environment, 'php-fix-permissions', () => environment.write(OWNER, WORKER)),
  );

  route('GET presets', (environment) => {
    const preset = appliedPreset(environment);
    const current = { currentPresetId: preset?.id ?? '', currentValues: preset?.values ?? IMAGE_VALUES };
    // Spreading `false` adds nothing, so a stopped container gets the presets without current
    // values.
    return { presets: PRESETS, params: PARAMS, ...(environment.container.running && current) };
  });

  route('GET site/status', (environment) => {
    if (!environment.container.running) return { running: false };
    const { documentRoot, rewrite } = documentOf(environment, 'applied', 'site');
    return {
      running: true,
      rewriteEnabled: rewrite,
      documentRoot: documentRoot ? `${WEB_ROOT}/${documentRoot}` : WEB_ROOT,
      allowOverride: rewrite ? 'All' : 'None',
    };
  });

  route('POST extensions/install', (environment, { extensions }: { extensions: string[] }) =>
    startAlone(environment, 'php-ext-install', () => {
      // Names already installed are kept once: `gd` installed and `gd`, `redis` asked for gives
      // `gd`, `redis`.
      const installed = [...new Set([...environment.readJson(INSTALLED, []), ...extensions])];
      // Read inside the task's work, so the other fields of a document saved since the request are
      // kept. `desired` then matches what is installed.
      const stored = documentOf(environment, 'stored', 'extensions');
      environment.writeJson(INSTALLED, installed);
      environment.writeJson(fileOf('stored', 'extensions'), { ...stored, desired: installed });
    }),
  );

  for (const name of Object.keys(DEFAULTS) as DocumentName[]) {
    route(`GET config/${name}`, (environment) => documentOf(environment, 'stored', name));
    route(`PUT config/${name}`, ({ writeJson }, body) => {
      check(name, body);
      writeJson(fileOf('stored', name), body);
    });
    route(`POST apply/${name}`, (environment) => {
      // Taken at the time of the request, before the task: a PUT made while it runs is stored but
      // waits for the next apply.
      const stored = documentOf(environment, 'stored', name);
      return startAlone(environment, `php-apply-${name}`, () =>
        environment.writeJson(fileOf('applied', name), stored),
      );
    });
  }
};
