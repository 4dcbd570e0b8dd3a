/** The records of a list without those that equal an earlier one in all the named fields. */
export class NDimensionalSet<T extends object> {
  private readonly records: T[];

  constructor(records: readonly T[], fields: readonly (keyof T)[]) {
    const known = new Set<string>();
    this.records = records.filter(record => {
      const key = fields.map(field => String(record[field] ?? '')).join(':');
      return !known.has(key) && known.add(key);
    });
  }

  toArray(): T[] {
    return [...this.records];
  }
}
