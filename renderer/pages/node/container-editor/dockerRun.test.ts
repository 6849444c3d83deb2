/*
 * Checks the reading of docker run lines in two ways. Recorded lines go through `parseDockerRun`
 * and `buildRequest` and are compared with what docker itself posted; handwritten ones are
 * compared with the fields of the form. The rest covers refused lines and the units of
 * `parseMemory`.
 */
import { expect, test } from 'vitest';
import { parseDockerRun } from './dockerRun';
import recorded from './dockerRun.fixture.json';
import { parseMemory } from './dockerRunValues';
import { defaultForm, defaultMode, GB, MB } from './form';
import { buildRequest } from './request';

// Each line was given to sh with DOCKER_HOST at a stub; `posted` is from docker 28.2's POST /containers/create.
test.each(recorded)("reads $posted.Image as docker's own client does", ({ line, posted }) => {
  const request = buildRequest(parseDockerRun(line), defaultMode());
  // Docker spreads mounts over three members: `Binds` as source:target, `Volumes` with the target
  // as key, and `Mounts` as objects. Just the paths inside the container are compared, and a tmpfs
  // is left out.
  const mounted = [
    ...(posted.Binds ?? []).map((bind) => bind.split(':')[1]),
    ...Object.keys(posted.Volumes),
    ...(posted.Mounts ?? []).flatMap(({ Type, Target }) => (Type === 'tmpfs' ? [] : [Target])),
  ];
  // A key such as 80/tcp loses its suffix, while 53/udp would keep it.
  const published = Object.entries<{ HostIp: string; HostPort: string }[] | undefined>(
    posted.PortBindings,
  ).map(([port, bindings]) => [
    port.replace('/tcp', ''),
    // On purpose, a port without an address stays local.
    bindings!.map(({ HostIp, HostPort }) => ({ hostIp: HostIp || '127.0.0.1', hostPort: HostPort })),
  ]);

  expect(request.image).toBe(posted.Image);
  expect(request.cmd).toEqual(posted.Cmd ?? []);
  // Variables and volumes are sorted on both sides, so their order is free; that of the command's
  // words is not.
  expect(request.env.toSorted()).toEqual((posted.Env ?? []).toSorted());
  expect((request.volumes ?? []).toSorted()).toEqual(mounted.toSorted());
  expect(request.ports ?? {}).toEqual(Object.fromEntries(published));
});

test('what the line does not name keeps its default, but for the retry count', () => {
  // The word run may be missing. The count of 5 comes from `parseRestartPolicy` being called
  // without a value, which replaces the default form's policy.
  expect(parseDockerRun('docker nginx')).toEqual({
    ...defaultForm(),
    image: 'nginx',
    restartPolicy: { name: 'always', maximumRetryCount: 5 },
  });
});

const policy = (name: string, maximumRetryCount: number) => ({ restartPolicy: { name, maximumRetryCount } });

