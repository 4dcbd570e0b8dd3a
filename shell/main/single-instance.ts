/**
 * One program for each data folder: two would overwrite each other's preferences, workspace and browser profile. The folder
 * itself says whose it is, by a lock that the system holds for as long as the program lives. Beside it stands a note of where that
 * program listens, so a later start finds it from any environment, hands its files over and ends. Where several computers share
 * the folder, locks may not be shared: there the note counts, which a running program writes anew every minute.
 */
import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import net from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { ZorbelError } from 'engine/protocol/error';
import { FileLock } from 'engine/service/storage/file-lock';
import type { Path } from 'shell/host/host';
import { machineId } from './machine-id';

/** What the owner of a data folder says of itself there. */
interface Owner {
  /** On 127.0.0.1 */
  port: number;
  /** Whoever may read it is the same user. */
  secret: string;
  machine: string;
  /** For people */
  computer: string;
}

const longestLine = 1 << 20;
/** Milliseconds between two writings of the note. */
const kPulse = 60_000;
/** Milliseconds after which a note that nobody writes anew is left from a crash. */
const kLeftBehind = 10 * kPulse;

export class SingleInstance {
  /** While the program closes, a later start waits for its end instead of handing over. */
  closing = false;
  private receive: ((files: Path[]) => void) | undefined;
  private readonly waiting: Path[][] = [];
  private readonly secret = randomBytes(16).toString('hex');
  private readonly server = net.createServer(socket => this.answer(socket));
  private readonly sockets = new Set<net.Socket>();
  private noteText = '';
  private pulse: NodeJS.Timeout | undefined;

  private constructor(
    private readonly lock: FileLock,
    private readonly note: Path,
  ) {}

  /** The place of the first program, or nothing when a running one has taken the files. Throws when neither is possible. */
  static async claim(
    dataFolder: Path,
    files: readonly Path[],
    { patience = 10_000, machine = machineId() } = {},
  ): Promise<SingleInstance | undefined> {
    const place = path.join(dataFolder, 'running');
    const note = `${place}.json`;
    for (let until = Date.now() + patience; ; await wait(50)) {
      const owner = readOwner(note);
      const isElsewhere = owner !== undefined && owner.machine !== machine;
      const lock = isElsewhere && !isLeftBehind(note) ? undefined : takeLock(place);
      if (lock) return new SingleInstance(lock, note).listen(machine);
      if (isElsewhere) {
        throw new Error(
          `Varnel Tarvix is in use on the computer "${owner.computer}". Close it there. If it has crashed, or that computer is off, it starts here ten minutes later, or when you remove ${note}.`,
        );
      }
      const answer = owner && (await handOver(owner, files, until - Date.now()));
      if (answer === 'ok') return undefined;
      // It does answer, and may have much to save.
      if (answer === 'closing') until = Date.now() + patience;
      if (Date.now() > until) {
        throw new Error(
          'Varnel Tarvix is already running, but does not answer. Close its window, or restart the computer if there is none.',
        );
      }
    }
  }

  /** Files of later starts, also of those before this call. An empty list only asks for the window. */
  onFiles(receive: (files: Path[]) => void): void {
    this.receive = receive;
    for (const files of this.waiting.splice(0)) receive(files);
  }

  async release(): Promise<void> {
    clearTimeout(this.pulse);
    const closed = new Promise<void>(done => this.server.close(() => done()));
    // Some other program may keep one open for ever.
    for (const socket of this.sockets) socket.destroy();
    await closed;
    if (this.hasNote()) fs.rmSync(this.note, { force: true });
    this.lock.release();
  }

  private async listen(machine: string): Promise<this> {
    await new Promise<void>((done, fail) => this.server.once('error', fail).listen(0, '127.0.0.1', done));
    const { port } = this.server.address() as net.AddressInfo;
    const owner: Owner = { port, secret: this.secret, machine, computer: os.hostname() };
    // Whole or not at all, and closed to other users from its beginning.
    fs.rmSync(`${this.note}.tmp`, { force: true });
    this.noteText = JSON.stringify(owner);
    fs.writeFileSync(`${this.note}.tmp`, this.noteText, { mode: 0o600 });
    fs.renameSync(`${this.note}.tmp`, this.note);
    this.waitForPulse();
    return this;
  }

  /** The next one waits for the one before: a drive that is away keeps each, and with a few of them all other work with files. */
  private waitForPulse(): void {
    const write = () => this.writeAnew().catch(() => {});
    this.pulse = setTimeout(() => void write().then(() => this.server.listening && this.waitForPulse()), kPulse);
    this.pulse.unref();
  }

  /** In its place, so that the drive gives it a new time by its own clock. */
  private async writeAnew(): Promise<void> {
    const file = await fs.promises.open(this.note, 'r+');
    try {
      // Another computer may have taken the folder while this one slept.
      if ((await file.readFile('utf8')) === this.noteText) await file.write(this.noteText, 0);
    } finally {
      await file.close();
    }
  }

  private hasNote(): boolean {
    try {
      return fs.readFileSync(this.note, 'utf8') === this.noteText;
    } catch {
      return false;
    }
  }

  private answer(socket: net.Socket): void {
    const patience = setTimeout(() => socket.destroy(), 10_000);
    this.sockets.add(socket);
    socket.on('error', () => socket.destroy());
    socket.on('close', () => {
      clearTimeout(patience);
      this.sockets.delete(socket);
    });
    readLine(socket)
      .then(
        line => {
          const files = readHandedOver(line, this.secret);
          if (this.closing) return socket.end('closing\n');
          if (this.receive) this.receive(files);
          else this.waiting.push(files);
          return socket.end('ok\n');
        },
        () => socket.destroy(),
      )
      .catch(() => socket.destroy());
  }
}

function takeLock(place: Path): FileLock | undefined {
  try {
    return FileLock.take(place);
  } catch (error) {
    if (error instanceof ZorbelError && error.code === 'LOCKED') return undefined;
    throw error;
  }
}

/** Computers may disagree about the time, so the clock of the drive counts, which a new file shows. */
function isLeftBehind(note: Path): boolean {
  const now = `${note}-${randomBytes(4).toString('hex')}.tmp`;
  fs.writeFileSync(now, '');
  try {
    const written = fs.statSync(note, { throwIfNoEntry: false })?.mtimeMs ?? 0; // its owner may end just now
    return fs.statSync(now).mtimeMs - written > kLeftBehind;
  } finally {
    fs.rmSync(now, { force: true });
  }
}

/** Nothing while it is not there, or is none that this version of the program knows. */
function readOwner(note: Path): Owner | undefined {
  try {
    const owner: Owner = JSON.parse(fs.readFileSync(note, 'utf8'));
    return typeof owner.machine === 'string' && Number.isInteger(owner.port) ? owner : undefined;
  } catch {
    return undefined;
  }
}

function readHandedOver(line: string, secret: string): Path[] {
  const handedOver = JSON.parse(line);
  if (handedOver.secret !== secret) throw new Error('This comes from another user.');
  const { files } = handedOver;
  if (!Array.isArray(files) || files.some(file => typeof file !== 'string')) throw new Error('These are no files.');
  return files;
}

/** Resolves with what the program says, or with nothing. */
function handOver({ port, secret }: Owner, files: readonly Path[], patience: number): Promise<string | undefined> {
  return new Promise(done => {
    const socket = net.connect(port, '127.0.0.1', () => socket.write(`${JSON.stringify({ secret, files })}\n`));
    socket.setTimeout(Math.max(1, patience), () => socket.destroy());
    socket.on('error', () => socket.destroy());
    readLine(socket).then(done, () => done(undefined));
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
