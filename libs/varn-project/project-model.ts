/** What services keep in a project: each provider makes one model for it. */
import type { ActionPhase, ProjectEvent, RecordingAction } from './project-events';
import type { FullProject } from './project-interfaces';

/**
 * Any object; the project calls the members that it has. A model is stored with the project when it is a persistable
 * object, or has a type id for which `registerProjectPlugin` knows a reader and writer.
 */
export interface ProjectModel {
  readonly _typeId_?: string;
  /** The project is new, or was stored before the service existed. */
  onCreate?(project: FullProject): void;
  /** The project is opening, a new one as well. Its recordings are not open yet. */
  onLoad?(project: FullProject): void;
  /** A stored project has opened its recordings. */
  onZorbelLoadComplete?(project: FullProject): void;
  onEvent?(event: ProjectEvent, project: FullProject): void;
  onEventAsync?(event: ProjectEvent, project: FullProject): Promise<unknown> | undefined;
  onAction?(action: RecordingAction, phase: ActionPhase, project: FullProject): void;
  /** Models with a higher one learn of an action earlier; 0 when absent. */
  readonly onActionPriority?: number;
  dispose?(): void;
}

export interface ProjectModelProvider {
  /** Stored with the project: never change it. */
  id: string;
  modelFactory?(project: FullProject): ProjectModel;
  /** Models with a higher one are made earlier; 0 when absent. */
  priority?: number;
  /** Stored projects are expected to have the model. */
  persisted?: boolean;
}
