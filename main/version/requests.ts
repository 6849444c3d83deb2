import { version, COMPONENT_TYPES, type ComponentType, type ComponentVersion } from '@bridge/version';
import { handle, logged } from '../core/ipc';
import { logger } from '../core/logger';
import { outsideReason } from '../core/reason';
import { requiredSetting } from '../core/settings';
import { readWhole } from '../transport/exchange';
import { requestOutside } from '../transport/outside';

const TITLE = '版本更新';
const CACHE_TTL_MS = 60_000;
const IDLE_LIMIT_MS = 10_000;

/** What the version service publishes of all components together. */
interface Published {
  components: Partial<Record<ComponentType, { version?: unknown; build_date?: unknown }>>;
}

const versionCache = {
  fetchedAt: 0,
  data: null as Published | null,
  promise: null as Promise<Published> | null,
};

function parseReply(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch (error) {
    throw new Error('响应数据解析失败: 内容不是 JSON', { cause: error });
  }
}

export function fetchJson(address: string | URL): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const unreachable = (error: unknown) => reject(new Error(`网络请求失败: ${outsideReason(error)}`));
    const request = requestOutside(new URL(address), {});
    request.on('response', (reply) => {
      if (reply.statusCode !== 200) {
        reply.destroy();
        return reject(new Error(`请求失败，HTTP ${reply.statusCode}`));
      }
      reply.on('data', () => idle.refresh());
      readWhole(reply)
        .then((body) => resolve(parseReply(String(body))), unreachable)
        .catch(reject);
    });
    // The socket's own limit would wait twice as long for a host that never begins to speak TLS.
    const idle = setTimeout(() => {
      reject(new Error('请求超时'));
      request.destroy();
    }, IDLE_LIMIT_MS);
    request.on('close', () => clearTimeout(idle));
    request.on('error', unreachable);
    request.end();
  });
}

async function fetchPublished(): Promise<Published> {
  const data = (await fetchJson(
    new URL('/versions', requiredSetting('versionServiceOrigin')),
  )) as Published | null;
  if (typeof data?.components !== 'object' || !data.components)
    throw new Error('聚合接口响应缺少 components 字段');
  Object.assign(versionCache, { fetchedAt: Date.now(), data });
  logger.info(TITLE, '已从聚合接口获取全部组件版本');
  return data;
}

/** Everybody who asks while a fetch is on its way gets that one's answer. */
async function fetchAllVersions(): Promise<Published> {
  if (versionCache.data && Date.now() - versionCache.fetchedAt < CACHE_TTL_MS) return versionCache.data;
  versionCache.promise ??= fetchPublished().finally(() => (versionCache.promise = null));
  return versionCache.promise;
}

/** In local time, as 2025-3-7 09:05:00; a text that names no time stays as it is. */
export function formatBuildDate(date: string): string {
  const time = new Date(date);
  if (Number.isNaN(time.getTime())) return date;
  const day = [time.getFullYear(), time.getMonth() + 1, time.getDate()].join('-');
  return `${day} ${time.toTimeString().slice(0, 8)}`;
}

async function findVersion(type: ComponentType): Promise<ComponentVersion> {
  const { version, build_date } = (await fetchAllVersions()).components[type] ?? {};
  if (typeof version !== 'string' && typeof version !== 'number')
    throw new Error('该组件版本暂未获取到，请稍后重试');
  const built = typeof build_date === 'string' ? build_date : '';
  return { version: String(version), build_date: built, build_date_formatted: formatBuildDate(built) };
}

export function checkVersion(value: unknown): Promise<ComponentVersion> {
  const type = COMPONENT_TYPES.find((known) => known === value);
  if (!type) throw new Error(`无效的版本类型: ${value}，仅支持 ${COMPONENT_TYPES.join(', ')}`);
  return logged(TITLE, `检查 ${type} 版本失败: `, findVersion)(type);
}

export function registerVersionIpc(): void {
  handle(version.versionCheck, checkVersion);
  handle(version.versionPlatform, () => process.platform);
}
