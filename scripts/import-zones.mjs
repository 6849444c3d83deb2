// Which folder may import which, as zones for the linter's `no-restricted-paths`.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** A listed folder imports only those before it. An unlisted one imports only listed ones, and the files beside the folders anything. */
const LAYERS = {
  main: [
    'core',
    'secrets',
    'task',
    'window',
    'certificate',
    'service-credential',
    'transport',
    'node',
    'browser',
    'l2',
    'credential',
    'storage',
    'ssh',
    'cloud',
    'dns',
    'sync',
  ],
  renderer: ['img', 'lib', 'composables', 'components', 'features', 'pages'],
  'renderer/features': [
    'l2',
    'nodes',
    'tasks',
    'credentials',
    'dns',
    'ssh-task',
    'terminal',
    'containers',
    'certificates',
    'assistant',
    'sites',
  ],
};

/** Areas that are one page themselves; in the others every folder is a page. */
const SINGLE_PAGE_AREAS = ['about', 'downloads', 'env', 'logs', 'tasks'];

/** @param {string} parent */
const foldersOf = (parent) =>
  readdirSync(join(root, parent), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name);

const layerZones = Object.entries(LAYERS).flatMap(([parent, order]) =>
  foldersOf(parent).map((folder) => ({
    target: `${parent}/${folder}`,
    from: parent,
    except: [folder, ...(order.includes(folder) ? order.slice(0, order.indexOf(folder)) : order)],
    message: 'Imports run one way: see the order in scripts/import-zones.mjs.',
  })),
);

const pageZones = foldersOf('renderer/pages')
  .flatMap((area) =>
    SINGLE_PAGE_AREAS.includes(area)
      ? [area]
      : foldersOf(`renderer/pages/${area}`).map((page) => `${area}/${page}`),
  )
  .map((page) => ({
    target: `renderer/pages/${page}`,
    from: 'renderer/pages',
    except: [page],
    message: 'What several pages share belongs in renderer/features.',
  }));

const processZones = [
  { target: 'main', from: ['renderer', 'electron-on-chromium', 'test'] },
  { target: 'renderer', from: ['main', 'electron-on-chromium', 'test'] },
  { target: 'bridge', from: ['main', 'renderer', 'electron-on-chromium', 'test'] },
].map((zone) => ({ ...zone, message: 'Windows and the main process share nothing but bridge/.' }));

export const importZones = { basePath: root, zones: [...layerZones, ...pageZones, ...processZones] };
