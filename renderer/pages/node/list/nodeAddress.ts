/** "host:port" as the operator may type it; a full-width colon counts. */
export function validateNodeAddress(address: string): { value: string } | { error: string } {
  const value = withPlainColons(address).trim();
  const [, port] = /^[A-Za-z0-9.-]+:(\d{1,5})$/.exec(value) ?? [];
  if (port === undefined) return { error: '地址格式不正确 (域名:端口 / IP:端口)' };
  if (Number(port) < 1 || Number(port) > 65535) return { error: '端口必须是 1-65535' };
  return { value };
}

export const withPlainColons = (text: string) => text.replaceAll('：', ':');
