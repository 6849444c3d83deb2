/** The conversation and the longest answer together are more than the model can hold. */
export const CONTEXT_LENGTH =
  /context[ _](length|size|window)|(input|max) length|prompt is too long|model token limit/i;

/** The service's filter objects to what was said. "Sensitive" or "moderation" alone also stand in other refusals. */
export const OFFENCE =
  /new_sensitive|敏感内容|content exists risk|contain inappropriate content|data_?inspection_?failed|censorship_blocked|content_filter|flagged_input/i;

/** What the operator can do, by the status and the endpoint's own words. */
const ADVICE: [refusal: RegExp, advice: string][] = [
  [/^413/, '内容过长，请缩短问题、去掉图片或清空对话'],
  [CONTEXT_LENGTH, '内容超过了模型的上下文长度，请缩短问题或更换模型'],
  [OFFENCE, '内容被服务商拦截，请换个说法'],
  [/^402|insufficient[ _](balance|quota)|current quota|余额|欠费/i, '余额或额度不足，请到服务商处充值'],
  [/^401|api key not valid/i, 'API Key 无效或已过期，请在凭证管理中重新填写'],
  [/^403/, '服务商拒绝了访问，请检查 API Key 的权限和余额'],
  [/^404.*model|model.*(not exist|not found)/is, '服务商没有这个模型，请在凭证管理中检查模型名称'],
  [/^40[45]|unexpected endpoint/i, 'API 端点的地址有误，它通常以 /v1 结尾，请在凭证管理中检查'],
  [/^429/, '请求过于频繁或额度已用完，请稍后重试'],
  [/^5/, '服务商暂时无法应答，请稍后重试'],
];

/** The endpoint refuses to answer, or breaks off; status 200 where it told that within a reply. */
export class EndpointFailure extends Error {
  /** For the log. The endpoint's own words may repeat the question or the key. */
  readonly summary: string;
  /** Later questions go without this one. */
  readonly isRefused: boolean;

  constructor(
    readonly status: number,
    /** All that the endpoint has told, its codes too. */
    readonly words: string,
    /** What the operator reads of that. */
    shown = words,
  ) {
    const advice = ADVICE.find(([refusal]) => refusal.test(`${status} ${words}`))?.[1];
    const refused = status === 200 ? undefined : `API 请求失败 (${status})`;
    super([advice, [refused, shown].filter(Boolean).join(': ')].filter(Boolean).join('。'));
    this.isRefused = status === 400 || status === 413 || OFFENCE.test(words);
    this.summary = [advice, refused].filter(Boolean).join('。') || '服务商没有完成回答';
  }
}
