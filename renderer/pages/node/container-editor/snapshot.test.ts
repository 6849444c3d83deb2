import { expect, test } from 'vitest';
import { parseDockerRun } from './dockerRun';
import { defaultForm, defaultMode, GB } from './form';
import { initAppFields } from './fromTemplate';
import { HIDDEN, hideSecrets } from './hideSecrets';
import { buildSnapshot } from './snapshot';

test('a full form is described without its secrets', () => {
  const form = parseDockerRun(
    `docker run --name db -u root -m 512m --cpus 1.5 -p 0.0.0.0:81:80 -p 53/udp -v /data --label a=1 --label b=2
     -e TZ=UTC -e MONKEY=s3cret -e DATABASE_URL=mysql://root:s3cret@db redis:8 redis-server --requirepass s3cret`,
  );
  form.ports.unshift({ containerPort: '', hostIp: '', hostPort: '' });
  const appFields = initAppFields([
    { key: 'P', label: 'root 密码', type: 'password', default: 's3cret', required: true },
    { key: 'WORKERS', type: 'number', default: 0 },
    { key: 'NOTE' },
  ]);
  const template = { source: 'appstore' as const, nameLocked: true, imageOptions: ['redis:8'], appFields };

  expect(buildSnapshot({ ...form, ...template }, defaultMode())).toBe(`【容器编辑器当前配置快照】

来源：应用商店
模式：新建容器
容器名：固定（应用商店锁定）

基础信息：
  容器名：db
  镜像：redis:8（应用商店可选版本）
  网络：kvr-network / 网络模式：bridge
  镜像加速：关闭
  运行用户：root（0:0）

端口映射：
  2. 公网访问：容器 80 → 主机 81
  3. 仅本地：容器 53/udp → 主机 （留空随机）

卷挂载（普通模式）：
  - /data

应用配置（模板字段）：
  - root 密码（密码）：已填写 [必填]
  - WORKERS：0
  - NOTE：（未填）

自定义环境变量：
  - TZ=UTC
  - MONKEY=（疑似敏感，已隐藏）
  - DATABASE_URL=mysql://root:（疑似敏感，已隐藏）@db

资源限制：1.5 核 / 512 MB

重启策略：always
启动命令：redis-server --requirepass （疑似敏感，已隐藏）
自定义标签：a=1, b=2`);
});

test('an almost empty form says what it lacks', () => {
  const form = { ...defaultForm(), memory: 1.5 * GB };
  const text = buildSnapshot(form, { type: 'edit', managed: true, nodeId: '1' });
  expect(text).toContain('来源：手动配置\n模式：更新现有容器\n\n基础信息：\n  容器名：（未填）');
  expect(text).toMatch(
    /端口映射：无\n\n卷挂载：无（数据不持久化）\n\n资源限制：不限 核 \/ 1.5 GB\n\n重启策略：always$/,
  );
});

test.each([
  ['app --api-key=s3cret --port 80', 'app --api-key=# --port 80'],
  ['app --token "two words" -v', 'app --token # -v'],
  ['java -Ddb.password=a=b --env=DB_PWD=s3cret', 'java -Ddb.password=# --env=DB_PWD=#'],
  [
    'sh -c "cd /app && redis-server --requirepass -s3cret"',
    'sh -c "cd /app && redis-server --requirepass #"',
  ],
  ['app "redis://:p@s/s#@cache:6379" amqp://u:p@mq', 'app "redis://:#@cache:6379" amqp://u:#@mq'],
  [`keytool  'as entered' http://host:8080/ --no-key`, `keytool  'as entered' http://host:8080/ --no-key`],
])('%s is handed over as %s', (text, shown) => {
  expect(hideSecrets(text)).toBe(shown.replaceAll('#', HIDDEN));
});
