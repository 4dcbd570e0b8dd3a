/** The dialog with the user's projects stands above the project manager and gives itself here when it loads. */
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { type ActiveAppModal, kProjectDialogModalId } from 'libs/varn-state/components/app-modal-access';
import type { ProjectManager } from './project-manager';

export interface ProjectDialogPart {
  makeModel(projectManager: ProjectManager): object;
  component: ActiveAppModal['ActiveComponentClass'];
}

let part: ProjectDialogPart | undefined;

export function supplyProjectDialog(dialog: ProjectDialogPart): void {
  part = dialog;
}

export function openProjectDialog(projectManager: ProjectManager): void {
  if (!part) return;
  getAppModalAccess().setActiveModal(part.makeModel(projectManager), part.component, {
    blockMouseEvents: true,
    isModal: () => true,
    showCloseButton: false,
    useStrongSneezeguard: true,
    modalId: kProjectDialogModalId,
  });
}

export function closeProjectDialog(): void {
  const modal = getAppModalAccess();
  if (modal.active?.options.modalId === kProjectDialogModalId) modal.dismissActiveModal();
}
