/**
 * Leads messages to where they belong: to another window, to the shell's own handlers, or to the main process. It lives
 * in the main window; the others reach it there.
 */
import type { MessageRecord, NamedMessages } from 'shell/host/named-messages';
import { packError } from 'shell/host/sent-error';
import type { HubEnd, WindowMessages, WindowPort } from './window-messages';

export const mainWindowId = '1';

/** `from` is the window that sent it; `request` tells whether it waits for an answer. */
export type ShellHandler = (from: string, ...args: unknown[]) => unknown;

type NamedRecord = Extract<MessageRecord, { name: string }>;

export class MessageHub implements HubEnd {
  private readonly ports = new Map<string, WindowPort>();
  private readonly handlers = new Map<string, ShellHandler>();
  private main: WindowMessages | undefined;
  private lastRequestNow = 0;

  constructor(private readonly mainProcess: Pick<NamedMessages, 'send' | 'request' | 'others'>) {
    mainProcess.others = {
      tell: (name, args) => {
        if (name === 'suspend' || name === 'resume') this.tellAll(name, ...args);
        else this.tell(mainWindowId, name, ...args);
      },
      ask: (name, args) => this.askMain(name, args),
    };
  }

  addMainWindow(messages: WindowMessages): void {
    this.main = messages;
    this.add(mainWindowId, messages.port);
  }

  add(windowId: string, port: WindowPort): void {
    this.ports.set(windowId, port);
  }

  remove(windowId: string): void {
    this.ports.delete(windowId);
  }

  /**
   * The shell's own answer to a message of any window. A name that ends in ":" stands for all that begin so; the rest of
   * the name comes as the first argument.
   */
  handle(name: string, handler: ShellHandler): void {
    this.handlers.set(name, handler);
  }

  /** Nothing happens when the window is gone. */
  tell(windowId: string, name: string, ...args: unknown[]): void {
    this.ports.get(windowId)?.deliver({ name, args });
  }

  /** For what the user asks for: a message waits behind whatever he does next, which is meant for what comes of it. */
  tellMainNow(name: string, ...args: unknown[]): void {
    this.askMain(name, args);
  }

  tellAll(name: string, ...args: unknown[]): void {
    for (const windowId of this.ports.keys()) this.tell(windowId, name, ...args);
  }

  toMainProcess(name: string, ...args: unknown[]): void {
    this.mainProcess.send(name, ...args);
  }

  take(from: string, record: MessageRecord): void {
    if ('answer' in record) return; // no window is asked through here
    const handler = this.handlerOf(record.name);
    if (record.request !== undefined) void this.answer(from, record, handler);
    else if (handler) handler(from, ...record.args);
    else this.mainProcess.send(record.name, ...record.args);
  }

  private handlerOf(name: string): ShellHandler | undefined {
    const colon = name.indexOf(':') + 1;
    const byPrefix = colon ? this.handlers.get(name.slice(0, colon)) : undefined;
    return byPrefix ? (from, ...args) => byPrefix(from, name.slice(colon), ...args) : this.handlers.get(name);
  }

  askNow(from: string, record: unknown): unknown {
    return this.askMain(`win-request:${from}`, [[String(++this.lastRequestNow), structuredClone(record)]]);
  }

  private askMain(name: string, args: readonly unknown[]): unknown {
    if (!this.main) throw new Error('The main window is still starting.');
    return this.main.answerNow(name, args);
  }

  private async answer(from: string, { name, args, request }: NamedRecord, handler?: ShellHandler): Promise<void> {
    const answer = (record: object) => this.ports.get(from)?.deliver({ answer: Number(request), ...record });
    try {
      const result = handler ? handler(from, ...args) : this.mainProcess.request(name, ...args);
      // An answer that is there at once goes out before anything that follows from it.
      answer({ result: result instanceof Promise ? await result : result });
    } catch (error) {
      answer({ error: packError(error) });
    }
  }
}
