/**
 * Starts the engine service and carries messages between it and the page. The service is a process of its own: it goes on
 * recording when a page dies, and must commit and end by itself when its channel closes, for then this process is gone.
 */
import { type ChildProcess, fork } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import type { EngineAnswer, EngineRoad } from 'shell/host/engine-road';
import type { FromEngineService, PageEnd, ToEngineService } from 'shell/host/engine-service-records';
import type { Facts, Path } from 'shell/host/host';
import { report } from 'shell/host/report';

type Answer = Omit<Extract<FromEngineService, { kind: 'here' }>, 'kind'>;
const kNoService: Answer = { isStuck: false, isStimulating: false };

export interface EngineServiceOptions {
  entry: Path;
  facts: Facts;
  onStarted?(processId: number): void;
  /**
   * The service has ended although nobody asked it to, with the code that a terminal would show. The next page gets a new
   * one.
   */
  onLost(code: number): void;
  /** The drive with this file is late. Nothing when it is no more. */
  onLate?(file: Path | undefined): void;
}

/** Milliseconds without an answer after which a service that is to end, or has a new page, is given up. */
const silence = 10_000;
/** Milliseconds between two looks at a service that is ending. */
const pause = 1000;

export class EngineServiceRoad implements EngineRoad {
  private service: ChildProcess | undefined;
  private readonly asking = new Map<number, EngineAnswer>();
  private lastAsk = 0;
  /** Every service gets them, since the page offers them only once. */
  private readonly offeredPlugins = new Map<Path, string>();
  private pageIsOpen = false;
  private ending = false;
  private toPage: (message: unknown, bytes?: Uint8Array) => void = () => {};
  /** The question whether it is there. */
  private open: { askedAt: number; answer: (answer: Answer) => void; answered: Promise<Answer> } | undefined;
  private notes: string | undefined;
  /** The file whose drive is late. */
  private lateFile: Path | undefined;
  private filesGetOn: () => void = () => {};

  constructor(private readonly options: EngineServiceOptions) {}

  /** For the first page: whatever starts beside the browser holds it up. */
  private start(replacesSilent = false): void {
    const { entry, facts, onStarted, onLost } = this.options;
    if (!fs.existsSync(entry)) return;
    // Nobody answers what the former one was asked.
    this.answerAll();
    const service = fork(entry, { serialization: 'advanced', stdio: ['ignore', 'inherit', 'inherit', 'ipc'] });
    this.service = service;
    service.on('message', record => this.deliver(record as FromEngineService));
    service.on('error', error => report('The engine service failed:', error.message));
    service.on('exit', (code, signal) => {
      // A newer one may have begun already, since the connection ends before the process.
      if (this.service === service) {
        this.service = undefined; // the connection may also still seem to stand
        // The page must not stand still for ever.
        this.answerAll();
      }
      if (!this.ending) onLost(code ?? 128 + os.constants.signals[signal ?? 'SIGKILL']);
    });
    this.post({ kind: 'start', facts, replacesSilent, notes: this.notes });
    for (const [file, text] of this.offeredPlugins) this.post({ kind: 'plug-in', file, text });
    if (service.pid) onStarted?.(service.pid);
  }

  /** Resolves when the service has answered, which waits for no drive. At once while there is none. */
  whenAnswering(): Promise<Answer> {
    if (!this.service?.connected) return Promise.resolve(kNoService);
    if (!this.open) {
      let answer: (answer: Answer) => void = () => {};
      const answered = new Promise<Answer>(resolve => {
        answer = resolve;
      });
      this.open = { askedAt: performance.now(), answer, answered };
      this.post({ kind: 'are you there' });
    }
    return this.open.answered;
  }

  /** Resolves when something was written, or when there is nothing to write. At once while there is no service. */
  whenFilesGetOn(): Promise<void> {
    return new Promise(resolve => {
      this.filesGetOn = resolve;
      if (this.service?.connected) this.post({ kind: 'do files get on' });
      else resolve();
    });
  }

  get isSilent(): boolean {
    return this.patienceLeft < 0;
  }

  private get patienceLeft(): number {
    return this.open ? this.open.askedAt + silence - performance.now() : silence;
  }

