/*
 * Holds the assembled catalogue to the rules that the separate template lists cannot check alone:
 * ids and their order, unique node ports, locked names, labels and the derived notices. Most tests
 * read the one list built on import. The last test loads the module afresh, because image names
 * are fixed at that moment.
 */
import { faCube, faWindowRestore } from '@fortawesome/free-solid-svg-icons';
import { siCaddy, siMysql } from 'simple-icons';
import { afterEach, expect, test, vi } from 'vitest';
import { getAppTemplate, listApps, listTypes } from './catalogue';
import { resolveIcon } from './icons';

const apps = listApps();
const template = (id: string) => getAppTemplate(id)!;

afterEach(() => vi.doUnmock('@/lib/links'));

test('the ids, which installed containers carry in their labels, stay as they are and in their order', () => {
  const ids = `caddy mysql8 wordpress pg18 mysql9 mysql5 typecho discuz redis phpmyadmin php nodejs bun
    python golang java binary-debian bitwarden maxkb gitea qinglong ddns-go stirling-pdf
    docker-registry home-assistant jellyfin navidrome excalidraw openlist drawio zfile freshrss
    uptime-kuma kkfileview kivoran-monitor changedetection kodbox filecodebox sentinel-dashboard
    lsky-pro memos firefox grafana astrbot prometheus tdengine web-check dosgame it-tools
    domain-admin beszel koodo-reader verdaccio jsonhero komga focalboard node-red cloudbeaver
    linux-command audiobookshelf answer yesplaymusic bililive-go wallos certd cyberchef
    sun-panel music-tag-web`;
  expect(apps.map(({ id }) => id)).toEqual(ids.split(/\s+/));
});

test('every template belongs to a category', () => {
  // Apps are counted per listed type, so one with an unlisted `typeId` is missing from its
  // category's number.
  const counts = listTypes().map(({ id }) => [id, apps.filter(({ typeId }) => typeId === id).length]);
  expect(Object.fromEntries(counts)).toEqual({
    db: 8,
    runtime: 8,
    site: 4,
    netdisk: 4,
    ops: 10,
    media: 10,
    util: 22,
    ai: 2,
  });
});

test('every template is one that the store can show and the editor can send', () => {
  for (const app of apps) {
    // Both lists become variables of one container, so a key may stand in only one of them. A
    // template that gives its own `env` replaces the default and must repeat `TZ`.
    const variables = [...app.env, ...app.fields].map(({ key }) => key);
    expect(variables, app.id).toContain('TZ');
    expect(new Set(variables).size, app.id).toBe(variables.length);
    // An icon name that cannot be resolved falls back to type `fa`, so a misspelt name fails here.
    expect(resolveIcon(app).type, app.id).toBe(app.icon ? 'si' : 'fa');
    // The dot matches no line break, so these texts must also be single lines.
    expect(app.description, app.id).toMatch(/^.{7,29}$/);
    expect(app.detail, app.id).toMatch(/^.{35,234}$/);
    expect(app.notice, app.id).toMatch(/^.{34,219}$/);
    for (const image of app.images) expect(image).toMatch(/^[\w./-]+:[\w.-]+$/);
    for (const { hostIp } of app.ports) expect(hostIp, app.id).toBe('127.0.0.1');
  }
  expect(apps.filter(({ images }) => !images.length).map(({ id }) => id)).toEqual(['dosgame']);
});

test('no two applications take the same port of a node', () => {
  // Templates without a fixed node port carry an empty text, which is filtered out. The MySQL
  // versions all listen on 3306 inside, yet take 3306, 3307 and 3308 here.
  const taken = apps.flatMap(({ ports }) => ports.map(({ hostPort }) => hostPort).filter(Boolean));
  expect(taken).toEqual([...new Set(taken)]);
});

test('the names and labels by which other pages find their containers', () => {
  // `nameLocked` is derived: it is true exactly where a preset gives a container name.
  const locked = apps.filter(({ nameLocked }) => nameLocked).map(({ containerName }) => containerName);
  expect(locked).toEqual(['caddy', 'mysql8', 'pg18', 'mysql9', 'mysql5', 'redis', 'phpmyadmin']);

  const labelled = apps.flatMap(({ id, labels = [] }) => labels.map((label) => `${id} ${label}`));
  expect(labelled).toEqual([
    'wordpress kvr.kind=php',
    'php kvr.kind=php',
    'nodejs kvr.kind=nodejs',
    'bun kvr.kind=bun',
    'python kvr.kind=python',
    'golang kvr.kind=go',
    'java kvr.kind=java',
    'binary-debian kvr.kind=binary',
  ]);

  const outside = apps.filter(({ network }) => network !== 'kvr-network');
  expect(outside).toMatchObject([
    { id: 'caddy', network: '', networkMode: 'host', rootMount: true, ports: [] },
    { id: 'home-assistant', network: '', networkMode: 'host', rootMount: false, ports: [] },
  ]);
});

test('a notice names the login, the data, the ports taken and the way in', () => {
  expect(template('grafana').notice).toMatch(/admin \/ admin.*\/var\/lib\/grafana.*Caddy/);
  // The `$` also proves that the Caddy sentence is absent, since it would follow the port.
  expect(template('mysql9').notice).toMatch(/占用节点端口 3308。$/);
});

// Ids are compared exactly, without trimming or folding case.
test.each(['MySQL8', ' mysql8', '', undefined])('%o names no template', (id) => {
  expect(getAppTemplate(id)).toBeNull();
});

// The rows go down the fallbacks: a known brand, then the icon of the category, then the cube for
// an unknown category or no app at all.
test.each([
  [template('mysql8'), { type: 'si', data: siMysql }],
  [template('caddy'), { type: 'si', data: siCaddy }],
  [template('typecho'), { type: 'fa', data: faWindowRestore }],
  [
    { icon: 'unknown', typeId: 'site' },
    { type: 'fa', data: faWindowRestore },
  ],
  [
    { icon: '', typeId: 'unknown' },
    { type: 'fa', data: faCube },
  ],
  [null, { type: 'fa', data: faCube }],
])('an icon is the brand, the category or the cube (%#)', (app, icon) => {
  expect(resolveIcon(app)).toEqual(icon);
});

test('our own images take their names from the settings', async () => {
  expect(template('caddy').images).toEqual(['orvello/caddy:v1.0.1']);

  // Without the reset, the import below would return the cached module with the default names.
  // `doMock` is not hoisted, so it affects only imports made after it.
  vi.resetModules();
  vi.doMock('@/lib/links', () => ({
    settings: { caddyImageName: 'images.example:5000/caddy', monitorImageName: 'team/monitor' },
  }));
  const catalogue = await import('./catalogue');
  expect(catalogue.getAppTemplate('caddy')!.images).toEqual(['images.example:5000/caddy:v1.0.1']);
  expect(catalogue.getAppTemplate('kivoran-monitor')!.images[0]).toBe('team/monitor:v2.0.0');
});
