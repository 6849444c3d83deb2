import type { Engine } from './engines';
import type { Phase } from './instanceCheck';

interface Shown {
  container: string;
  phase: Phase;
  databaseCount: number;
}

function stageLines(engine: Engine, { container, phase, databaseCount }: Shown): string[] {
  const stages: Partial<Record<Phase, string>> = {
    noContainer: `未安装 ${engine.name}`,
    containerStopped: '容器已停止',
    [engine.startingPhase]: `${engine.server} 启动中`,
    noCredential: '未配置 root 密码',
    authFailed: 'root 密码不正确',
  };
  if (phase !== 'ready') return stages[phase] ? [`阶段：${stages[phase]}`] : [];
  return [
    '状态：运行中',
    ...(engine.needsRootPassword ? ['root 密码：已配置'] : []),
    ...(databaseCount ? [`业务库数量：${databaseCount} 个`] : []),
    '',
    '连接方式：',
    `  容器名连接：${container}:${engine.port}（推荐，同网桥容器使用）`,
  ];
}

/** What the assistant is told about the page: no password, and no name of a database. */
export const buildSnapshot = (engine: Engine, shown: Shown) =>
  [`【${engine.name} 当前状态】`, '', `容器：${shown.container || '-'}`, ...stageLines(engine, shown)].join(
    '\n',
  );
