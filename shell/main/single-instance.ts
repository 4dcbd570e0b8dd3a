/**
 * One program for each data folder: two would overwrite each other's preferences, workspace and browser profile.
 * The first one listens on a local socket; a later one hands its files over to it and ends.
 */
import { createHash } from 'node:crypto';
import { accessSync, constants } from 'node:fs';
import fs from 'node:fs/promises';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Path } from 'shell/host/host';

/** A digest keeps the name below the system's limit, however long the data folder's path is. */
export function socketName(dataFolder: Path, system = process.platform, environment = process.env): string {
  const name = `varnel-tarvix-${createHash('sha256').update(dataFolder).digest('hex').slice(0, 24)}`;
  if (system === 'win32') return `\\\\.\\pipe\\${name}`;
  return path.join(socketFolder(environment.XDG_RUNTIME_DIR), name);
}

/** Who became another user in a terminal still has the variable of the first one, whose folder is closed to him. */
function socketFolder(runtimeFolder = ''): Path {
  try {
    accessSync(runtimeFolder, constants.W_OK);
    return runtimeFolder;
  } catch {
    return os.tmpdir();
  }
}

const longestLine = 1 << 20;

export class SingleInstance {
  /** While the program closes, a later start waits for its end instead of handing over. */
  closing = false;
  private receive: ((files: Path[]) => void) | undefined;
  private readonly waiting: Path[][] = [];
  private readonly server = net.createServer(socket => this.answer(socket));

  private constructor(private readonly name: string) {}

  /** The place of the first program, or nothing when a running one has taken the files. Throws when neither is possible. */
  static async claim(name: string, files: readonly Path[], patience = 10_000): Promise<SingleInstance | undefined> {
    const instance = new SingleInstance(name);
    let until = Date.now() + patience;
    while (!(await instance.listen())) {
      const answer = await handOver(name, files, until - Date.now());
      if (answer === 'ok') return undefined;
      // It does answer, and may have much to save.
      if (answer === 'closing') until = Date.now() + patience;
      if (answer === 'nobody') await removeDeadSocket(name);
      else await wait(50);
      if (Date.now() > until) throw new Error('Varnel Tarvix is already running, but does not answer.');
    }
    return instance;
  }

  /** Files of later starts, also of those before this call. An empty list only asks for the window. */
  onFiles(receive: (files: Path[]) => void): void {
    this.receive = receive;
    for (const files of this.waiting.splice(0)) receive(files);
  }

  /** Node.js removes the socket's file with it. */
  release(): Promise<void> {
    return new Promise(done => this.server.close(() => done()));
  }

  private listen(): Promise<boolean> {
    return new Promise((done, fail) => {
      this.server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? done(false) : fail(error),
      );
      this.server.listen(this.name, () => {
        this.server.removeAllListeners('error');
        done(true);
      });
    });
  }

  private answer(socket: net.Socket): void {
    socket.on('error', () => socket.destroy());
    socket.setTimeout(10_000, () => socket.destroy());
    readLine(socket)
      .then(
        line => {
          if (this.closing) return socket.end('closing\n');
          const files = readHandedOver(line);
          if (this.receive) this.receive(files);
          else this.waiting.push(files);
          return socket.end('ok\n');
        },
        () => socket.destroy(),
      )
      .catch(() => socket.destroy());
  }
}

function readHandedOver(line: string): Path[] {
  const { files } = JSON.parse(line);
  if (!Array.isArray(files) || files.some(file => typeof file !== 'string')) throw new Error('These are no files.');
  return files;
}

function handOver(name: string, files: readonly Path[], patience: number): Promise<string> {
  return new Promise(done => {
    const socket = net.connect(name, () => socket.write(`${JSON.stringify({ files })}\n`));
    socket.setTimeout(Math.max(1, patience), () => {
      socket.destroy();
      done('silence');
    });
    socket.on('error', (error: NodeJS.ErrnoException) => {
      done(error.code === 'ECONNREFUSED' || error.code === 'ENOENT' ? 'nobody' : 'silence');
    });
    readLine(socket).then(done, () => done('silence'));
  });
}

function readLine(socket: net.Socket): Promise<string> {
  return new Promise((done, fail) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('data', (part: string) => {
      text += part;
      const end = text.indexOf('\n');
      if (end >= 0) done(text.slice(0, end));
      else if (text.length > longestLine) fail(new Error('The line is too long.'));
    });
    socket.on('close', () => fail(new Error('The socket has closed.')));
  });
}

/**
 * Removes what a killed program left. Of several starts at once only the one that makes the guard file may remove, and
 * it looks once more: the socket may by now be the living one of another start.
 */
async function removeDeadSocket(name: string): Promise<void> {
  const guard = `${name}.guard`;
  try {
    await fs.writeFile(guard, String(process.pid), { flag: 'wx' });
  } catch {
    const made = await fs.stat(guard).then(
      status => status.mtimeMs,
      () => Date.now(),
    );
    if (Date.now() - made > 5000) await fs.rm(guard, { force: true });
    await wait(20);
    return;
  }
  try {
    if (!(await answers(name))) await fs.rm(name, { force: true });
  } finally {
    await fs.rm(guard, { force: true });
  }
}

function answers(name: string): Promise<boolean> {
  return new Promise(done => {
    const socket = net.connect(name, () => {
      socket.destroy();
      done(true);
    });
    socket.on('error', () => done(false));
  });
}