// Options apply from left to right, so a later single value wins: `--user 0:0 -u 1000` ends with
// `runAsRoot` false, while ports, variables and mounts add up. In the second row the caret, the
// backtick comment and the backslash go, but " #1" stays because a quote follows it, and "#2"
// because no space precedes it. `--name= web` takes the next word as its value.
test.each([
  ['--name a `  \r\n --name=b', { name: 'b' }],
  [
    '--name a ^\r\n  -e "B= #1" `#optional` \\\n  -e C=#2',
    {
      name: 'a',
      env: [
        { key: 'B', value: ' #1' },
        { key: 'C', value: '#2' },
      ],
    },
  ],
  ['--name= web', { name: 'web' }],
  ['-rm --use-api-socket -m 1.5g --cpus 1.5', { memory: 1.5 * GB, nanoCpus: 1.5e9 }],
  ['--cpus many', { nanoCpus: 0 }],
  ['--cpus -1', { nanoCpus: 0 }],
  ['-u root', { runAsRoot: true }],
  ['--user 0:0 -u 1000', { runAsRoot: false }],
  ['--net host', { network: 'kvr-network', networkMode: 'host' }],
  ['--network=backend', { network: 'backend', networkMode: '' }],
  ['--restart on-failure', policy('on-failure', 5)],
  ['--restart=on-failure:3', policy('on-failure', 3)],
  ['--restart=on-failure:0', policy('on-failure', 5)],
  ['--restart unless-stopped', policy('unless-stopped', 0)],
  ['--restart no --restart=', policy('always', 5)],
  ['--label a=1 --label b -l c=3 --l d=4', { labels: ['a=1', 'd=4'] }],
  ['-e A -e ""', { env: [{ key: 'A', value: '' }] }],
  ['-v data -v data:relative -v c:/one:ro', { volumes: ['/one'] }],
  ['-v C:/srv/db:/var/lib/mysql -v D:\\www:/www:ro', { volumes: ['/var/lib/mysql', '/www'] }],
  ['--env-file C:/srv/app.env', { nodePaths: ['C:/srv/app.env'] }],
  [
    '-v /srv/conf:/etc/conf:ro -v data:/data -v /cache -v "$PWD:/app" --env-file ./app.env --device /dev/dri:/dev/dri',
    {
      volumes: ['/etc/conf', '/data', '/cache', '/app'],
      nodePaths: ['/srv/conf', '$PWD', './app.env', '/dev/dri'],
    },
  ],
  [
    '--mount Type=bind,Source=/srv,Target=/a --mount=target=/b --mount src=db,destination=/c',
    { volumes: ['/a', '/b', '/c'], nodePaths: ['/srv'] },
  ],
  [`--mount 'type=bind,"source=/srv/a,b","target=/a"'`, { volumes: ['/a'], nodePaths: ['/srv/a,b'] }],
  // A container never starts with a folder in the place of these files.
  [
    '-v /etc/localtime:/etc/localtime:ro --mount type=bind,src=/etc/timezone,dst=/etc/timezone,readonly',
    { volumes: [], nodePaths: ['/etc/localtime', '/etc/timezone'] },
  ],
  [
    '-p [::1]:80:80 -p 80: -p :81:82',
    { ports: [{ containerPort: '82', hostIp: '0.0.0.0', hostPort: '81' }] },
  ],
  ['-p 80', { ports: [{ containerPort: '80', hostIp: '127.0.0.1', hostPort: '' }] }],
])('docker run %s nginx', (options, fields) => {
  // The image comes straight after the options, so an option that wrongly took or left a word
  // would change it. The trailing comment must vanish, or it would end up in `cmd`.
  // `toMatchObject` ignores fields that a row does not name, but compares arrays in full.
  expect(parseDockerRun(`docker run ${options} nginx # a comment\n`)).toMatchObject({
    image: 'nginx',
    cmd: '',
    ...fields,
  });
});

// The first word must be docker itself. In the second line `-p` finds no value and no image
// follows; in the third, the unknown option takes nginx as its value, which leaves no image
// either.
test.each([
  ['sudo docker run nginx', '请输入以 docker run 开头的命令'],
  ['docker run -d -p', '未识别到镜像名称'],
  ['docker run --unknown nginx', '未识别到镜像名称'],
])('%s is refused', (line, message) => {
  expect(() => parseDockerRun(line)).toThrow(message);
});

// Units count in steps of 1024, in either case and with or without a final b, so 2kb is 2048. The
// result is in whole bytes, as 1.4b shows, and text that cannot be read as a size, such as 2gib or
// -1, gives 0.
test.each([
  ['100', 100],
  ['1.4b', 1],
  ['2kb', 2048],
  ['512m', 512 * MB],
  [' 1 GB ', GB],
  ['2t', 2048 * GB],
  ['2gib', 0],
  ['-1', 0],
])('a memory of %j is %i bytes', (text, bytes) => {
  expect(parseMemory(text)).toBe(bytes);
});
