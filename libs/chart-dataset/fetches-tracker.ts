/** Which fetches are under way, by key. Each has a token of its own, since another one may follow under the same key. */
export interface FetchesTracker {
  /** Nothing while there is one already. */
  beginFetch(key: string): object | undefined;
  isFetching(key: string): boolean;
  /** False for a fetch that was cancelled meanwhile. */
  finishedFetch(key: string, token: object): boolean;
  cancelAll(): void;
  readonly count: number;
}

class FetchesTrackerImpl implements FetchesTracker {
  private readonly tokens = new Map<string, object>();

  beginFetch(key: string): object | undefined {
    if (this.tokens.has(key)) return undefined;
    const token = {};
    this.tokens.set(key, token);
    return token;
  }

  isFetching(key: string): boolean {
    return this.tokens.has(key);
  }

  finishedFetch(key: string, token: object): boolean {
    return this.tokens.get(key) === token && this.tokens.delete(key);
  }

  cancelAll(): void {
    this.tokens.clear();
  }

  get count(): number {
    return this.tokens.size;
  }
}

export const makeFetchesTracker = (): FetchesTracker => new FetchesTrackerImpl();
