import type { FormRules } from 'element-plus';
import type { ProbeDefinition, ProbeType } from '@/features/probes/types';
import { toASCIIAddress, toASCIIHost } from '@/lib/toASCIIHost';

export const DEFAULT_DAYS = 14;

export interface ProbeForm extends ProbeDefinition {
  /** Takes the place of `expect` for a certificate; null while its box is empty. */
  minimumDays: number | null;
}

export interface TypeTexts {
  label: string;
  placeholder: string;
  tip: string;
  /** The field for `expect`, where it is typed as a text. */
  expectation?: { label: string; placeholder: string };
}

export const TYPE_TEXTS: Record<ProbeType, TypeTexts> = {
  tcp: {
    label: 'TCP 连通',
    placeholder: 'host:port，如 192.0.2.1:443',
    tip: '尝试建立 TCP 连接，测量握手延迟',
  },
  http: {
    label: 'HTTP 状态',
    placeholder: '完整 URL，如 https://example.com/health',
    tip: '发送 GET 请求，检查响应状态码（不跟随重定向）',
    expectation: { label: '期望状态码', placeholder: '如 200（留空则 2xx 均算成功）' },
  },
  dns: {
    label: 'DNS 解析',
    placeholder: '域名，如 example.com',
    tip: '解析域名，检查解析结果和耗时',
    expectation: { label: '期望 IP', placeholder: '如 192.0.2.1（留空则只测解析通断）' },
  },
  tls_cert: {
    label: 'TLS 证书',
    placeholder: 'host:port，如 example.com:443',
    tip: '检查 TLS 证书剩余有效期',
  },
};

export const RULES: FormRules<ProbeForm> = {
  name: { required: true, whitespace: true, message: '请输入任务名称', trigger: 'blur' },
  type: { required: true, message: '请选择探测类型', trigger: 'change' },
  target: { required: true, whitespace: true, message: '请输入目标地址', trigger: 'blur' },
  timeout: { required: true, message: '请设置超时时间', trigger: 'change' },
  interval: { required: true, message: '请设置执行间隔', trigger: 'change' },
};

export const formOf = (task: Partial<ProbeDefinition> = {}): ProbeForm => ({
  name: task.name ?? '',
  type: task.type || 'tcp',
  target: task.target ?? '',
  expect: task.expect ?? '',
  minimumDays: Number.parseInt(task.expect ?? '', 10) || DEFAULT_DAYS,
  timeout: task.timeout || 5,
  interval: task.interval || 60,
  enabled: task.enabled !== false,
});

function targetOf({ type, target }: Pick<ProbeForm, 'type' | 'target'>): string {
  if (type === 'dns') return toASCIIHost(target);
  return type === 'tcp' || type === 'tls_cert' ? toASCIIAddress(target) : target.trim();
}

export const definitionOf = ({ minimumDays, ...form }: ProbeForm): ProbeDefinition => ({
  ...form,
  name: form.name.trim(),
  target: targetOf(form),
  expect: form.type === 'tls_cert' ? String(minimumDays ?? DEFAULT_DAYS) : form.expect.trim(),
});
