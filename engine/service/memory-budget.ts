/**
 * The memory that all caches of the service may take together, in bytes. Whatever can be read or made again is kept under
 * it; when there is too much, what was used longest ago gives way, in whatever cache it is. A single thing that is larger
 * than the whole budget is kept until the next one comes.
 */
export class MemoryBudget {
  /** In the order of use: the first are those used longest ago. */
  private readonly members = new Set<Member>();
  private used = 0;

  constructor(private readonly most: number) {}

  get usedBytes(): number {
    return this.used;
  }

  /** `giveWay` lets go of it, and is called at most once: not any more after `free`. */
  keep(bytes: number, giveWay: () => void): Kept {
    const member: Member = { bytes, giveWay };
    this.members.add(member);
    this.used += bytes;
    this.makeRoom(member);
    return {
      touch: () => {
        if (!this.members.delete(member)) return;
        this.members.add(member);
      },
      resize: size => {
        if (!this.members.has(member)) return;
        this.used += size - member.bytes;
        member.bytes = size;
        this.makeRoom(member);
      },
      free: () => this.remove(member),
    };
  }

  private makeRoom(newest: Member): void {
    for (const member of this.members) {
      if (this.used <= this.most) return;
      if (member === newest) continue;
      this.remove(member);
      member.giveWay();
    }
  }

  private remove(member: Member): void {
    if (this.members.delete(member)) this.used -= member.bytes;
  }
}

interface Member {
  bytes: number;
  readonly giveWay: () => void;
}

/** Something that stands in a budget. */
export interface Kept {
  /** It was used just now. */
  touch(): void;
  resize(bytes: number): void;
  /** Its owner has let go of it. */
  free(): void;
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
