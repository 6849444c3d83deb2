import { existsSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import type { L2Config } from '@bridge/l2';
import { isPort, objectWith, textField } from '../core/checks';
import { dataPath, writeFileAtomic } from '../core/files';
import { messageOf } from '../core/ipc';
import { parseJson } from '../core/json';
import { logger } from '../core/logger';

const TITLE = 'L2配置';
const FIELDS = ['host', 'mtlsPort', 'agentPort'];
const LONGEST_HOST = 253;

const settingsPath = () => dataPath('l2-config.json');

/** Where the L2 master is, or null while nobody has said. Fails when what was said cannot be read. */
export function readL2Config(): L2Config | null {
  if (!existsSync(settingsPath())) return null;
  const stored = parseJson(readFileSync(settingsPath(), 'utf8')) as L2Config | null;
  if (stored?.host && stored.mtlsPort && stored.agentPort) return stored;
  throw new Error('L2 设置文件 l2-config.json 已损坏，请在“辅助主控”页重新保存地址');
}

/** The same for whoever can do without. */
export function getL2Config(): L2Config | null {
  try {
    return readL2Config();
  } catch (error) {
    logger.error(TITLE, `读取失败: ${messageOf(error)}`);
    return null;
  }
}

function checkHost(value: unknown): string {
  const host = textField(value, {
    missing: 'host 不能为空',
    max: LONGEST_HOST,
    tooLong: `host 长度超限（最大 ${LONGEST_HOST}）`,
  });
  // eslint-disable-next-line no-control-regex -- they are what is refused
  if (/[\x00-\x1f\x7f]/.test(host)) throw new Error('host 不能包含控制字符');
  if (/[:/@?#"%\s]/.test(host)) throw new Error('host 不能包含 : / @ ? # " % 或空格');
  return host;
}

function checkPort(value: unknown, name: string): number {
  const port = Number(value);
  if (!isPort(port)) throw new Error(`${name} 必须是 1-65535 的整数`);
  return port;
}

export async function setL2Config(value: unknown): Promise<L2Config> {
  const { host, mtlsPort, agentPort } = objectWith(value, FIELDS);
  const config: L2Config = {
    host: checkHost(host),
    mtlsPort: checkPort(mtlsPort, 'mtlsPort'),
    agentPort: checkPort(agentPort, 'agentPort'),
    updatedAt: new Date().toISOString(),
  };
  await writeFileAtomic(settingsPath(), JSON.stringify(config, null, 2));
  logger.info(TITLE, `已保存: ${config.host} (mTLS:${config.mtlsPort} agent:${config.agentPort})`);
  return config;
}

export async function clearL2Config(): Promise<void> {
  try {
    await rm(settingsPath());
    logger.info(TITLE, '已删除');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
