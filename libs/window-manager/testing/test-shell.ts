/** The messages of the main window and of its children in one place, for tests of both sides. */
import { untracked } from 'mobx';
import { setShell } from 'shell/page/current-shell';
import type { Messages, Shell } from 'shell/page/shell';

type Listener = (...args: unknown[]) => unknown;

export class TestShell implements Messages {
  readonly sent: unknown[][] = [];
  /** Requests of child windows. */
  readonly asked: unknown[] = [];
  /** Answers to `request`, by name. */
  readonly answers: Record<string, Listener> = {};
  private readonly listeners = new Map<string, Set<Listener>>();

  constructor(
    private readonly windowId = '2',
    more: Partial<Shell> = {},
  ) {
    setShell({ messages: this, windowId, arguments: [], close: () => {}, ...more } as Shell);
  }

  send(name: string, ...args: unknown[]): void {
    // The copy is taken before anything is queued, so later changes by the sender reach neither
    // `sent` nor the listeners. A function among the arguments throws here.
    const copy = structuredClone(args);
    this.sent.push([name, ...copy]);
    // Listeners run after the sender's synchronous code, so a test has to await before it sees
    // their effect.
    queueMicrotask(() => this.deliver(name, ...copy));
  }
  async request(name: string, ...args: unknown[]): Promise<unknown> {
    this.sent.push([name, ...structuredClone(args)]);
    // Without an answer under the name the promise resolves to undefined.
    return this.answers[name]?.(...args);
  }
  requestNow(name: 'win-request', record: unknown): unknown {
    const copy = structuredClone(record);
    this.asked.push(copy);
    // For window '2' this looks up 'win-request:2', where the `ProxyState` of that window listens.
    const [listener] = this.listeners.get(`${name}:${this.windowId}`) ?? [];
    if (!listener) throw new Error('Nobody answers the window');
    // The windows of the program do not see each other's observables.
    return structuredClone(untracked(() => listener(['1', copy])));
  }
  on(name: string, listener: Listener): () => void {
    const ofName = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, ofName.add(listener));
    // The set keeps a function once for each name, so one stop ends it even if it was added twice.
    return () => void ofName.delete(listener);
  }
  once(name: string, listener: Listener): () => void {
    const stop = this.on(name, (...args) => {
      // Stopped before the call, so a listener that delivers the same name again is not entered
      // twice.
      stop();
      listener(...args);
    });
    return stop;
  }

  deliver(name: string, ...args: unknown[]): void {
    // Iterates over a copy, so adding or removing listeners meanwhile does not change who gets
    // this message.
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener(...args);
  }
  countListeners(name: string): number {
    return this.listeners.get(name)?.size ?? 0;
  }
}
