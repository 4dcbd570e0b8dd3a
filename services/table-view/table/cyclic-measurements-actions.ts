/** Undoable changes of how cycles are found in a signal of the table. */
import { presentHeight } from 'engine/functions/cycles/former-heights';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import type { TableCyclicMeasurementsSettings } from './cyclic-measurements-settings';
import { getTableOfAction } from './table-action-target';

/** Nothing when the settings found are of another kind. */
function findSettings(project: FullProject, targetDescription: string): TableCyclicMeasurementsSettings | undefined {
  const { all } = getTableOfAction(project).calcDescriptors.settingsDescriptors;
  const holder = all.find(({ descriptor }) => descriptor.toString() === targetDescription);
  if (!holder) throw new Error('Unable to find descriptor from table-calculation-settings');
  const settings = holder.settings as Partial<TableCyclicMeasurementsSettings>;
  return settings.activePreset ? (settings as TableCyclicMeasurementsSettings) : undefined;
}

const describe = (original: string | number, now: string | number, target: string): string =>
  `from '${original}' to '${now}' for: ${target}`;

interface PresetInputs {
  preset: string;
  original: string;
  targetDescription: string;
}

@userActionClass('6f1d3b9a-2c57-4e0a-9b7e-d84c51f0a3e6', 'Set table detection preset')
export class SetTableCMPresetAction extends ProjectUserActionV2<FullProject, PresetInputs> {
  static schema = z.object({ preset: z.string(), original: z.string(), targetDescription: z.string() });
  preset = '';
  original = '';
  targetDescription = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    const long = describe(this.original, this.preset, this.targetDescription);
    return { short: 'Update table calculation preset', long };
  }
  do() {
    return findSettings(this.getProject(), this.targetDescription)?.updatePreset(this.preset);
  }
  undo() {
    return findSettings(this.getProject(), this.targetDescription)?.updatePreset(this.original);
  }
}

interface DetectionInputs {
  value: number;
  original: number;
  targetDescription: string;
}

@userActionClass('ab07c6e2-51d8-4f3b-8e96-3f7b20d4c9a1', 'Set table detection value')
export class SetTableCMDetectionAction extends ProjectUserActionV2<FullProject, DetectionInputs> {
  static schema = z.object({
    value: z.number(),
    original: z.number(),
    targetDescription: z.string(),
    hasFormerHeights: z.boolean().default(true),
  });
  value = 0;
  original = 0;
  targetDescription = '';
  /** Its peak heights of heart beats are those of a former version. */
  private hasFormerHeights = false;

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    const long = describe(this.original, this.value, this.targetDescription);
    return { short: 'Update table calculation detection value', long };
  }
  do() {
    return this.apply(this.value);
  }
  undo() {
    return this.apply(this.original);
  }
  private apply(value: number) {
    const settings = findSettings(this.getProject(), this.targetDescription);
    return settings?.updateValue(this.hasFormerHeights ? presentHeight(settings.activePreset, value) : value);
  }
  override get collapseRepeatedActions() {
    return {
      actionCanBeCollapsed: (newer: SetTableCMDetectionAction) =>
        newer.targetDescription === this.targetDescription && newer.hasFormerHeights === this.hasFormerHeights,
      updateToLatestState: (newer: SetTableCMDetectionAction) => {
        this.value = newer.value;
      },
    };
  }
}
