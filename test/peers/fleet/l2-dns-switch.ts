/*
 * Simulates a DNS switch that takes failing addresses out of service, with settings, records and
 * events in memory. A cycle marks enabled records up or down and notes each change. No timer
 * drives it: saving the settings, changing a line, or listing records when the last cycle is over
 * two minutes old runs one. The mode is worked out from the records on request.
 */
import { isIP } from 'node:net';
import { good, Refusal, type Peer } from './routes';

const MAX_RECORDS = 20;
const CYCLE_INTERVAL = 2 * 60_000;
/** Nothing is really probed: the addresses of this network count as down, all others as up. */
const DEAD_NETWORK = '198.51.100.';

interface Target {
  ip_type: string;
  ip_address: string;
  check_port: number;
}

interface ProbeRecord extends Target {
  id: number;
  line: string;
  enabled: boolean;
  status: string;
  last_message: string;
  updated_at: string;
}

const now = () => new Date().toLocaleString('sv');

/** The L2 master's DNS switch with its records and events. It publishes nothing. */
export function l2DnsSwitch({ answer }: Peer, hasCredential: (id: number) => boolean): void {
  let config: { enabled: boolean; credential_id: number } | null = null;
  let fallbackIp = '';
  let lastId = 0;
  // Makes the first listing due for a cycle, however short the process has run.
  let lastCycle = -Infinity;
  const records = new Map<string, ProbeRecord>();
  const events: { id: number; time: string; message: string }[] = [];

  // Events are never removed, so the length gives unique, rising ids.
  const note = (message: string) => events.push({ id: events.length + 1, time: now(), message });
  // Asked anew each time, because a credential can go away without a call to this module.
  const isReady = () => Boolean(config?.enabled && hasCredential(config.credential_id));
  const inService = () => [...records.values()].filter(({ enabled }) => enabled);

  function runCycle(): void {
    if (!isReady()) return;
    // Set only once the switch is ready, so a skipped cycle leaves the next listing due. This
    // clock does not jump when the system time is changed.
    lastCycle = performance.now();
    for (const record of inService()) {
      const status = record.ip_address.startsWith(DEAD_NETWORK) ? 'down' : 'up';
      // An unchanged status leaves no event and keeps `updated_at` as the time of the last change.
      if (status === record.status) continue;
      const last_message = status === 'up' ? '探测恢复正常，已加入解析' : '探测失败（连接超时），已移出解析';
      Object.assign(record, { status, last_message, updated_at: now() });
      note(`${record.ip_address} ${last_message}`);
    }
  }

  function mode(): string {
    // Pending and disabled records do not count as healthy. A healthy default record means "off";
    // if only overseas ones are healthy it is "flat"; with none, the fallback address decides
    // between "fallback" and "off". A switch that is not ready is "off" too.
    const healthy = inService().filter(({ status }) => status === 'up');
    if (!isReady() || healthy.some(({ line }) => line === 'default')) return 'off';
    if (healthy.length) return 'flat';
    return fallbackIp ? 'fallback' : 'off';
  }

  function find(id = ''): ProbeRecord {
    const record = records.get(id);
    if (!record) throw new Refusal('记录不存在', 404);
    return record;
  }

  /** A new target is pending until the next cycle. */
  function pending({ ip_type, ip_address, check_port }: Target, own?: ProbeRecord) {
    // `isIP` gives 4, 6 or 0, so an ipv6 address declared as "ipv4" is refused, and so is text
    // that is no address.
    if (`ipv${isIP(ip_address)}` !== ip_type) throw new Refusal(`IP 地址无效: ${ip_address}`, 400);
    // `own` is left out of the comparison, so that an edit may keep the record's address and
    // change just the port.
    if ([...records.values()].some((other) => other !== own && other.ip_address === ip_address))
      throw new Refusal('该 IP 已有探测记录', 409);
    // Picks the target's fields by name, so nothing else in a request, such as an id, gets into
    // the record.
    return { ip_type, ip_address, check_port, status: 'pending', last_message: '', updated_at: now() };
  }

  answer('GET /dnsswitch/config', () => good({ config, ready: isReady() }));
  answer('PUT /dnsswitch/config', ({ body }) => {
    config = body;
    note(body.enabled ? 'DNS 调度已启用' : 'DNS 调度已暂停');
    // Runs at once, so that records have a status as soon as the switch is enabled.
    runCycle();
    return good();
  });
  // Records and their last status stay, and count again once new settings are saved.
  answer('DELETE /dnsswitch/config', () => {
    config = null;
    note('调度配置已清空');
    return good();
  });

  answer('GET /dnsswitch/fallback', () => good({ fallback_ip: fallbackIp, mode: mode() }));
  answer('PUT /dnsswitch/fallback', ({ body }) => {
    fallbackIp = body.fallback_ip;
    return good();
  });

  answer('GET /dnsswitch/records', () => {
    if (performance.now() - lastCycle > CYCLE_INTERVAL) runCycle();
    return good([...records.values()]);
  });
  answer('POST /dnsswitch/records', ({ body }) => {
    if (records.size >= MAX_RECORDS) throw new Refusal(`最多 ${MAX_RECORDS} 条探测记录`, 400);
    // `pending` runs before the id is raised, so a refused record uses up no number.
    const record = { ...pending(body), id: ++lastId, line: 'default', enabled: true };
    records.set(String(record.id), record);
    return good(record);
  });
  answer('PUT /dnsswitch/records/:id', ({ params, body }) => {
    const record = find(params.id);
    // A body with `enabled` changes that flag alone and keeps the status. Any other body is a new
    // target, which goes back to pending until a later cycle.
    return good(Object.assign(record, 'enabled' in body ? { enabled: body.enabled } : pending(body, record)));
  });
  answer('PUT /dnsswitch/records/:id/line', ({ params, body: { line } }) => {
    const record = find(params.id);
    // Disabled records count here as well. Of two default records the first may become overseas;
    // the second is then refused.
    const hasOtherDefault = [...records.values()].some(
      (other) => other !== record && other.line === 'default',
    );
    if (line === 'overseas' && !hasOtherDefault) throw new Refusal('需至少保留一条默认线路记录', 400);
    record.line = line;
    note(`${record.ip_address} 已改为${line === 'overseas' ? '境外' : '默认'}线路`);
    runCycle();
    return good(record);
  });
  answer('DELETE /dnsswitch/records/:id', ({ params }) => {
    records.delete(String(find(params.id).id));
    return good();
  });

  // Gives the newest events, oldest first. Without a limit the number is 0, and `slice(-0)`
  // returns them all.
  answer('GET /dnsswitch/events', ({ query }) => good(events.slice(-Number(query.get('limit')))));
}
