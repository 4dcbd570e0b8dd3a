import { deepCompareArrays } from './deep-compare';

/** The objects that one child window knows of, which are held until it closes. */
export class ObjectState {
  readonly idToObjectMap = new Map<number, object>();
  readonly objectToIndexMap = new Map<object, number>();
  latestObjectId = 0;

  constructor(
    readonly winId: string,
    /** What the window was opened with. */
    readonly rootModel: object,
  ) {}

  /**
   * An array with the content of an earlier one gets its id, so that a list made anew at every call stays the same for the
   * child as long as it says the same.
   */
  generateObjectId(object: object): string {
    const known = this.objectToIndexMap.get(object) ?? this.findEqualArray(object);
    if (known !== undefined) return this.objectIndexToId(known);
    const index = ++this.latestObjectId;
    this.idToObjectMap.set(index, object);
    this.objectToIndexMap.set(object, index);
    return this.objectIndexToId(index);
  }

  objectIndexToId(index: number): string {
    return `${this.winId}:obj:${index}`;
  }

  getObjNumFromId(objectId: string): number {
    return Number.parseInt(objectId.split(':')[2], 10);
  }

  /** The root model without an id. An id that was never given fails: the call would reach another object. */
  getModel(objectId?: string): object {
    if (objectId === undefined) return this.rootModel;
    const model = this.idToObjectMap.get(this.getObjNumFromId(objectId));
    if (model) return model;
    throw new Error(`The window ${this.winId} asks for an object that it was never given: ${objectId}`);
  }

  /** The object when the text is one of the ids given to this window. */
  findById(text: string): object | undefined {
    return text.startsWith(`${this.winId}:obj:`) ? this.idToObjectMap.get(this.getObjNumFromId(text)) : undefined;
  }

  private findEqualArray(object: object): number | undefined {
    if (!Array.isArray(object)) return undefined;
    for (const [index, stored] of this.idToObjectMap) {
      if (Array.isArray(stored) && deepCompareArrays(object, stored)) return index;
    }
    return undefined;
  }
}
