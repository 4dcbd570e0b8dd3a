/** Maps from two keys to a value. */

/** Keeps the order of insertion, first key first. A first key goes with its last value. */
export abstract class Map2DBase<K1, K2, V> {
  protected constructor(private readonly map: Map<K1, Map<K2, V>>) {}

  get(key1: K1, key2: K2): V | undefined {
    return this.map.get(key1)?.get(key2);
  }

  has(key1: K1, key2: K2): boolean {
    return !!this.map.get(key1)?.has(key2);
  }

  /** Observers of a new first key find its value already in place. */
  set(key1: K1, key2: K2, value: V): void {
    const inner = this.map.get(key1);
    if (inner) inner.set(key2, value);
    else this.map.set(key1, this.makeInner(key2, value));
  }
  protected makeInner(key2: K2, value: V): Map<K2, V> {
    return new Map([[key2, value]]);
  }

  /** Whether there was a value to remove. */
  delete(key1: K1, key2: K2): boolean {
    const inner = this.map.get(key1);
    if (!inner?.has(key2)) return false;
    // Observers never find one that is empty.
    if (inner.size === 1) this.map.delete(key1);
    return inner.delete(key2);
  }

  getMap1(): Map<K1, Map<K2, V>> {
    return this.map;
  }

  getMap2(key1: K1): Map<K2, V> | undefined {
    return this.map.get(key1);
  }

  get isEmpty(): boolean {
    return this.getSize() === 0;
  }

  /** The number of first keys. */
  get size1(): number {
    return this.map.size;
  }

  /** The number of values, counted at each call. */
  getSize(): number {
    let size = 0;
    for (const inner of this.map.values()) size += inner.size;
    return size;
  }

  getSize2(key1: K1): number {
    return this.map.get(key1)?.size ?? 0;
  }

  clear(): void {
    const all = [...this.map.values()];
    this.map.clear();
    for (const inner of all) inner.clear();
  }

  *[Symbol.iterator](): Generator<[K1, K2, V]> {
    for (const [key1, inner] of this.map) for (const [key2, value] of inner) yield [key1, key2, value];
  }

  *values(): Generator<V> {
    for (const inner of this.map.values()) yield* inner.values();
  }

  *keys(): Generator<[K1, K2]> {
    for (const [key1, key2] of this) yield [key1, key2];
  }

  forEach(callback: (value: V) => void): void {
    for (const value of this.values()) callback(value);
  }
}

interface InnerMap<K, V> {
  get(key: K): V | undefined;
  has(key: K): boolean;
  set(key: K, value: V): unknown;
  delete(key: K): boolean;
}

abstract class WeaklyKeyedMap2D<K1 extends WeakKey, K2, V, Inner extends InnerMap<K2, V>> {
  private map = new WeakMap<K1, Inner>();

  protected abstract makeInner(): Inner;

  get(key1: K1, key2: K2): V | undefined {
    return this.map.get(key1)?.get(key2);
  }

  has(key1: K1, key2: K2): boolean {
    return !!this.map.get(key1)?.has(key2);
  }

  set(key1: K1, key2: K2, value: V): void {
    let inner = this.map.get(key1);
    if (!inner) {
      inner = this.makeInner();
      this.map.set(key1, inner);
    }
    inner.set(key2, value);
  }

  delete(key1: K1, key2: K2): boolean {
    return !!this.map.get(key1)?.delete(key2);
  }

  getMap1(): WeakMap<K1, Inner> {
    return this.map;
  }

  /** Stays, empty, when its last value is deleted. */
  getMap2(key1: K1): Inner | undefined {
    return this.map.get(key1);
  }

  clear(): void {
    this.map = new WeakMap();
  }
}

/** Does not keep its first keys alive. */
export class Weak1Map2D<K1 extends WeakKey, K2, V> extends WeaklyKeyedMap2D<K1, K2, V, Map<K2, V>> {
  protected makeInner(): Map<K2, V> {
    return new Map();
  }
}

/** Keeps none of its keys alive. */
export class WeakMap2D<K1 extends WeakKey, K2 extends WeakKey, V> extends WeaklyKeyedMap2D<K1, K2, V, WeakMap<K2, V>> {
  protected makeInner(): WeakMap<K2, V> {
    return new WeakMap();
  }
}
