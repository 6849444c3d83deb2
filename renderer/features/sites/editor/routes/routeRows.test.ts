import { expect, test } from 'vitest';
import { parseRoutes } from '../../fields';
import { newRouteRow, onModeChange, parseBackendURL, toBackend, toLocal, type RouteRow } from './routeRows';

const written = (row: RouteRow) => JSON.stringify(toBackend(row));
const opened = (route: object) => toLocal(parseRoutes(JSON.stringify([route]))[0]!);

test.each([
  ['HTTPS://192.168.1.100', '192.168.1.100', 'https://192.168.1.100:443'],
  ['192.168.1.100:8080', '192.168.1.100', 'http://192.168.1.100:8080'],
  ['http://[::1]:8080', '::1', 'http://[::1]:8080'],
  ['http://[::1]', '::1', 'http://[::1]:80'],
  ['http://[::1', '[::1', 'http://[::1:80'],
  ['http://app:abc', 'app', 'http://app:80'],
  ['https://app:0', 'app', 'https://app:443'],
  ['http://app:8080/v1', 'app', 'http://app:8080'],
  ['h2c://app:50051', 'app', 'h2c://app:50051'],
])('the back end %s opens with the host %s and is saved as %s', (backend, host, saved) => {
  expect(parseBackendURL(backend).host).toBe(host);
  expect(toBackend(opened({ backend })).backend).toBe(saved);
});

test.each([
  [{}, '{"path":"","backend":"","backends":[],"policy":""}'],
  [
    { path: '/a', backend: 'http://one:81', backends: ['http://two'], policy: 'ip_hash' },
    '{"path":"/a","backend":"http://one:81","backends":[],"policy":""}',
  ],
  [
    { path: '/a', backend: ' ', backends: ['http://two'] },
    '{"path":"/a","backend":"","backends":["http://two"],"policy":"round_robin"}',
  ],
  [
    { health: { interval: '30s' }, hostHeader: 'in.test', policy: 'ip_hash', backends: ['b'], path: '/a' },
    '{"path":"/a","backend":"","backends":["b"],"policy":"ip_hash","hostHeader":"in.test","health":{"interval":"30s"}}',
  ],
])('the stored route %j is saved as %s', (route, text) => {
  expect(written(opened(route))).toBe(text);
});

test('the one back end becomes the first of several, and does not come back', () => {
  const row: RouteRow = { ...newRouteRow(), scheme: 'https', host: 'fd00::1', port: 8443 };
  onModeChange(Object.assign(row, { backendMode: 'multi' }));
  expect(row.backends).toEqual(['https://[fd00::1]:8443']);
  onModeChange(Object.assign(row, { backendMode: 'single' }));
  expect(row).toMatchObject({ scheme: 'https', host: '', port: 80, backends: [] });
});
