/** The calls of `Host` that reach the user's desktop. Every program started here is fixed, and none gets a shell. */
import { type ChildProcess, execFile, spawn } from 'node:child_process';
import fs from 'node:fs/promises';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import type { Facts, Path } from './host';
import { HostError } from './host-error';
import { toHostError } from './node-error';
import type { DesktopCalls } from './noted-desktop';
import { checkAddress, checkPath, removable } from './refusals';
import { report } from './report';

const run = promisify(execFile);

export function desktopCalls(facts: Facts, kept: readonly Path[]): DesktopCalls {
  const awake = new KeepAwake(facts.system);
  return {
    reveal: async file => {
      checkPath(file);
      await reveal(facts.system, await nearestExisting(file));
    },
    openOutside: async address => openWithSystem(checkAddress(address)),
    copyText: async () => {
      throw new HostError('Only a window reaches the clipboard.', 'EHOST');
    },
    holdAwake: (holder, on) => awake.hold(holder, on),
    trash: async file => {
      const target = await removable(file, kept);
      try {
        await fs.lstat(target); // the package reports success for a missing one
        const { default: trash } = await import('trash');
        await trash(target, { glob: false }); // names may hold brackets
      } catch (error) {
        throw toHostError(error, file);
      }
    },
  };
}

async function openWithSystem(target: string): Promise<void> {
  const { default: open } = await import('open');
  const started = await open(target);
  started.on('error', error => report(`Could not open ${target}:`, error.message));
}

async function nearestExisting(file: Path): Promise<Path> {
  for (let candidate = path.resolve(file); ; candidate = path.dirname(candidate)) {
    const isThere = await fs.lstat(candidate).then(
      () => true,
      () => false,
    );
    if (isThere || path.dirname(candidate) === candidate) return candidate;
  }
}

async function reveal(system: Facts['system'], file: Path): Promise<void> {
  if (system === 'darwin') {
    await run('open', ['-R', file]);
  } else if (system === 'win32') {
    // The explorer answers with a failure code although it has opened, and reads its arguments in a way of its own.
    await run('explorer.exe', [`/select,"${file}"`], { windowsVerbatimArguments: true }).catch(() => {});
  } else {
    const address = pathToFileURL(file).href.replaceAll("'", '%27');
    const question = [
      '--session',
      '--dest=org.freedesktop.FileManager1',
      '--object-path=/org/freedesktop/FileManager1',
    ];
    const method = ['--method=org.freedesktop.FileManager1.ShowItems', `['${address}']`, ''];
    try {
      await run('gdbus', ['call', ...question, ...method], { timeout: 10_000 });
    } catch {
      // No file manager that can select: it shows the folder.
      await openWithSystem((await fs.stat(file)).isDirectory() ? file : path.dirname(file));
    }
  }
}

/**
 * Keeps the computer from sleeping while anybody holds. A program of the system does it, which lives as long as its input
 * is open, and so ends with this process.
 */
class KeepAwake {
  private readonly holders = new Set<string>();
  private keeper: ChildProcess | undefined;

  constructor(private readonly system: Facts['system']) {}

  hold(holder: string, on: boolean): void {
    if (on) this.holders.add(holder);
    else this.holders.delete(holder);
    if (this.holders.size && !this.keeper) this.start();
    if (!this.holders.size && this.keeper) {
      this.keeper.stdin?.end();
      this.keeper = undefined;
    }
  }

  private start(): void {
    const [command, ...args] = keepers[this.system];
    const keeper = spawn(command, args, { stdio: ['pipe', 'ignore', 'ignore'] });
    const fail = (reason: string) => {
      if (this.keeper !== keeper) return; // it was asked to end, or has failed before
      this.keeper = undefined;
      report('The computer may fall asleep while recording:', reason);
    };
    keeper.on('error', error => fail(error.message));
    keeper.on('exit', code => fail(`${command} has ended (${code}).`));
    keeper.stdin.on('error', () => {});
    keeper.unref();
    this.keeper = keeper;
  }
}

/** The state (continuous, system required) lasts as long as its thread, which waits for the end of its input. */
const windowsKeeper = `
$kernel = Add-Type -PassThru -Name Kernel -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void]$kernel::SetThreadExecutionState(2147483649)
[void][Console]::In.ReadLine()`;

const keepers: Record<Facts['system'], [string, ...string[]]> = {
  linux: ['systemd-inhibit', '--what=idle:sleep', '--mode=block', '--who=Varnel Tarvix', '--why=Recording', 'cat'],
  darwin: ['caffeinate', '-i', 'cat'],
  win32: ['powershell.exe', '-NoProfile', '-NonInteractive', '-Command', windowsKeeper],
};
