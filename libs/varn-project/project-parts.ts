/** What a project has besides its own library. The modules that stand above it supply their parts when they load. */
import type { PersistenceContext } from 'libs/persistence/persistence-context';
import type { ServiceGlobal } from 'libs/service-api/services';
import type { ProjectLayout } from 'libs/varn-layout/project-layout';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import type { FullProject } from './project-interfaces';
import type { ProjectRecording } from './recording-interfaces';

/** A persistable object. */
export interface ProjectSidebar {
  onCreate(project: FullProject): void;
  onLoad(project: FullProject): void;
  dispose(): void;
}

export interface ProjectChildWindows {
  get(id: string): unknown;
  /** Those that a crash of the main window has closed. */
  openAgain(): Promise<void>;
  dispose(): Promise<void>;
}

export interface ProjectParts {
  /** Without it projects have no sidebar, and keep the one that is stored. */
  makeSidebar(servicesAccess: ServiceGlobal, uiStore: AnyUIStore): ProjectSidebar;
  makeWindows(): ProjectChildWindows;
  addToolbarLayout(layout: ProjectLayout): void;
  /** From the text of its snapshot. */
  readRecording(recordingId: string, snapshot: string): ProjectRecording;
  /** Brings the snapshot of an earlier version up to date; fails for one that is too old or too new. */
  handleLegacyRecording(record: unknown, recordingId: string): Promise<unknown>;
  /** A recording that exists in the model only. */
  readRecordingSettings(recordingId: string, settings: string, context: PersistenceContext): ProjectRecording;
}

const parts: Partial<ProjectParts> & Pick<ProjectParts, 'makeWindows'> = {
  makeWindows: () => ({ get: () => undefined, openAgain: async () => {}, dispose: async () => {} }),
};

export const getProjectParts = (): typeof parts => parts;

export function supplyProjectParts(supplied: Partial<ProjectParts>): void {
  Object.assign(parts, supplied);
}