  /** Whoever needs its files may wait for ever. A drive that is merely slow gets on. */
  async isStuck(): Promise<boolean> {
    const answer = this.whenAnswering().then(({ isStuck }) => isStuck);
    return Promise.race([answer, wait(Math.max(0, this.patienceLeft), true, { ref: false })]);
  }

  /** A service that does not answer could not stop it either. */
  async isStimulating(): Promise<boolean> {
    const answer = this.whenAnswering().then(({ isStimulating }) => isStimulating);
    return Promise.race([answer, wait(Math.max(0, this.patienceLeft), false, { ref: false })]);
  }

  stopStimuli(): void {
    this.post({ kind: 'stop stimuli' });
  }

  private noteLate(file: Path | undefined): void {
    if (file === this.lateFile) return;
    this.lateFile = file;
    this.options.onLate?.(file);
  }

  private answerAll(): void {
    this.noteLate(undefined);
    this.filesGetOn();
    this.open?.answer(kNoService);
    this.open = undefined;
    for (const answer of this.asking.values()) answer(undefined);
    this.asking.clear();
  }

  /** Whatever it waits for, nobody waits for it any more. */
  private giveUp(service: ChildProcess): void {
    service.removeAllListeners();
    service.on('error', () => {});
    service.kill('SIGKILL'); // reaches it when its drive answers
    if (service.connected) service.disconnect();
    service.unref();
    this.service = undefined;
    this.answerAll();
  }

  receive(message: unknown, bytes: Uint8Array | undefined, answer?: EngineAnswer): void {
    if (message === 'restart') {
      // The page opens its files again in the new service.
      if (!this.service?.connected) this.start();
      this.post({ kind: 'page', state: 'began' });
    } else if (!answer) {
      this.post({ kind: 'message', message, bytes });
    } else if (!this.service?.connected) {
      answer(undefined);
    } else {
      this.asking.set(++this.lastAsk, answer);
      this.post({ kind: 'message', message, bytes, ask: this.lastAsk });
    }
  }

  connect(send: (message: unknown, bytes?: Uint8Array) => void): void {
    if (this.pageIsOpen) this.pageEnded('reloaded');
    const { isSilent } = this;
    if (isSilent && this.service) this.giveUp(this.service);
    if (!this.service?.connected) this.start(isSilent);
    this.toPage = send;
    this.pageIsOpen = true;
    this.post({ kind: 'page', state: 'began' });
  }

  /** The service releases what the page held. Only the first word on a page counts. */
  pageEnded(how: PageEnd): void {
    if (!this.pageIsOpen) return;
    this.pageIsOpen = false;
    this.toPage = () => {};
    this.post({ kind: 'page', state: how });
  }

  offerPlugin(file: Path, text: string): void {
    this.offeredPlugins.set(file, text);
    this.post({ kind: 'plug-in', file, text });
  }

  /** Resolves when everything is on the disk. The service itself gives up a drive that does not answer. */
  async end(patience = silence): Promise<void> {
    this.ending = true;
    const { service } = this;
    if (!service || service.exitCode !== null || service.signalCode !== null) return;
    const exited = new Promise<'exited'>(done => service.once('exit', () => done('exited')));
    this.post({ kind: 'end' });
    for (;;) {
      const answer = await Promise.race([exited, this.whenAnswering(), wait(this.isSilent ? 0 : patience, 'silent')]);
      if (answer === 'silent') this.giveUp(service);
      if (typeof answer === 'string' || (await Promise.race([exited, wait(pause)]))) return;
    }
  }

  private deliver(record: FromEngineService): void {
    if (record.kind === 'here') {
      this.open?.answer(record);
      this.open = undefined;
    } else if (record.kind === 'late') {
      this.noteLate(record.file);
    } else if (record.kind === 'notes') {
      this.notes = record.notes;
    } else if (record.kind === 'files get on') {
      this.filesGetOn();
    } else if (record.kind === 'message') {
      this.toPage(record.message, record.bytes);
    } else {
      this.asking.get(record.ask)?.(record.message, record.bytes);
      this.asking.delete(record.ask);
    }
  }

  private post(record: ToEngineService): void {
    if (this.service?.connected) this.service.send(record, () => {});
  }
}
