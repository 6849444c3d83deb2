import type { FormItemRule } from 'element-plus';

const MIN_PASSWORD_LENGTH = 8;

export const isLongEnough = (text: string) => text.trim().length >= MIN_PASSWORD_LENGTH;

/** The blanks around a password do not count. */
export const passwordRule = (trigger: string): FormItemRule => ({
  trigger,
  validator(_rule, text: string, done) {
    if (!text.trim()) done('请输入密码');
    else if (!isLongEnough(text)) done(`密码至少 ${MIN_PASSWORD_LENGTH} 个字符`);
    else done();
  },
});

export const LENGTH_HINT = `至少 ${MIN_PASSWORD_LENGTH} 个字符`;
