/** Named messages and requests between two parties that can post records to each other, in order. */
import { makeError, packError, type SentError } from './sent-error';

export type MessageListener = (...args: unknown[]) => unknown;

export type MessageRecord =
  { name: string; args: unknown[]; request?: number } | { answer: number; result?: unknown; error?: SentError };

/** Listeners by name, called in the order of their registration; one that throws does not stop the next. */
export class Listeners {
  private readonly byName = new Map<string, Set<{ listener: MessageListener }>>();

  add(name: string, listener: MessageListener): () => void {
    const entry = { listener };
    const entries = this.byName.get(name) ?? new Set();
    this.byName.set(name, entries.add(entry));
    return () => void entries.delete(entry);
  }

  has(name: string): boolean {
    return !!this.byName.get(name)?.size;
  }

  tell(name: string, args: readonly unknown[]): void {
    for (const { listener } of [...(this.byName.get(name) ?? [])]) {
      try {
        const result = listener(...args);
        if (result instanceof Promise) result.catch(error => logFailure(name, error));
      } catch (error) {
        logFailure(name, error);
      }
    }
  }

  /** The first listener's result; throws when there is none. */
  ask(name: string, args: readonly unknown[]): unknown {
    for (const { listener } of this.byName.get(name) ?? []) return listener(...args);
    throw new Error(`Nobody answers the request "${name}".`);
  }
}

function logFailure(name: string, error: unknown): void {
  console.error(`A listener of the message "${name}" failed:`, error);
}

/** Takes the messages that have no listener here. */
export interface OtherListeners {
  tell(name: string, args: readonly unknown[]): void;
  ask(name: string, args: readonly unknown[]): unknown;
}

export class NamedMessages {
  others: OtherListeners | undefined;
  private readonly listeners = new Listeners();
  private readonly open = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
  private lastRequest = 0;
  /** Of the patient names, what nobody has listened to yet. */
  private unheard: { name: string; args: unknown[] }[] = [];

  /** Messages of the patient names wait for their first listener; all others are lost without one. */
  constructor(
    private readonly post: (record: MessageRecord) => void,
    private readonly patientNames: readonly string[] = [],
  ) {}

  on(name: string, listener: MessageListener): () => void {
    const end = this.listeners.add(name, listener);
    const waited = this.unheard.filter(message => message.name === name);
    this.unheard = this.unheard.filter(message => message.name !== name);
    for (const { args } of waited) setTimeout(() => this.listeners.tell(name, args));
    return end;
  }

  /** What the first listener answers; throws when there is none. */
  ask(name: string, args: readonly unknown[]): unknown {
    return (this.listeners.has(name) ? this.listeners : (this.others ?? this.listeners)).ask(name, args);
  }

  send(name: string, ...args: unknown[]): void {
    this.post({ name, args });
  }

  request(name: string, ...args: unknown[]): Promise<unknown> {
    const request = ++this.lastRequest;
    return new Promise((resolve, reject) => {
      this.open.set(request, { resolve, reject });
      this.post({ name, args, request });
    });
  }

  receive(record: MessageRecord): void {
    if ('answer' in record) {
      const asker = this.open.get(record.answer);
      this.open.delete(record.answer);
      if (record.error) asker?.reject(makeError(record.error));
      else asker?.resolve(record.result);
    } else if (record.request !== undefined) {
      void this.answer(record.request, record.name, record.args);
    } else if (this.listeners.has(record.name)) {
      this.listeners.tell(record.name, record.args);
    } else if (this.patientNames.includes(record.name)) {
      this.unheard.push(record);
    } else {
      this.others?.tell(record.name, record.args);
    }
  }

  /** The other party is gone: nothing open will be answered. */
  fail(error: Error): void {
    const askers = [...this.open.values()];
    this.open.clear();
    for (const asker of askers) asker.reject(error);
  }

  private async answer(request: number, name: string, args: readonly unknown[]): Promise<void> {
    try {
      const result = await this.ask(name, args);
      this.post({ answer: request, result });
    } catch (error) {
      this.post({ answer: request, error: packError(error) });
    }
  }
}
