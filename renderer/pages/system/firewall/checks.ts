import { isPort } from '@/lib/portRules';
import type { FirewallRule } from './api';

/** Each check returns its error message, or nothing for a text that passes. The agent judges the rest. */

const isDigits = (text: string) => /^\d+$/.test(text);
const isPortText = (text: string) => isDigits(text) && isPort(Number(text));

export function validatePort(typed: string): string | undefined {
  const text = typed.trim();
  if (!text) return '请输入端口';
  if (!text.includes(':')) return isPortText(text) ? undefined : '端口必须为 1-65535 的整数';
  const ends = text.split(':');
  if (ends.length !== 2) return '范围格式错误，应为 起始:结束';
  return ends.every((end) => isPortText(end.trim())) ? undefined : '端口范围必须在 1-65535';
}

export function validateSource(typed: string): string | undefined {
  const text = typed.trim();
  if (!text) return '请输入 IPv4 地址或 CIDR';
  if (text.includes(':')) return '仅支持 IPv4，请使用"全部 IP"模式覆盖 IPv6';
  if (text.includes('/')) return /^[^/]+\/\d+$/.test(text) ? undefined : 'CIDR 格式错误，如 10.0.0.0/8';
  const parts = text.split('.');
  const isAddress = parts.length === 4 && parts.every((part) => isDigits(part) && Number(part) <= 255);
  return isAddress ? undefined : 'IPv4 格式错误，如 192.168.1.100';
}

/** Whether a rule opens the port at which this console reaches the node. A host name may stand for either family. */
export function opensAgentPort(rule: FirewallRule, agent: { host: string; port: string }): boolean {
  const otherFamily = agent.host.includes(':') ? 'ipv4' : /^[\d.]+$/.test(agent.host) && 'ipv6';
  if (rule.proto === 'udp' || (rule.family || 'ipv4') === otherFamily) return false;
  const [first = NaN, last = first] = String(rule.port).split(/[:-]/).map(Number);
  return first <= Number(agent.port) && Number(agent.port) <= last;
}
