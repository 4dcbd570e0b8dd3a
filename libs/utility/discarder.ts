/** Holds an object for as long as the `Discarder` lets it. Mark it used whenever the object is. */
export class Handle<T> {
  constructor(
    /** Null once the `Discarder` has taken it away; its holder then makes a new one. */
    public obj: T | null,
    private recentlyUsed = true,
    private locked = false,
  ) {}

  setUsed(): void {
    this.recentlyUsed = true;
  }

  /** Takes the mark away and answers whether it was there. A locked handle always counts as used. */
  setNotUsed(): boolean {
    if (this.locked) return true;
    const used = this.recentlyUsed;
    this.recentlyUsed = false;
    return used;
  }

  /** Locked handles keep their object, as while a fetch writes into it. */
  lock(): void {
    this.locked = true;
  }

  unlock(): void {
    this.locked = false;
  }

  isLocked(): boolean {
    return this.locked;
  }
}

/**
 * Keeps a bounded number of large objects. When it is full, a new one takes the place of one that was not used since the
 * last search passed it. While every handle is locked it grows beyond its capacity, and shrinks again afterwards.
 */
export class Discarder<T> {
  private readonly handles: Handle<T>[] = [];
  /** Where the next search begins. */
  private rover = 0;

  constructor(private readonly maxNumberOfHandles: number) {}

  createHandle(object: T): Handle<T> {
    const handle = new Handle<T>(object);
    this.place(handle);
    return handle;
  }

  /** The handle is empty, or holds an object to be used again; its holder makes it ready in either case. */
  createOrReuseObject(): Handle<T> {
    const handle = new Handle<T>(null);
    handle.obj = this.place(handle);
    return handle;
  }

  reclaimBlocksForTesting(): void {
    for (const handle of this.handles) if (!handle.isLocked()) handle.obj = null;
  }

  /** Answers the object that had to go. */
  private place(handle: Handle<T>): T | null {
    while (this.handles.length > this.maxNumberOfHandles && this.findVictim()) {
      this.handles[this.rover].obj = null;
      this.handles.splice(this.rover, 1);
      this.rover %= this.handles.length;
    }
    if (this.handles.length < this.maxNumberOfHandles || !this.findVictim()) {
      this.handles.push(handle);
      return null;
    }
    const victim = this.handles[this.rover];
    const { obj } = victim;
    victim.obj = null;
    this.handles[this.rover] = handle;
    return obj;
  }

  /** Leaves `rover` on a handle that may go. Two rounds without one mean that all are locked. */
  private findVictim(): boolean {
    for (let left = 2 * this.handles.length; left > 0; left--) {
      if (!this.handles[this.rover].setNotUsed()) return true;
      this.rover = (this.rover + 1) % this.handles.length;
    }
    return false;
  }
}
