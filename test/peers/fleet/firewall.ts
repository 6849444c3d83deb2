/*
 * Keeps a firewall's status and rules in memory. Installation is a task whose end sets
 * `installed`; until then enabling, disabling, listing and adding rules get 400. The listing
 * appends rows derived from the ports of `virt` at that moment. Those never enter `rules`, so
 * deleting does not reach them.
 */
import { good, Refusal, type Family } from './routes';

interface Rule {
  port: string;
  proto: string;
  source: string;
  family: string;
  interface?: string;
  comment?: string;
}

const FIELDS = ['port', 'proto', 'source', 'family'] as const;
/**
 * Interface and comment do not count, so a rule sent back with extra fields still matches.
 */
const isSame = (a: Rule, b: Rule) => FIELDS.every((field) => a[field] === b[field]);

/** A node's ufw, which is not installed at first. */
export const firewallRoutes: Family = ({ answer, tasks, virt }) => {
  const status = { faction: '', installed: false, active: false, autostart: false };
  const rules: Rule[] = [];

  function needInstalled(): void {
    if (!status.installed) throw new Refusal('未检测到防火墙，请先安装', 400);
  }

  /** Returns whether the rule was new. One for every address holds for both families. */
  function allow(port: string, proto: string, source = ''): boolean {
    // Only absent rows are added. With port 80 stored for ipv4 alone, allowing it for every
    // address adds the ipv6 row and still counts as new.
    const missing = (source ? ['ipv4'] : ['ipv4', 'ipv6'])
      .map((family) => ({ port, proto, source, family }))
      .filter((wanted) => !rules.some((rule) => isSame(rule, wanted)));
    rules.push(...missing);
    return missing.length > 0;
  }

  const linkedRules = () =>
    virt.all().flatMap(({ name, ports }) =>
      ports.map(({ protocol, listen_port }) => ({
        port: String(listen_port),
        proto: protocol,
        interface: 'ens3',
        comment: `kvr-virt:map:${name}:${protocol}:${listen_port}`,
      })),
    );

  answer('GET /firewall/status', () => good(status));
  answer('POST /firewall/install', () => {
    // Changes the one `status` object that the status route returns, so the next request sees it.
    const done = () => Object.assign(status, { faction: 'ufw', installed: true });
    return good({
      taskId: tasks.start('firewall-install', { name: '安装防火墙', milliseconds: 1500, done }),
    });
  });
  answer('POST /firewall/enable', ({ request }) => {
    needInstalled();
    // The port this request came in on is opened as well, so that the node stays reachable.
    // Enabling again adds no duplicates.
    for (const port of [request.socket.localPort, 22, 80, 443]) allow(String(port), 'tcp');
    return good(Object.assign(status, { active: true, autostart: true }), {
      message: '防火墙已开启，已放行基础端口',
    });
  });
  answer('POST /firewall/disable', () => {
    needInstalled();
    return good(Object.assign(status, { active: false, autostart: false }));
  });

  answer('GET /firewall/rules', () => {
    needInstalled();
    return good([...rules, ...linkedRules()]);
  });
  answer('POST /firewall/rules', ({ body }) => {
    needInstalled();
    // "8000:8010" gives 8000 and 8010. For "80" the end defaults to the start, so the range check
    // passes. The rule keeps the text as sent.
    const [first, last = first] = body.port.split(':').map(Number);
    if (first > last) throw new Refusal('起始端口不能大于结束端口', 400);
    if (!allow(body.port, body.proto, body.source)) throw new Refusal('规则已存在', 409);
    return good();
  });
  answer('DELETE /firewall/rules', ({ body }) => {
    // Removes one row per request: a port open for both families takes two.
    const index = rules.findIndex((rule) => isSame(rule, body));
    if (index < 0) throw new Refusal('规则不存在', 404);
    rules.splice(index, 1);
    return good();
  });
};
