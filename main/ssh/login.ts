import type { AuthHandlerMiddleware, Client } from 'ssh2';
import type { SshTarget } from './connect';

export const NOT_ACCEPTED = '用户名、密码或密钥不被接受';
const MAX_QUOTED = 200;

/** What a host asks beyond the password may be a code or a new password: the operator has to see it. */
function unanswered(texts: string[]): Error {
  const question = texts.join(' ').replace(/\s+/g, ' ').trim().slice(0, MAX_QUOTED);
  return new Error(
    `主机还要求回答「${question}」，控制台无法应答。请调整主机的登录方式，或先用其他 SSH 客户端完成这一步`,
  );
}

/**
 * The ways to log in, in turn. The password is sent once, since a host may count wrong ones towards a lock-out: as it
 * is, or where the host only asks questions, as the answer to a hidden one.
 */
export function loginMethods(
  client: Client,
  { password, privateKey }: SshTarget,
  fail: (reason: Error) => void,
): AuthHandlerMiddleware {
  let hasTried = false;
  let unsent = privateKey ? '' : password;
  let answered = '';

  client.on('keyboard-interactive', (_name, instructions, _language, questions, answer) => {
    const [{ prompt, echo }] = questions as [(typeof questions)[0]];
    if (unsent && questions.length === 1 && !echo) {
      answer([unsent]);
      unsent = '';
      answered = prompt;
    } else if (prompt === answered) fail(new Error(NOT_ACCEPTED));
    else fail(unanswered([instructions, ...questions.map(({ prompt }) => prompt)]));
  });
  client.on('change password', (request) => fail(unanswered([request])));

  return (offered, isAccepted) => {
    // The refusal of this lists what the host offers.
    if (!offered) return 'none';
    const asks = offered.includes('keyboard-interactive');
    // What has been accepted was not enough: the question tells what else is wanted.
    if (hasTried) return isAccepted && asks && 'keyboard-interactive';
    hasTried = true;
    if (privateKey) return 'publickey';
    if (asks && !offered.includes('password')) return 'keyboard-interactive';
    unsent = '';
    return 'password';
  };
}
