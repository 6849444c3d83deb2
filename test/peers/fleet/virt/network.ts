import { good, Refusal, type Family } from '../routes';
import { isMachine, isRunning, timeText, type Instance, type PortDevice } from './host';

const HOST_INTERFACE = 'ens3';
const PRIMARY = '203.0.113.10';
/** The console reaches the stand-in at the first, which the agent cannot know. */
const ADDRESSES = ['127.0.0.1', PRIMARY, '203.0.113.11', '203.0.113.12'];

const boundNics = ({ nics }: Instance) => nics.filter(({ nictype }) => nictype === 'routed');

/** Port mappings, public addresses, and the firewall rules that follow from both. */
export const virtNetwork: Family = ({ answer, virt }) => {
  let reconciledAt = new Date().toISOString();

  const bindings = () =>
    virt.all().flatMap((instance) =>
      boundNics(instance).map((nic) => ({
        ip: nic.ipv4_address,
        instance: instance.name,
        device: nic.name,
        conflict: false,
        on_host: false,
        managed: true,
      })),
    );
  const bindingOf = (ip?: string) => bindings().find((binding) => binding.ip === ip);
  const isBindable = (ip: string) => ADDRESSES.includes(ip) && ip !== PRIMARY && !bindingOf(ip);

  answer('PUT /virt/instances/:name/ports', ({ params, body }) => {
    const instance = virt.get(params.name);
    const given: PortDevice[] = body.ports;
    const replaced = [...body.remove, ...given.map(({ name }) => name)];
    instance.ports = [
      ...instance.ports.filter(({ name }) => !replaced.includes(name)),
      ...given.map((port) => ({ ...port, nat: isMachine(instance) })),
    ];
    return good({ apply: 'hot' });
  });

  answer('GET /virt/network/ips', () =>
    good({
      patrol: { interval_sec: 10, last_cycle_at: timeText() },
      bindings: bindings(),
      ips: ADDRESSES.map((ip) => ({
        ip,
        interface: HOST_INTERFACE,
        primary: ip === PRIMARY,
        status: ip === PRIMARY ? 'primary' : '',
        bindable: isBindable(ip),
        bound_instance: bindingOf(ip)?.instance,
      })),
    }),
  );

  answer('POST /virt/network/ips/:ip/reassert', ({ params }) => {
    if (!bindingOf(params.ip)) throw new Refusal('该 IP 未绑定', 404);
    return good();
  });

  answer('POST /virt/instances/:name/ip-bindings', ({ params, body: { ipv4_address } }) => {
    const instance = virt.get(params.name);
    if (!isRunning(instance)) throw new Refusal('实例未运行', 409);
    if (!isBindable(ipv4_address)) throw new Refusal(`该 IP 不可绑定: ${ipv4_address}`, 409);
    const name = `pub${ADDRESSES.indexOf(ipv4_address)}`;
    instance.nics.push({ name, nictype: 'routed', parent: HOST_INTERFACE, ipv4_address });
    // A system installed from a disc has no agent inside.
    return good({ guest_configured: Boolean(instance.image_os) });
  });

  answer('DELETE /virt/instances/:name/ip-bindings/:ip', ({ params }) => {
    const instance = virt.get(params.name);
    if (bindingOf(params.ip)?.instance !== instance.name) throw new Refusal('该 IP 未绑定', 404);
    instance.nics = instance.nics.filter(({ ipv4_address }) => ipv4_address !== params.ip);
    return good();
  });

  answer('GET /virt/firewall/status', () => {
    const mappings = virt
      .all()
      .flatMap(({ name, ports }) => ports.map((port) => `map:${name}:${port.protocol}:${port.listen_port}`));
    const bound = bindings().flatMap(({ ip }) => [`bind:${ip}`, `bind-src:${ip}`]);
    return good({
      ufw_installed: true,
      ufw_active: true,
      firewalld_active: false,
      rules: ['dhcp', 'dns-udp', 'egress', ...mappings, ...bound].map((key) => ({
        key: `kvr-virt:${key}`,
        present: true,
      })),
      extra: 0,
      last_result: '+0 -0',
      last_reconcile_at: reconciledAt,
    });
  });

  answer('POST /virt/firewall/reconcile', () => {
    reconciledAt = new Date().toISOString();
    return good();
  });
};
