import { ZorbelError } from 'engine/protocol/error';
import type { ScratchFile } from '../calculations/scratch-file';
import { Store } from './sampling-store';

/** All stores in use: those of open files under the file's number, those in memory under the page's own negative ones. */
export class Stores {
  /** Called when a block has more samples, or its last ones. */
  onGrown: (store: number, block: number) => void = () => {};
  private readonly stores = new Map<number, Store>();

  constructor(
    /** For samples that belong into no file. */
    readonly scratch: ScratchFile,
  ) {}

  get(number: number): Store {
    const store = this.stores.get(number);
    if (!store) throw new ZorbelError('The recording is not open.', 'CLOSED');
    return store;
  }

  find(number: number): Store | undefined {
    return this.stores.get(number);
  }

  add(store: Store): void {
    this.stores.set(store.number, store);
    store.onGrown = block => this.onGrown(store.number, block);
  }

  remove(number: number): void {
    this.stores.get(number)?.close();
    this.stores.delete(number);
  }

  openMemory(number: number): void {
    if (!this.stores.has(number)) this.add(new Store(number, this.scratch, undefined));
  }

  closeMemory(number: number): void {
    this.remove(number);
  }

  /** The page that numbered them is gone. */
  closeAllMemory(): void {
    for (const number of [...this.stores.keys()]) if (number < 0) this.remove(number);
  }
}
