/** Knows which fetches are under way, by key. Each has a token of its own: after a cancel another may follow under its key. */
export class FetchesTracker {
  private readonly tokens = new Map<string, object>();

  /** Nothing while there is one already. */
  beginFetch(key: string): object | undefined {
    if (this.tokens.has(key)) return undefined;
    const token = {};
    this.tokens.set(key, token);
    return token;
  }

  /** False for a fetch that was cancelled meanwhile. */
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
