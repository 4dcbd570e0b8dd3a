/** Makes the engine's project of a folder. Models are tested without an engine by putting another one in its place. */
import { QelLockBytesFlags } from 'engine/protocol/enums';
import type { RootStorageSys } from 'engine/protocol/types';
import { type SessionResult, ZorbelProjectImpl } from './zorbel-project';

/** What models use of the engine's project. */
export type ZorbelProject = Pick<ZorbelProjectImpl, keyof ZorbelProjectImpl>;

export let gCreateProjectSys = (projectFolderPath: string): ZorbelProject => new ZorbelProjectImpl(projectFolderPath);

/** From now on projects have no recordings; the returned function brings the engine back. */
export function useMockProjectSys(): () => void {
  const before = gCreateProjectSys;
  gCreateProjectSys = () => new MockZorbelProject();
  return () => {
    gCreateProjectSys = before;
  };
}

const kNothing = undefined as never;

/** A project without an engine: it knows no recordings, and what is asked of it answers nothing. */
export class MockZorbelProject implements ZorbelProject {
  release(): void {
    throw new Error('A project without an engine cannot be released.');
  }
  async releaseAsync(): Promise<void> {
    this.release();
  }
  async recoverDataIfNeeded() {
    return kNothing;
  }
  async importFile() {
    return kNothing;
  }
  async createNewRecording() {
    return kNothing;
  }
  async openRecording() {
    return kNothing;
  }
  async openAhead() {
    return () => {};
  }
  async reconnectToDevices() {
    return kNothing;
  }
  openRecordingSync(): SessionResult {
    return { session: {} } as SessionResult;
  }
  getDatasetSys() {
    return undefined;
  }
  getZorbelRecording() {
    return undefined;
  }
  getAllUnits() {
    return [];
  }
  addNewUnit(): void {}
  async renameRecording(_currentId: string, desiredId: string): Promise<string> {
    return desiredId;
  }
  renameProject(_rootStorage: RootStorageSys, desiredPath: string): string {
    return desiredPath;
  }
  openRootFileStorage(_id: string, _mode: number, _options = QelLockBytesFlags.kQelLB_Default): RootStorageSys {
    return {} as RootStorageSys;
  }
}
