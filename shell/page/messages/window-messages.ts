/**
 * The messages of one window. Each window makes its own, in its own script context: what arrives was copied by this
 * window's message port, and errors are made anew here, so that arrays, records and errors are of the kind that its code
 * knows.
 */
import { type MessageRecord, NamedMessages } from 'shell/host/named-messages';
import { makeError, packError } from 'shell/host/sent-error';
import type { Messages } from 'shell/page/shell';

/** What the message hub of the main window needs of a window. */
export interface WindowPort {
  /** Copies the record at once, or throws; the window takes it in a later task. */
  deliver(record: MessageRecord): void;
}

/** The message hub as a window sees it. */
export interface HubEnd {
  take(from: string, record: MessageRecord): void;
  /** The answer belongs to the main window's script context. */
  askNow(from: string, record: unknown): unknown;
}

/** These come for a window that is still starting, and wait until their handler is there. */
const patientNames = ['open-file', 'show-release-notes', 'end-session', 'engine-lost'];

export class WindowMessages implements Messages {
  readonly port: WindowPort;
  private readonly named: NamedMessages;
  private readonly channel = new MessageChannel();

  constructor(
    private readonly windowId: string,
    private readonly hub: HubEnd,
  ) {
    this.named = new NamedMessages(record => this.inOwnContext(() => hub.take(windowId, record)), patientNames);
    this.port = { deliver: record => this.channel.port1.postMessage(record) };
    this.channel.port2.onmessage = ({ data }: MessageEvent<MessageRecord>) => this.named.receive(data);
  }

  send(name: string, ...args: unknown[]): void {
    this.named.send(name, ...args);
  }

  request(name: string, ...args: unknown[]): Promise<unknown> {
    return this.named.request(name, ...args);
  }

  requestNow(_name: 'win-request', record: unknown): unknown {
    return structuredClone(this.inOwnContext(() => this.hub.askNow(this.windowId, record)));
  }

  on(name: string, listener: (...args: unknown[]) => unknown): () => void {
    return this.named.on(name, listener);
  }

  once(name: string, listener: (...args: unknown[]) => void): () => void {
    const end = this.named.on(name, (...args) => {
      end();
      return listener(...args);
    });
    return end;
  }

  /** For the hub in the same window: what this window's listeners answer at once. */
  answerNow(name: string, args: readonly unknown[]): unknown {
    return this.named.ask(name, args);
  }

  close(): void {
    this.channel.port1.close();
  }

  private inOwnContext<T>(work: () => T): T {
    try {
      return work();
    } catch (error) {
      throw makeError(packError(error));
    }
  }
}
