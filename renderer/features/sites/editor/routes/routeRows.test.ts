import { expect, test } from 'vitest';
import {
  newRouteRow,
  onHostChange,
  onModeChange,
  openRoute,
  parseBackendURL,
  toBackend,
  toStored,
  withASCIIHost,
  type RouteRow,
} from './routeRows';

test.each([
  ['HTTPS://192.168.1.100', '192.168.1.100', 'https://192.168.1.100:443'],
  ['192.168.1.100:8080', '192.168.1.100', 'http://192.168.1.100:8080'],
  ['http://[::1]:8080', '::1', 'http://[::1]:8080'],
  ['http://[::1]', '::1', 'http://[::1]:80'],
  ['http://[::1', '[::1', 'http://[::1:80'],
  ['http://app:abc', 'app', 'http://app:80'],
  ['https://app:0', 'app', 'https://app:443'],
  ['http://app:8080/v1', 'app/v1', 'http://app:8080/v1'],
  ['https://other/v2', 'other/v2', 'https://other:443/v2'],
  ['http://[::1]:81/a:b', '::1/a:b', 'http://[::1]:81/a:b'],
  ['h2c://app:50051', 'app', 'h2c://app:50051'],
])('the back end %s opens with the host %s and reads %s', (backend, host, summary) => {
  expect(parseBackendURL(backend).host).toBe(host);
  expect(toBackend(openRoute({ backend })).backend).toBe(summary);
});

const FULL = {
  backends: ['b:1'],
  path: '/a',
  note: 'mine',
  health: { interval: '30s', status: 204 },
};
const BOTH = { path: '/a', backend: 'https://other/v2', backends: ['old:1'] };

test.each<[stored: object, edit: Partial<RouteRow>, saved: object]>([
  [{}, {}, {}],
  [FULL, {}, FULL],
  [BOTH, {}, BOTH],
  [BOTH, { path: '/b' }, { ...BOTH, path: '/b' }],
  [BOTH, { port: 8443 }, { ...BOTH, backend: 'https://other:8443/v2', backends: [] }],
  [BOTH, { host: '' }, { path: '/a', backend: '', backends: [] }],
  [FULL, { healthInterval: '', healthUri: '/up' }, { ...FULL, health: { status: 204, uri: '/up' } }],
  [FULL, { healthInterval: '' }, { ...FULL, health: undefined }],
  [FULL, { hostHeader: 'in.test', policy: 'ip_hash' }, { ...FULL, hostHeader: 'in.test', policy: 'ip_hash' }],
])('the stored route %j, edited by %j, is saved as %j', (stored, edit, saved) => {
  const row = Object.assign(openRoute({ ...stored }), edit);
  expect(JSON.parse(JSON.stringify(toStored(row)))).toEqual(saved);
});

test('a new route is written in full', () => {
  const row = { ...newRouteRow(), host: 'app', healthInterval: '30s' };
  expect(JSON.stringify(toStored(row))).toBe(
    '{"path":"/","backend":"http://app:80","backends":[],"policy":"","health":{"interval":"30s"}}',
  );
});

test('the one back end becomes the first of several, and does not come back', () => {
  const row: RouteRow = { ...newRouteRow(), scheme: 'https', host: 'fd00::1', port: 8443 };
  onModeChange(Object.assign(row, { backendMode: 'multi' }));
  expect(row.backends).toEqual(['https://[fd00::1]:8443']);
  onModeChange(Object.assign(row, { backendMode: 'single' }));
  expect(row).toMatchObject({ scheme: 'https', host: '', port: 80, backends: [] });
});

test.each([
  ['https://例子.测试/v1', 'https://xn--fsqu00a.xn--0zwm56d:443/v1'],
  ['例子.测试', 'http://xn--fsqu00a.xn--0zwm56d:81'],
  ['fd00::1', 'http://[fd00::1]:81'],
  ['192.168.1.100:8080', 'http://192.168.1.100:8080'],
  ['app:8080/v1', 'http://app:8080/v1'],
  ['[fd00::1]:8080', 'http://[fd00::1]:8080'],
  ['fd00:0:0:0:0:0:0:1', 'http://[fd00:0:0:0:0:0:0:1]:81'],
])('a new route whose host is typed as %s leads to %s', (host, backend) => {
  const row: RouteRow = { ...newRouteRow(), host, port: 81 };
  onHostChange(row);
  expect(toBackend(row).backend).toBe(backend);
});

test.each([
  ['http://例子.测试:8080', 'http://xn--fsqu00a.xn--0zwm56d:8080'],
  [' {env.APP}:80/路径 ', '{env.APP}:80/路径'],
])('%s is added to several back ends as %s', (typed, backend) => expect(withASCIIHost(typed)).toBe(backend));
