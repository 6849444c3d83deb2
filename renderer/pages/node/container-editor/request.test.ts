/*
 * Checks the request that is built from a form: what is trimmed, what is dropped and which value
 * wins when two sources name the same thing. The cases give just the fields that matter to them,
 * over the default form.
 */
import { expect, test } from 'vitest';
import { defaultForm, defaultMode, type ContainerEditorForm } from './form';
import { initAppFields } from './fromTemplate';
import { buildRequest } from './request';

/**
 * The default mode is "create", so these requests have update false.
 */
const requestOf = (fields: Partial<ContainerEditorForm>) =>
  buildRequest({ ...defaultForm(), ...fields }, defaultMode());

test('a form with only a name and an image leaves out ports, volumes and files', () => {
  // Rows that a user added but left blank or unusable; none of them may reach the request.
  const blankRows = {
    env: [{ key: ' ', value: 'x' }],
    ports: [{ containerPort: ' ', hostIp: '127.0.0.1', hostPort: '80' }],
    volumes: ['', 'relative'],
    initFiles: [' '],
  };
  // The strict comparison also fails on a key that is present but undefined, so ports, volumes and
  // initFiles must be absent. With no path left to mount, rootMount turns false.
  expect(requestOf({ name: ' web ', image: 'nginx ', rootMount: true, ...blankRows })).toStrictEqual({
    name: 'web',
    image: 'nginx',
    env: [],
    cmd: [],
    runAsRoot: false,
    network: 'kvr-network',
    networkMode: '',
    restartPolicy: { name: 'always', maximumRetryCount: 0 },
    nanoCpus: 0,
    memory: 0,
    labels: { 'managed-by': 'kvr' },
    useMirror: false,
    update: false,
    rootMount: false,
  });
});

test("a template's field overrides a variable, and only a stored password is trimmed", () => {
  const { env } = requestOf({
    env: [
      { key: 'A', value: 'by hand' },
      { key: ' AB ', value: ' 2 ' },
    ],
    appFields: initAppFields([
      { key: 'A', type: 'number', default: 0 },
      { key: 'VNC_PASSWORD', default: ' v ' },
      { key: 'MYSQL_ROOT_PASSWORD', default: ' m ' },
    ]),
  });
  // A comes after AB because the field's entry is appended once the old one is removed. Its
  // default 0 is a value, not a blank.
  expect(env).toEqual(['AB= 2 ', 'A=0', 'VNC_PASSWORD= v ', 'MYSQL_ROOT_PASSWORD=m']);
});

test('rows of one container port become its bindings', () => {
  const { ports } = requestOf({
    ports: [
      { containerPort: '53/udp ', hostIp: '', hostPort: ' 53' },
      { containerPort: '53/udp', hostIp: '10.0.0.5', hostPort: '' },
    ],
  });
  expect(ports).toEqual({
    '53/udp': [
      { hostIp: '0.0.0.0', hostPort: '53' },
      { hostIp: '10.0.0.5', hostPort: '' },
    ],
  });
});

test('a path is mounted without the blanks around it, which would name another folder', () => {
  expect(requestOf({ volumes: ['/var/lib/mysql ', ' /data'] }).volumes).toEqual(['/var/lib/mysql', '/data']);
});

test("no label row sets the editor's own labels", () => {
  const labels = ['a=1', ' a = 2=3 ', 'managed-by=other', 'appstore-id=redis', 'bare', '=x'];
  // The later of two equal keys wins, and a value may hold "=" itself. A label without a key or
  // without "=" is dropped.
  expect(requestOf({ labels, source: 'appstore' }).labels).toEqual({ a: '2=3', 'managed-by': 'kvr' });
});

test.each([
  ['always', 0],
  ['on-failure', 5],
])('the policy %s is sent with %i retries', (name, maximumRetryCount) => {
  // A retry count left over from another policy must not be sent with "always".
  const { restartPolicy } = requestOf({ restartPolicy: { name, maximumRetryCount: 5 } });
  expect(restartPolicy).toEqual({ name, maximumRetryCount });
});
