/** Something that was asked for and takes its time. */
export interface Wish {
  /** False for ever once another was begun, or this one given up: its answer is no longer wanted. */
  readonly isNewest: boolean;
}

/**
 * For work of which only the newest request counts, while older runs may go on: whoever gets an answer asks the wish first
 * whether it is still wanted. `LazyEffects` is for work that must not run twice at a time.
 */
export class NewestWish {
  private current: { giveUp?: (() => void) | undefined } | undefined;

  /** Gives up the wish before. `onGivenUp` is called once, at once, when this one is given up, also after its answer came. */
  begin(onGivenUp?: () => void): Wish {
    this.giveUp();
    const wish = { giveUp: onGivenUp };
    const isNewest = () => this.current === wish;
    this.current = wish;
    return {
      get isNewest() {
        return isNewest();
      },
    };
  }

  giveUp(): void {
    const { current } = this;
    this.current = undefined;
    current?.giveUp?.();
  }
}
