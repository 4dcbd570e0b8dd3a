import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory';
import { z } from 'zod';
import type { FullProject } from '../project-interfaces';

@userActionClass('1ccc4ad4-9edb-4ace-939b-297941861367', 'Set view visible')
export class SetViewVisibleAction extends ProjectUserActionV2<FullProject, { viewType: string; visible: boolean }> {
  static schema = z.object({ viewType: z.string(), visible: z.boolean(), wasVisible: z.boolean() });
  viewType = '';
  visible = false;
  wasVisible = false;

  override storeInputs(inputs: { viewType: string; visible: boolean }): void {
    super.storeInputs(inputs);
    this.wasVisible = this.getProject().views.get(this.viewType) !== undefined;
  }
  getActionType() {
    return ActionType.View;
  }
  getDescriptions() {
    return { short: this.visible ? 'Show view' : 'Hide view', long: this.viewType };
  }
  do(): void {
    this.getProject().views.getHost(this.viewType).setViewVisible(this.visible);
  }
  undo(): void {
    this.getProject().views.getHost(this.viewType).setViewVisible(this.wasVisible);
  }
}
