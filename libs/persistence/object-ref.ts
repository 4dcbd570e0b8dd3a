/**
 * Written where an object occurs again: points to the record that holds it in full. A record's `objIdx` of 0 or more is
 * the place in the object table of the object that it holds; a negative one, -1 - place, refers to another record's.
 */
export class ObjectRef {
  readonly _typeId_: string;
  readonly version: number;
  readonly objIdx: number;

  constructor(typeId: string, version: number, tableIndex: number) {
    this._typeId_ = typeId;
    this.version = version;
    this.objIdx = ObjectRef.makeRefIndex(tableIndex);
  }

  getIndex(): number {
    return ObjectRef.refIndexToObjIndex(this.objIdx);
  }

  static isReference(index: number): boolean {
    return index < 0;
  }

  static refIndexToObjIndex(index: number): number {
    return -1 - index;
  }

  /** The place in the table, from either form. */
  static makeObjectIndex(index: number): number {
    return index >= 0 ? index : -1 - index;
  }

  /** The form of a reference, from either form. */
  static makeRefIndex(index: number): number {
    return index >= 0 ? -1 - index : index;
  }
}

/** Written in place of an object that is stored in a file of its own. */
export interface FileReference {
  _typeId_: string;
  persistenceFileId: string;
}
