import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';

/** Where each system keeps the identifier that stays with the machine. */
function readIdentifier(): string | undefined {
  if (process.platform === 'win32') {
    const answer = execFileSync(
      'reg',
      ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'],
      { encoding: 'utf8', windowsHide: true },
    );
    return /MachineGuid\s+REG_SZ\s+(.+)/.exec(answer)?.[1]?.trim();
  }
  if (process.platform === 'darwin') {
    const answer = execFileSync('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], { encoding: 'utf8' });
    return /"IOPlatformUUID"\s*=\s*"([^"]+)"/.exec(answer)?.[1];
  }
  return readFileSync('/etc/machine-id', 'utf8').trim();
}

export function getMachineUUID(): string {
  let identifier: string | undefined;
  try {
    identifier = readIdentifier();
  } catch {
    // Said below: for the operator it is the same as an answer without an identifier.
  }
  if (!identifier) throw new Error('无法获取主机 UUID，当前设备不支持此功能');
  return identifier;
}
