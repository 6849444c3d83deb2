/*
 * Builds the table that describes each kind of environment: its texts, folder, tabs and, where it
 * has them, the entrypoint by which its mode is detected. Small builders assemble the rows: some
 * pair a fixed name and label with a component, some add props for a component that several kinds
 * share, and others make the texts inside those props. In a row, a property written after a spread
 * replaces what the spread brought, so php's folder /var/www/html wins over the /app that language
 * gives. The table is built once, when the module loads, so no value in it can depend on a
 * particular container.
 */
import type { Component } from 'vue';
import {
  LEGACY_AGENT_BUN_MESSAGE,
  LEGACY_AGENT_JAVA_MESSAGE,
  LEGACY_AGENT_PYTHON_MESSAGE,
} from '@/lib/useAgentCompat';
import BinaryConfigTab from './binary/BinaryConfigTab.vue';
import BinaryOverviewTab from './binary/BinaryOverviewTab.vue';
import ConfigTab from './config/ConfigTab.vue';
import JavaConfigTab from './java/JavaConfigTab.vue';
import JavaOverviewTab from './java/JavaOverviewTab.vue';
import { KEEP_ALIVE_COMMAND } from './modes';
import OverviewTab from './overview/OverviewTab.vue';
import PhpExtensionsTab from './php/PhpExtensionsTab.vue';
import PhpOverviewTab from './php/PhpOverviewTab.vue';
import PhpPerformanceTab from './php/PhpPerformanceTab.vue';
import PhpSiteTab from './php/PhpSiteTab.vue';
import GoProjectTab from './project/GoProjectTab.vue';
import PackageProjectTab from './project/PackageProjectTab.vue';
import PythonProjectTab from './project/PythonProjectTab.vue';
import type { ConfigOptions, OverviewOptions, PackageOptions } from './tabOptions';
import type { EnvKind, EnvTab } from './types';

/**
 * The name is what code looks a tab up by, while the label is what the user reads. Fixing both
 * here lets a kind bring its own component, as php and java do, under the same name.
 */
const overview = (component: Component): EnvTab => ({ name: 'overview', label: '概览', component });
const config = (component: Component): EnvTab => ({ name: 'config', label: '运行配置', component });
/**
 * Only the label varies: Python shows 依赖管理 and Go shows Go 项目, both under the name project. Other
 * texts quote these labels, so a renamed label has to be changed there too.
 */
const project = (label: string, component: Component): EnvTab => ({ name: 'project', label, component });

/**
 * This and the next two builders tie a shared component to the type of its options, so that the
 * compiler checks what a row passes to it.
 */
const runtimeOverview = (props: OverviewOptions) => ({ ...overview(OverviewTab), props });
const runtimeConfig = (props: ConfigOptions) => ({ ...config(ConfigTab), props });
const packageProject = (props: PackageOptions) => ({ ...project('项目管理', PackageProjectTab), props });

/**
 * The defaults of a language's row, spread near its start so that the row can still replace them.
 * The name goes into three texts: Go gives "Go 环境", "加载 Go 环境列表..." and "暂无 Go 环境容器".
 */
const language = (name: string) => ({
  title: `${name} 环境`,
  loadingText: `加载 ${name} 环境列表...`,
  emptyText: `暂无 ${name} 环境容器`,
  folder: '/app',
  openLabel: '编辑',
});

/**
 * The tabLabel has to equal the label of the project tab in the same row, because nothing links
 * the two: Node.js and Bun pass 项目管理, Python passes 依赖管理. Go writes its own texts, which also
 * speak of the build command.
 */
const dependencyTexts = (tabLabel: string, tool: string): OverviewOptions => ({
  managedText: `容器已托管，可在"运行配置"中配置启动命令和环境变量，在"${tabLabel}"中管理 ${tool} 依赖。`,
  initHint: `初始化会将容器切换为托管模式，之后可在"运行配置"和"${tabLabel}"中管理启动命令、环境变量和 ${tool} 依赖。初始化期间容器会短暂重建。`,
});

/**
 * Needs at least one example. All of them appear in the hint, each in backticks, but only the
 * first reaches the placeholder, after exec: "npm start" gives "exec npm start". With none, the
 * placeholder would end in "exec undefined".
 */
const startExamples = (...examples: string[]): ConfigOptions => ({
  startHint: `容器启动时执行的命令（写入 start.sh）。例如：\`${examples.join('`、`')}\`。保存后需重启容器生效。`,
  startPlaceholder: `输入启动命令，如 exec ${examples[0]}`,
});

/**
 * What the npm and bun mirrors have in common; their rows add the subpath and titles. The two keys
 * are field names in the agent's JSON: saveMirror sends the address under bodyKey, and readMirror
 * finds the presets under listKey.
 */
const REGISTRY = {
  placeholder: '或输入自定义 registry 地址',
  emptyWarning: 'registry 地址不能为空',
  bodyKey: 'registry',
  listKey: 'registries',
};

