import { good, Refusal, type Family } from './routes';

/** The L2 master's mail account and alert policy. Of the account it tells only the sender, and no mail leaves. */
export const l2Alerts: Family = ({ answer }) => {
  let account: { username: string; password: string; from: string } | undefined;
  let policy: object | undefined;

  answer('GET /alert/smtp', () => good({ configured: account !== undefined, from: account?.from ?? '' }));
  answer('PUT /alert/smtp', ({ body }) => {
    if (!body.from.includes('@')) throw new Refusal('发件邮箱格式无效', 400);
    account = body;
    return good();
  });
  answer('DELETE /alert/smtp', () => {
    account = undefined;
    return good();
  });
  answer('POST /alert/test', () => {
    if (!account) throw new Refusal('尚未配置 SMTP', 400);
    if (!account.username || !account.password) throw new Refusal('邮件服务器要求登录', 502);
    return good();
  });

  answer('GET /alert/config', () => good(policy));
  answer('PUT /alert/config', ({ body }) => {
    policy = body;
    return good();
  });
};
