import { good, Refusal, type Family } from './routes';

/** The L2 master's mail account and alert policy. Of the account it tells only the sender, and no mail leaves. */
export const l2Alerts: Family = ({ answer }) => {
  let sender: string | undefined;
  let policy: object | undefined;

  answer('GET /alert/smtp', () => good({ configured: sender !== undefined, from: sender ?? '' }));
  answer('PUT /alert/smtp', ({ body }) => {
    if (!body.from.includes('@')) throw new Refusal('发件邮箱格式无效', 400);
    sender = body.from;
    return good();
  });
  answer('DELETE /alert/smtp', () => {
    sender = undefined;
    return good();
  });
  answer('POST /alert/test', () => {
    if (sender === undefined) throw new Refusal('尚未配置 SMTP', 400);
    return good();
  });

  answer('GET /alert/config', () => good(policy));
  answer('PUT /alert/config', ({ body }) => {
    policy = body;
    return good();
  });
};