/** A row for each kind. Its page is the route named `env-<id>`. */
export const ENV_KINDS: EnvKind[] = [
  {
    id: 'php',
    ...language('PHP'),
    appId: 'php',
    folder: '/var/www/html',
    ignoresTasks: true,
    tabs: [
      overview(PhpOverviewTab),
      { name: 'performance', label: '性能', component: PhpPerformanceTab },
      { name: 'extensions', label: '扩展', component: PhpExtensionsTab },
      { name: 'site', label: '站点', component: PhpSiteTab },
    ],
  },
  {
    id: 'nodejs',
    ...language('Node.js'),
    appId: 'nodejs',
    modes: { entrypoint: 'docker-entrypoint.sh' },
    tabs: [
      runtimeOverview(dependencyTexts('项目管理', 'npm')),
      runtimeConfig({
        ...startExamples('npm start', 'node index.js', 'npm run dev'),
        scriptRunner: 'npm run',
      }),
      packageProject({
        tool: 'npm',
        paths: { list: 'npm/packages', init: 'npm/init', install: 'npm/install', uninstall: 'npm/uninstall' },
        mirror: { ...REGISTRY, subpath: 'npm-registry', title: 'npm 镜像源', savedText: 'npm 源已设置' },
        examples: 'express lodash',
      }),
    ],
  },
  {
    id: 'bun',
    ...language('Bun'),
    appId: 'bun',
    modes: { entrypoint: '/usr/local/bin/docker-entrypoint.sh' },
    legacy: LEGACY_AGENT_BUN_MESSAGE,
    tabs: [
      runtimeOverview(dependencyTexts('项目管理', 'bun')),
      runtimeConfig({
        ...startExamples('bun run index.ts', 'bun run dev', 'bun --hot index.ts'),
        scriptRunner: 'bun run',
        reportsStartCommand: true,
      }),
      packageProject({
        tool: 'bun',
        paths: { list: 'packages', init: 'init-project', install: 'install', uninstall: 'uninstall' },
        mirror: {
          ...REGISTRY,
          subpath: 'registry',
          title: 'registry 镜像源',
          hint: '写入 `/app/bunfig.toml`，安装依赖时生效，兼容 npm 生态镜像源。',
          savedText: 'registry 源已设置',
        },
        examples: 'express hono',
        tip: 'Bun 默认不执行依赖包的安装脚本（postinstall）。若安装 sharp、esbuild 等含原生二进制的依赖后不可用，请在 package.json 中添加 "trustedDependencies": ["包名"] 后重新安装。',
      }),
    ],
  },
  {
    id: 'python',
    ...language('Python'),
    appId: 'python',
    modes: { entrypoint: 'docker-entrypoint.sh' },
    legacy: LEGACY_AGENT_PYTHON_MESSAGE,
    tabs: [
      runtimeOverview({
        ...dependencyTexts('依赖管理', 'pip'),
        version: { label: 'Python 版本', field: 'pythonVersion' },
      }),
      runtimeConfig(
        startExamples(
          'python app.py',
          'gunicorn -w 2 -b 0.0.0.0:8000 app:app',
          'uvicorn app:app --host 0.0.0.0 --port 8000',
        ),
      ),
      project('依赖管理', PythonProjectTab),
    ],
  },
  {
    id: 'go',
    ...language('Go'),
    appId: 'golang',
    modes: {},
    tabs: [
      runtimeOverview({
        managedText:
          '容器已托管，可在"运行配置"中配置启动命令、编译命令和环境变量，在"Go 项目"中管理 GOPROXY、go mod 和编译。',
        initHint:
          '初始化会将容器切换为托管模式，之后可在"运行配置"中管理启动命令、编译命令和环境变量，在"Go 项目"中管理 GOPROXY、go mod 和编译。初始化期间容器会短暂重建。',
      }),
      runtimeConfig({
        startHint:
          '容器启动时执行的命令（写入 start.sh）。编译产物位于 `/app/bin/app`，通常设置为 `exec /app/bin/app`。保存后需重启容器生效。',
        startPlaceholder: '输入启动命令，如 exec /app/bin/app',
        presets: [
          { label: '保活模式', command: `${KEEP_ALIVE_COMMAND}\n` },
          { label: '运行业务程序', command: 'exec /app/bin/app\n' },
        ],
        build: {
          hint: '项目编译时执行的脚本（写入 build.sh）。默认编译当前目录到 `/app/bin/app`。修改后点击"Go 项目"中的"重新编译"即可执行。',
          placeholder: '输入编译命令，如：\ncd /app\nCGO_ENABLED=0 go build -o /app/bin/app .',
        },
      }),
      project('Go 项目', GoProjectTab),
    ],
  },
  {
    id: 'java',
    ...language('Java'),
    appId: 'java',
    modes: { entrypoint: '/__cacert_entrypoint.sh' },
    legacy: LEGACY_AGENT_JAVA_MESSAGE,
    tabs: [overview(JavaOverviewTab), config(JavaConfigTab)],
  },
  {
    id: 'binary',
    title: '可执行文件托管',
    loadingText: '加载可执行文件托管列表...',
    emptyText: '暂无可执行文件托管容器',
    appId: 'binary-debian',
    folder: '/app',
    openLabel: '管理',
    showsCommand: true,
    tabs: [overview(BinaryOverviewTab), config(BinaryConfigTab)],
  },
];
