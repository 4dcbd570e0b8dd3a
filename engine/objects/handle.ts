import { ZorbelError } from 'engine/protocol/error';
import type { EngineObject, Iid } from 'engine/protocol/types';
import { getHost } from 'shell/host/current-host';
import type { Core } from './core';
import { turns } from './turns';

/** Handles not given back yet, counted by class and id. */
const live = new Map<string, number>();

export function reportLeaks(): void {
  if (live.size === 0) return;
  const lines = [...live].map(([name, count]) => `${name}: ${count}`);
  console.warn(`Objects of the engine that were not released:\n${lines.join('\n')}`);
}

/**
 * What the engine hands out: a fresh object over a shared core, given back once with `release`. Its holders may replace
 * its methods, so nothing here relies on being called through the handle.
 */
export abstract class Handle<Shared extends Core> implements EngineObject {
  private shared: Shared | undefined;
  private readonly label: string;

  constructor(shared: Shared, className: string, id: string) {
    this.shared = shared;
    shared.retain();
    this.label = `${className} ${id}`;
    live.set(this.label, (live.get(this.label) ?? 0) + 1);
  }

  get isReleased(): boolean {
    return this.shared === undefined;
  }

  queryInterface(_iid: Iid): object | undefined {
    return undefined;
  }

  release(): void {
    const { shared } = this;
    if (!shared) {
      if (getHost().facts.build.development) console.warn(`${this.label} is released again.`);
      return;
    }
    this.shared = undefined;
    const left = (live.get(this.label) ?? 1) - 1;
    if (left > 0) live.set(this.label, left);
    else live.delete(this.label);
    shared.letGo();
  }

  /** A request is answered after release too, with an error. */
  protected refuses(answer: (error: ZorbelError) => void): boolean {
    if (!this.isReleased) return false;
    turns.add(() => answer(new ZorbelError(`${this.label} is used after release.`, 'RELEASED')));
    return true;
  }

  /** Throws after release: a caller that goes on using the handle would see another recording's state. */
  protected get core(): Shared {
    if (!this.shared) throw new ZorbelError(`${this.label} is used after release.`, 'RELEASED');
    return this.shared;
  }
}
