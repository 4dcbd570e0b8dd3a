/** How others tell a full project from a part of one, such as what a child window or an old document has. */
import { type InterfaceToken, register } from 'libs/factory';
import type { PluginStatics } from 'libs/persistence/plugin-state';
import { queryInterface, requireInterface } from 'libs/varn-interfaces/query-interface';
import type { ProjectImpl } from './project-impl';
import type { ProjectRecording } from './recording-interfaces';

export type FullProject = ProjectImpl;

/** One instance of each class that declares `IProjectPlugin` lives with the project. */
export interface ProjectPlugin {
  initialize?(project: FullProject): void;
  dispose?(project: FullProject): void;
}

export const IProjectPlugin: InterfaceToken<ProjectPlugin, PluginStatics<ProjectPlugin>> = register('IProjectPlugin');

export const isProject = (object: unknown): object is FullProject =>
  typeof (object as Partial<FullProject>).createSession === 'function';

export const hasActiveRecordingAccess = (
  object: unknown,
): object is { getActiveRecording(): ProjectRecording | undefined } =>
  typeof (object as Partial<FullProject> | null | undefined)?.getActiveRecording === 'function';

export const requireFullProject = (project: unknown): FullProject => requireInterface(project, isProject);
export const requireZorbelProjectAccess = requireFullProject;
export const queryFullProject = (project: unknown): FullProject | undefined => queryInterface(project, isProject);
