/**
 * The project that is open in this window, which observers follow as it changes. It may still be loading, and may close:
 * work that needs a steady one goes through the project manager.
 */
import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { type Maybe, maybe } from 'libs/utility/maybe';
import { addToVarnStore, getVarnApi } from 'libs/varn-api/varn-api';
import type { FullProject } from './project-interfaces';

const kEntryName = 'project';

/** In a child window, a proxy of the main window's project. */
export const getProject = (): FullProject | undefined => getVarnApi(kEntryName) as FullProject | undefined;

export const getProjectMaybe = (): Maybe<FullProject> => maybe(getProject()) as Maybe<FullProject>;

export function getProjectOrThrow(): FullProject {
  const project = getProject();
  if (project) return project;
  throw new Error(
    "getProjectOrThrow called before there is an active project. Try moving this call until after the service's kProjectReady event",
  );
}

export function setGlobalProjectInstance(project?: object): void {
  addToVarnStore({ name: kEntryName, api: project });
}

supplyCurrentModels({ getProject });
