/** Speaks the browser's debugging protocol: with the browser as a whole, or through a session with one of its pages. */
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import type { BrowserPipe } from './browser-pipe';

/**
 * The protocol's own type tables: from the name of a command or event, the compiler knows its
 * parameters and its result.
 */
type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/**
 * One shape for both kinds of message. With an `id` it answers a command, by `result` or `error`;
 * without one it is an event, told by `method` and `params`. Without a `sessionId` an event
 * concerns the browser as a whole.
 */
interface Answer {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface OpenCommand {
  method: string;
  session: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export class BrowserSpeaker {
  private readonly listeners = new Map<string, ((params: never) => void)[]>();

  constructor(private readonly ask: (method: string, params: unknown) => Promise<never>) {}

  send<Method extends keyof Commands & string>(
    method: Method,
    ...[params]: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']> {
    return this.ask(method, params);
  }

  /**
   * The list is replaced, not extended, so a listener added while an event is being told hears
   * only the next one. An event that nobody listens to yet is dropped, not kept.
   */
  on<Event extends keyof Events & string>(event: Event, listen: (params: Events[Event][0]) => void): void {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listen]);
  }

  tell(event: string, params: unknown): void {
    for (const listen of this.listeners.get(event) ?? []) listen(params as never);
  }
}

export class BrowserConnection extends BrowserSpeaker {
  private readonly open = new Map<number, OpenCommand>();
  private readonly sessions = new Map<string, BrowserSpeaker>();
  private last = 0;
  private isClosed = false;

  constructor(private readonly pipe: BrowserPipe) {
    super((method, params) => this.command(method, params));
    pipe.onmessage = message => this.receive(JSON.parse(message));
    pipe.onclose = () => {
      // Set before the open commands fail: from now on `command` rejects at once, where a new
      // entry in `open` would wait for its answer for ever.
      this.isClosed = true;
      this.fail(() => true);
    };
  }

  async createSession(targetId: string): Promise<BrowserSpeaker> {
    // With `flatten`, the session's messages travel over the same pipe and are told apart by their
    // `sessionId`.
    const { sessionId } = await this.send('Target.attachToTarget', { targetId, flatten: true });
    return this.sessionOf(sessionId);
  }

  /** Its events may come before the answer that names it. */
  private sessionOf(id: string): BrowserSpeaker {
    const session = this.sessions.get(id) ?? new BrowserSpeaker((method, params) => this.command(method, params, id));
    this.sessions.set(id, session);
    return session;
  }

  private command(method: string, params: unknown, session?: string): Promise<never> {
    if (this.isClosed) return Promise.reject(gone(method));
    return new Promise((resolve, reject) => {
      const id = ++this.last;
      // Entered before the message goes out, so that `receive` finds the command whenever the
      // answer comes. The numbers count up over all sessions together, since they share this map.
      // For the browser itself `session` is undefined, and JSON leaves the field out.
      this.open.set(id, { method, session, resolve, reject });
      this.pipe.send(JSON.stringify({ id, method, params, sessionId: session }));
    });
  }

  private receive({ id, sessionId, method, params, result, error }: Answer): void {
    if (id !== undefined) {
      const command = this.open.get(id);
      this.open.delete(id);
      if (error) command?.reject(new Error(`${command.method}: ${error.message}`));
      else command?.resolve(result);
    } else if (method === 'Target.detachedFromTarget') {
      // The ended session is named in the parameters. Its open commands are rejected here, and the
      // event is not passed on to listeners.
      const { sessionId: ended } = params as { sessionId: string };
      this.sessions.delete(ended);
      this.fail(command => command.session === ended);
    } else if (method) {
      (sessionId ? this.sessionOf(sessionId) : this).tell(method, params);
    }
  }

  /** No answer comes any more. */
  private fail(isLost: (command: OpenCommand) => boolean): void {
    for (const [id, command] of this.open) {
      if (!isLost(command)) continue;
      this.open.delete(id);
      command.reject(gone(command.method));
    }
  }
}

const gone = (method: string) => new Error(`${method}: the browser has closed the window.`);
