import type { RestartPolicy } from './types';

export const RESTART_POLICY_OPTIONS = [
  { value: 'always', label: 'always（始终重启）' },
  { value: 'unless-stopped', label: 'unless-stopped（除非手动停止）' },
  { value: 'on-failure', label: 'on-failure（失败时重启）' },
  { value: 'no', label: 'no（不重启）' },
];

/** Docker's engine refuses a retry count with any policy but on-failure. */
export const restartPolicyToSend = ({ name, maximumRetryCount }: RestartPolicy): RestartPolicy => ({
  name,
  maximumRetryCount: name === 'on-failure' ? maximumRetryCount : 0,
});
