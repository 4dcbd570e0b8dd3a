import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectWindow } from 'libs/window-manager/project-windows';
import { samplingControlWindowId } from '../sampling-control-constants';

/** Of the open project, unless another is given. */
export const getSamplingControlWindow = (
  project: Pick<FullProject, 'windows'> | undefined = getProject() as FullProject | undefined,
): ProjectWindow | undefined => project?.windows.get(samplingControlWindowId) as ProjectWindow | undefined;
