/** Tells this computer from others that share a folder with it. Its name does not: people and networks change that. */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';

export function machineId(): string {
  try {
    return findId()?.trim() || os.hostname();
  } catch {
    return os.hostname(); // as in containers, which may have no other
  }
}

function findId(): string | undefined {
  if (process.platform === 'linux') return fs.readFileSync('/etc/machine-id', 'utf8');
  if (process.platform === 'darwin') {
    const device = execFileSync('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], { encoding: 'utf8' });
    return /"IOPlatformUUID" = "(.+)"/.exec(device)?.[1];
  }
  const key = 'HKLM\\SOFTWARE\\Microsoft\\Cryptography';
  return /REG_SZ\s+(.*)/.exec(execFileSync('reg', ['query', key, '/v', 'MachineGuid'], { encoding: 'utf8' }))?.[1];
}
