/*
 * Hands the project dialog and a factory for its model to app/projects when imported.
 */
import { supplyProjectDialog } from 'app/projects/project-dialog-part';
import { ProjectDialog } from './project-dialog';
import { ProjectDialogModel } from './project-dialog-model';

supplyProjectDialog({
  makeModel: projectManager => new ProjectDialogModel(projectManager),
  component: ProjectDialog,
});
