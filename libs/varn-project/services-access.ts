/** What a project reads of the services of this window. Their registry is one object, made by whoever asks first. */
import { type IObservableArray, observable } from 'mobx';
import type { FullProject } from './project-interfaces';
import type { ProjectModelProvider } from './project-model';

export interface ProjectTool {
  id: string;
  modelProvider?(project: FullProject): unknown;
}

export interface ProjectService {
  readonly name: string;
  readonly models?: readonly ProjectModelProvider[];
  readonly statusBarTools?: readonly ProjectTool[];
  readonly sidebarPanels?: readonly ProjectTool[];
  /** The extension comes as it is written, with its dot. */
  fileImportHandler?(project: FullProject, filePath: string, extension: string): 'handled' | 'not handled' | undefined;
}

export interface ServicesAccess {
  /** In the order in which they were defined; observed. */
  readonly services: readonly ProjectService[];
}

interface ServiceGlobal extends ServicesAccess {
  services: IObservableArray<ProjectService>;
  subs: unknown[];
}

export function getServicesAccess(): ServicesAccess {
  const global = globalThis as { __varnServiceGlobal?: ServiceGlobal };
  global.__varnServiceGlobal ??= { services: observable.array([], { deep: false }), subs: [] };
  return global.__varnServiceGlobal;
}
