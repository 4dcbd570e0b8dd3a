/**
 * What several handles share. It lives while anybody holds it: each `retain` is answered by one `letGo`, and the last of
 * these ends it.
 */
export abstract class Core {
  private references = 0;

  retain(): this {
    this.references++;
    return this;
  }

  letGo(): void {
    if (--this.references === 0) this.end();
  }

  protected abstract end(): void;
}
