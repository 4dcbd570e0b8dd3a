/**
 * Follows recordings through their renames, by id. Both maps are keyed by the first id of a recording and keep the order in
 * which their keys were first set.
 */
export interface RenameRecord {
  /** The recording's id before. */
  originalId: string;
  /** The recording's id after. */
  recordingId: string;
}

export class RenamesMap {
  /** To the latest id. */
  oldToNewMap = new Map<string, string>();
  /** To the id before the last rename. */
  oldToPenultimateNewMap = new Map<string, string>();

  /** The renames in the order in which they were done. */
  constructor(renames?: readonly RenameRecord[]) {
    if (renames) this.setFromActions(renames);
  }

  setFromActions(renames: readonly RenameRecord[]): void {
    const firstIdByCurrent = new Map<string, string>();
    const firstIdByRenamed = new Map<string, string>();
    for (const { originalId, recordingId } of renames) {
      const firstId = firstIdByCurrent.get(originalId) || originalId;
      firstIdByCurrent.delete(originalId);
      // Set again, an id renamed before would keep its place and not count as the last one.
      firstIdByRenamed.delete(originalId);
      firstIdByRenamed.set(originalId, firstId);
      firstIdByCurrent.set(recordingId, firstId);
    }
    for (const [currentId, firstId] of firstIdByCurrent) this.oldToNewMap.set(firstId, currentId);
    for (const [renamedId, firstId] of firstIdByRenamed) this.oldToPenultimateNewMap.set(firstId, renamedId);
  }

  clone(): RenamesMap {
    const copy = new RenamesMap();
    copy.oldToNewMap = new Map(this.oldToNewMap);
    copy.oldToPenultimateNewMap = new Map(this.oldToPenultimateNewMap);
    return copy;
  }

  getLatestRecordingId(id: string): string {
    return this.oldToNewMap.get(id) || id;
  }

  getPenultimateRecordingId(id: string): string {
    return this.oldToPenultimateNewMap.get(id) || id;
  }

  /** Moves on past one rename: from here the recording is asked for under the new id. */
  applyRename(oldId: string, newId: string): void {
    const latestId = this.oldToNewMap.get(oldId);
    if (!latestId) return;
    this.oldToNewMap.delete(oldId);
    this.oldToNewMap.set(newId, latestId);
  }

  applyUndoRename({ originalId, recordingId }: RenameRecord): void {
    const latestId = this.oldToNewMap.get(recordingId);
    if (!latestId) return;
    this.oldToNewMap.delete(recordingId);
    if (originalId !== latestId) this.oldToNewMap.set(originalId, latestId);
  }

  /** For a last rename that was recorded but not carried out. Answers whether anything changed. */
  setToUsePenultimateId(firstId: string): boolean {
    const penultimateId = this.oldToPenultimateNewMap.get(firstId);
    if (!this.oldToNewMap.get(firstId) || !penultimateId) return false;
    this.oldToNewMap.delete(firstId);
    this.oldToNewMap.set(firstId, penultimateId);
    return true;
  }
}
