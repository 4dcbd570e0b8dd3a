import { SysTimeMode } from 'engine/protocol/enums/time';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory';
import type { FullProject } from '../project-interfaces';

@persistableUserAction('SetTimeDisplayModeAction')
export class SetTimeDisplayModeAction extends ProjectUserAction<FullProject, { timeMode: SysTimeMode }> {
  @serializable accessor timeMode = SysTimeMode.kFromStartOfBlock;
  @serializable accessor originalTimeMode = SysTimeMode.kFromStartOfBlock;

  override storeInputs({ timeMode }: { timeMode: SysTimeMode }): void {
    this.timeMode = timeMode;
    this.originalTimeMode = this.getProject().timeDisplayMode;
  }
  getActionType() {
    return ActionType.View;
  }
  getDescriptions() {
    return { short: 'Set time display mode', long: `to ${describe(this.timeMode)}` };
  }
  do(): void {
    this.getProject().setTimeDisplayMode(this.timeMode);
  }
  undo(): void {
    this.getProject().setTimeDisplayMode(this.originalTimeMode);
  }
}

function describe(mode: SysTimeMode): string {
  if (mode === SysTimeMode.kTimeOfDay) return 'Time of Day';
  return mode === SysTimeMode.kFromStartOfBlock ? 'From Start of Block' : 'From Start of File';
}
