interface Key {
  model: object;
  property: string;
  /** Of a call. */
  args?: readonly unknown[];
}

/** The names under which one child window is told of changes: one for each property or call of an object. */
export class ObservableState {
  private readonly existingObservableIds = new Map<object, { key: Key; observableId: string }[]>();
  observableIndex = 0;

  constructor(readonly winId: string) {}

  generateObservableId(model: object, property: string, args?: readonly unknown[]): string {
    const existing = this.getExistingObservableId(model, property, args);
    if (existing) return existing;
    const observableId = this.observableIndexToId(++this.observableIndex);
    const ofModel = this.existingObservableIds.get(model) ?? [];
    this.existingObservableIds.set(model, [...ofModel, { key: { model, property, args }, observableId }]);
    return observableId;
  }

  getExistingObservableId(model: object, property: string, args?: readonly unknown[]): string | undefined {
    const entry = this.existingObservableIds
      .get(model)
      ?.find(({ key }) => key.property === property && haveSameElements(key.args, args));
    return entry?.observableId;
  }

  observableIndexToId(index: number): string {
    return `${this.winId}:${index}`;
  }
}

/** The elements themselves, not what they hold. */
export function haveSameElements(a: readonly unknown[] | undefined, b: readonly unknown[] | undefined): boolean {
  if (!a || !b) return a === b;
  return a.length === b.length && a.every((element, i) => element === b[i]);
}
