import { SENSITIVE_KEY_RE } from '@/features/containers/keyValue';
import {
  GB,
  isFilled,
  LOCAL_ADDRESS,
  MB,
  NANO_PER_CPU,
  type AppFieldRow,
  type ContainerEditorForm,
  type EditorMode,
} from './form';
import { HIDDEN, hideSecrets } from './hideSecrets';

const BLANK = '（未填）';

const originLines = ({ source, nameLocked }: ContainerEditorForm, { type }: EditorMode) => [
  `来源：${source === 'appstore' ? '应用商店' : '手动配置'}`,
  `模式：${type === 'edit' ? '更新现有容器' : '新建容器'}`,
  ...(type === 'create' && nameLocked ? ['容器名：固定（应用商店锁定）'] : []),
];

const basicLines = (form: ContainerEditorForm) => [
  '基础信息：',
  `  容器名：${form.name || BLANK}`,
  `  镜像：${form.image || BLANK}${form.imageOptions.length ? '（应用商店可选版本）' : ''}`,
  `  网络：${form.network || '（默认）'} / 网络模式：${form.networkMode || 'bridge'}`,
  `  镜像加速：${form.useMirror ? '启用' : '关闭'}`,
  `  运行用户：${form.runAsRoot ? 'root（0:0）' : '镜像默认用户'}`,
];

function portLines({ ports }: ContainerEditorForm): string[] {
  if (!ports.length) return ['端口映射：无'];
  const lines = ports.flatMap(({ containerPort, hostIp, hostPort }, index) => {
    if (!isFilled(containerPort)) return [];
    const access = hostIp === LOCAL_ADDRESS ? '仅本地' : '公网访问';
    return `  ${index + 1}. ${access}：容器 ${containerPort} → 主机 ${hostPort || '（留空随机）'}`;
  });
  return ['端口映射：', ...lines];
}

function volumeLines({ volumes, rootMount }: ContainerEditorForm): string[] {
  if (!volumes.length) return ['卷挂载：无（数据不持久化）'];
  const lines = volumes.filter(isFilled).map((volume) => `  - ${volume}`);
  return [`卷挂载（${rootMount ? '根挂载模式' : '普通模式'}）：`, ...lines];
}

function fieldLine({ label, key, type, value, required }: AppFieldRow): string {
  const content =
    type === 'password'
      ? `（密码）：${value ? '已填写' : BLANK}`
      : `：${hideSecrets(String(value)) || BLANK}`;
  return `  - ${label || key || '未命名字段'}${content}${required ? ' [必填]' : ''}`;
}

const fieldLines = ({ appFields }: ContainerEditorForm) =>
  appFields.length ? ['应用配置（模板字段）：', ...appFields.map(fieldLine)] : [];

function envLines({ env }: ContainerEditorForm): string[] {
  const lines = env
    .filter(({ key }) => isFilled(key))
    .map(({ key, value }) => `  - ${key}=${SENSITIVE_KEY_RE.test(key) ? HIDDEN : hideSecrets(value)}`);
  return lines.length ? ['自定义环境变量：', ...lines] : [];
}

function formatResource({ nanoCpus, memory }: Pick<ContainerEditorForm, 'nanoCpus' | 'memory'>) {
  const size = memory >= GB ? `${memory / GB} GB` : `${Math.floor(memory / MB)} MB`;
  return `${nanoCpus ? nanoCpus / NANO_PER_CPU : '不限'} 核 / ${memory ? size : '不限'}`;
}

function advancedLines({ restartPolicy, cmd, labels }: ContainerEditorForm): string[] {
  const shownLabels = labels.filter(isFilled).map(hideSecrets);
  return [
    `重启策略：${restartPolicy.name}`,
    ...(isFilled(cmd) ? [`启动命令：${hideSecrets(cmd)}`] : []),
    ...(shownLabels.length ? [`自定义标签：${shownLabels.join(', ')}`] : []),
  ];
}

/** The form as a text for the assistant. It goes to an outside endpoint, so it holds no secrets. */
export const buildSnapshot = (form: ContainerEditorForm, mode: EditorMode): string =>
  [
    ['【容器编辑器当前配置快照】'],
    originLines(form, mode),
    basicLines(form),
    portLines(form),
    volumeLines(form),
    fieldLines(form),
    envLines(form),
    [`资源限制：${formatResource(form)}`],
    advancedLines(form),
  ]
    .filter((lines) => lines.length)
    .map((lines) => lines.join('\n'))
    .join('\n\n');
