/**
 * The memory that all caches of the service may take together, in bytes. Whatever can be read or made again is kept under
 * it; when there is too much, what was used longest ago gives way, in whatever cache it is. A single thing that is larger
 * than the whole budget is kept until the next one comes.
 */
export class MemoryBudget {
  usedBytes = 0;
  /** Begins and ends the ring of all members. */
  readonly end = new Member(this, () => {});

  constructor(readonly most: number) {}

  /** `giveWay` lets go of it, and is called at most once: not any more after `free`. */
  keep(bytes: number, giveWay: () => void): Kept {
    const member = new Member(this, giveWay);
    member.putLast();
    member.resize(bytes);
    return member;
  }
}

/** Something that stands in a budget. */
export interface Kept {
  /** It was used just now. */
  touch(): void;
  resize(bytes: number): void;
  /** Its owner has let go of it. */
  free(): void;
}

/** In a ring in the order of use: a set of thousands takes long to move one of them to its end. */
class Member implements Kept {
  private bytes = 0;
  /** Itself while it is in no ring. */
  private next: Member = this;
  private previous: Member = this;

  constructor(
    private readonly budget: MemoryBudget,
    private readonly giveWay: () => void,
  ) {}

  putLast(): void {
    const { end } = this.budget;
    this.previous = end.previous;
    this.next = end;
    this.previous.next = this;
    end.previous = this;
  }

  touch(): void {
    if (this.next === this) return;
    this.takeOut();
    this.putLast();
  }

  resize(bytes: number): void {
    if (this.next === this) return;
    const { budget } = this;
    budget.usedBytes += bytes - this.bytes;
    this.bytes = bytes;
    while (budget.usedBytes > budget.most) {
      const oldest = budget.end.next === this ? this.next : budget.end.next;
      if (oldest === budget.end) return;
      oldest.free();
      oldest.giveWay();
    }
  }

  free(): void {
    if (this.next === this) return;
    this.takeOut();
    this.budget.usedBytes -= this.bytes;
  }

  private takeOut(): void {
    this.previous.next = this.next;
    this.next.previous = this.previous;
    this.next = this;
    this.previous = this;
  }
}

/** A map whose values may be gone at any time, as they stand in a budget. */
export class BudgetedMap<Key, Value> {
  private readonly values = new Map<Key, { value: Value; kept: Kept }>();

  constructor(private readonly budget: MemoryBudget) {}

  has(key: Key): boolean {
    return this.values.has(key);
  }

  get(key: Key): Value | undefined {
    const found = this.values.get(key);
    found?.kept.touch();
    return found?.value;
  }

  set(key: Key, value: Value, bytes: number): void {
    this.delete(key);
    this.values.set(key, { value, kept: this.budget.keep(bytes, () => this.values.delete(key)) });
  }

  delete(key: Key): void {
    this.values.get(key)?.kept.free();
    this.values.delete(key);
  }

  clear(): void {
    for (const { kept } of this.values.values()) kept.free();
    this.values.clear();
  }
}
