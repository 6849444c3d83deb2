export const NAME_MAX = 20;

/** What is wrong with a name; nothing when it may stand. */
export function nameProblem(name: string): string | undefined {
  if (!name.trim()) return '请输入凭证名称';
  if (name.trim().length > NAME_MAX) return `名称长度不能超过${NAME_MAX}个字符`;
}
