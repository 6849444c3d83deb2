/*
 * Checks how a stored route is opened as an editable row and saved again. The main rule is that
 * what was not edited goes back as it was stored, even if it would be refused as new input; an
 * edited back end is written anew and checked. The rows are edited by assignment, as a form would
 * do, and the change handlers are called by hand.
 */
import { expect, test } from 'vitest';
import { onHostChange, parseBackendURL } from '../../address';
import { newRouteRow, onModeChange, openRoute, toBackend, toStored, type RouteRow } from './routeRows';

// A missing or unusable port, such as `abc` or 0, becomes the default of the scheme, 80 or 443. A
// path stays with the host, and an unclosed bracket is kept as typed.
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
/**
 * Holds both a single back end and a list. The list survives an edit of the path, but is emptied
 * once the single back end changes.
 */
const BOTH = { path: '/a', backend: 'https://other', backends: ['old:1'] };
/**
 * Has a path in its back end, which is tolerated as long as only other fields change.
 */
const REFUSED = { path: '/a', backend: 'http://app:443/v2' };

test.each<[stored: object, edit: Partial<RouteRow>, saved: object]>([
  [{}, {}, {}],
  [FULL, {}, FULL],
  [BOTH, {}, BOTH],
  [BOTH, { path: '/b' }, { ...BOTH, path: '/b' }],
  [REFUSED, { path: '/b' }, { ...REFUSED, path: '/b' }],
  [BOTH, { port: 8443 }, { ...BOTH, backend: 'https://other:8443', backends: [] }],
  [{ backend: 'http://app:80/' }, { port: 81 }, { backend: 'http://app:81', backends: [] }],
  [BOTH, { host: '' }, { path: '/a', backend: '', backends: [] }],
  [FULL, { healthInterval: '', healthUri: '/up' }, { ...FULL, health: { status: 204, uri: '/up' } }],
  [FULL, { healthInterval: '' }, { ...FULL, health: undefined }],
  [FULL, { hostHeader: 'in.test', policy: 'ip_hash' }, { ...FULL, hostHeader: 'in.test', policy: 'ip_hash' }],
])('the stored route %j, edited by %j, is saved as %j', (stored, edit, saved) => {
  const row = Object.assign(openRoute({ ...stored }), edit);
  // The trip through JSON compares what would be sent, where undefined keys are gone.
  expect(JSON.parse(JSON.stringify(toStored(row)))).toEqual(saved);
});

test('a route whose host was only looked at is saved as it was stored', () => {
  const stored = { path: '/a', backend: 'http://例子.测试:3000/', backends: ['old:1'] };
  const row = openRoute(stored);
  onHostChange(row);
  // `toBe` demands the very object that was opened, so neither the non-ASCII name nor the trailing
  // slash may be rewritten.
  expect(toStored(row)).toBe(stored);
});

test('a new route is written in full', () => {
  const row = { ...newRouteRow(), host: 'app', healthInterval: '30s' };
  expect(JSON.stringify(toStored(row))).toBe(
    '{"path":"/","backend":"http://app:80","backends":[],"policy":"","health":{"interval":"30s"}}',
  );
});

// In the second row `b:1` was stored before, and the message names only the added entry.
test.each<[stored: object, edit: Partial<RouteRow>, reason: string]>([
  [REFUSED, { port: 81 }, '“http://app:81/v2”带有路径'],
  [FULL, { backends: ['b:1', 'https://c:80'] }, '“https://c:80”无效'],
])('the stored route %j is not saved with the edit %j', (stored, edit, reason) => {
  const row = Object.assign(openRoute({ ...stored }), edit);
  expect(() => toStored(row)).toThrow(reason);
});

test('the one back end becomes the first of several, and does not come back', () => {
  const row = openRoute({ backend: 'https://[fd00::1]:8443' });
  onModeChange(Object.assign(row, { backendMode: 'multi' }));
  // The URL keeps its scheme, its brackets and its port when it moves into the list.
  expect(row.backends).toEqual(['https://[fd00::1]:8443']);
  onModeChange(Object.assign(row, { backendMode: 'single' }));
  // Going back empties the list and the host, and the port returns from 8443 to 443, the default
  // for https.
  expect(row).toMatchObject({ scheme: 'https', host: '', port: 443, backends: [] });
  onHostChange(Object.assign(row, { port: 8443, host: 'https://other/' }));
  // The pasted URL names no port, so the one set before it stays.
  expect(row.port).toBe(8443);
});
