/** Undoable changes of what the table shows: summaries, groups, region types and their signals. */
import { kTableViewTitle } from 'libs/localisation/common-text-constants';
import { ActionType, ProjectUserActionV2, UntrackedUserAction, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import type { GroupDisplayOptions } from './group-display-options';
import { getTableOfAction } from './table-action-target';
import { type EnabledGroupDescriptor, EnabledGroupsSchema } from './table-definitions';

const showOrHide = (isShown: boolean): string => (isShown ? 'Show' : 'Hide');

interface SelectedInputs {
  name: string;
  selected: boolean;
}

@userActionClass('a3b5f0b6-7f0c-4bb8-9c3a-7c6d3f9c1c0e', 'Set summary calculation')
export class SetSummaryCalculationAction extends ProjectUserActionV2<FullProject, SelectedInputs> {
  static schema = z.object({ name: z.string(), selected: z.boolean(), originalNames: z.array(z.string()).optional() });
  name = '';
  selected = false;
  /** In the order of the rows. */
  originalNames: string[] | undefined;

  override storeInputs(inputs: SelectedInputs): void {
    super.storeInputs(inputs);
    this.originalNames = [...getTableOfAction(this.getProject()).summaryOptions.enabledSummaryNames];
  }
  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: `${this.selected ? 'Set' : 'Remove'} table summary calculation`, long: this.name };
  }
  do(): void {
    getTableOfAction(this.getProject()).summaryOptions.setEnabled(this.name, this.selected);
  }
  undo(): void {
    const { summaryOptions } = getTableOfAction(this.getProject());
    summaryOptions.setEnabled(this.name, !this.selected);
    if (this.originalNames) summaryOptions.sortAs(this.originalNames);
  }
}

/** Not undone: it only saves room. */
export class SetTableGroupExpandedAction extends UntrackedUserAction {
  constructor(
    private readonly options: GroupDisplayOptions,
    readonly groupName: string,
    readonly expanded: boolean,
  ) {
    super();
  }
  get shortDescription(): string {
    return `${this.expanded ? 'Expand' : 'Collapse'} table group`;
  }
  get longDescription(): string {
    return this.groupName;
  }
  do(): void {
    this.options.setGroupExpanded(this.groupName, this.expanded);
  }
}

@userActionClass('c4c8bb10-3a0f-4c57-8a5b-7f6a1e0d92ab', 'Set table group enabled')
export class SetTableGroupEnabledAction extends ProjectUserActionV2<
  FullProject,
  { groupName: string; enabled: boolean }
> {
  static schema = z.object({ enabled: z.boolean(), groupName: z.string() });
  enabled = false;
  groupName = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: `${showOrHide(this.enabled)} table group`, long: this.groupName };
  }
  do(): void {
    getTableOfAction(this.getProject()).groupDisplayOptions.setGroupEnabled(this.groupName, this.enabled);
  }
  undo(): void {
    getTableOfAction(this.getProject()).groupDisplayOptions.setGroupEnabled(this.groupName, !this.enabled);
  }
}

@userActionClass('5f0a8a33-1d3e-4f17-b8a9-0e4f2c7b6d54', 'Set all table groups enabled')
export class SetAllTableGroupsEnabledAction extends ProjectUserActionV2<FullProject, { enabled: boolean }> {
  static schema = z.object({ enabledGroups: EnabledGroupsSchema, enabled: z.boolean() });
  /** As they were. */
  enabledGroups: readonly EnabledGroupDescriptor[] = [];
  enabled = false;

  override storeInputs(inputs: { enabled: boolean }): void {
    super.storeInputs(inputs);
    this.enabledGroups = getTableOfAction(this.getProject()).groupDisplayOptions.enabledGroups;
  }
  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: `${showOrHide(this.enabled)} all table groups`, long: '' };
  }
  do(): void {
    getTableOfAction(this.getProject()).groupDisplayOptions.setAllGroupsEnabled(this.enabled);
  }
  undo(): void {
    const { groupDisplayOptions } = getTableOfAction(this.getProject());
    for (const { groupName, enabled } of this.enabledGroups) groupDisplayOptions.setGroupEnabled(groupName, enabled);
  }
}

@userActionClass('e7d9d6d2-0b6e-4a29-a2d3-64b8f1f3c9a8', 'Set region type enabled')
export class SetEnabledRegionAction extends ProjectUserActionV2<FullProject, SelectedInputs> {
  static schema = z.object({ name: z.string(), selected: z.boolean() });
  name = '';
  selected = false;

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: `${showOrHide(this.selected)} region in the ${kTableViewTitle}`, long: this.name };
  }
  do(): void {
    getTableOfAction(this.getProject()).regionOptions.setEnabled(this.name, this.selected);
  }
  undo(): void {
    getTableOfAction(this.getProject()).regionOptions.setEnabled(this.name, !this.selected);
  }
}

@userActionClass('1b7d0e4c-94b1-4a6c-8a3f-2b9f7e5d1c30', 'Set all region types enabled')
export class SetRegionVisibilityAction extends ProjectUserActionV2<
  FullProject,
  { selected: boolean; originalDisabledRegionTypes: string[] }
> {
  static schema = z.object({ selected: z.boolean(), originalDisabledRegionTypes: z.array(z.string()) });
  selected = false;
  originalDisabledRegionTypes: string[] = [];

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: `${showOrHide(this.selected)} all regions in the ${kTableViewTitle}`, long: '' };
  }
  do(): void {
    const { regionOptions } = getTableOfAction(this.getProject());
    if (this.selected) regionOptions.showAll();
    else regionOptions.showNone();
  }
  undo(): void {
    const { regionOptions } = getTableOfAction(this.getProject());
    regionOptions.showAll();
    for (const regionType of this.originalDisabledRegionTypes) regionOptions.setEnabled(regionType, false);
  }
}

@userActionClass('93f1c7a5-6f0d-4b53-9d2f-b1a04f6e8c17', 'Set region type signal visibility')
export class SetTableRegionSignalVisibleAction extends ProjectUserActionV2<
  FullProject,
  { region: string; signal: string; visible: boolean }
> {
  static schema = z.object({ region: z.string(), visible: z.boolean(), signal: z.string() });
  region = '';
  visible = false;
  signal = '';

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    const { region, signal, visible } = this;
    return {
      short: 'Set region type signal visibility',
      long: `${region}: ${signal} ${visible ? 'visible' : 'hidden'}`,
    };
  }
  do(): void {
    getTableOfAction(this.getProject()).regionTypeOptions.setVisible(this.region, this.signal, this.visible);
  }
  undo(): void {
    getTableOfAction(this.getProject()).regionTypeOptions.setVisible(this.region, this.signal, !this.visible);
  }
}

/** Its undo shows or hides all signals, whatever each of them was. */
@userActionClass('2d6b8f5e-c0a7-4e9b-8f41-5a3c9e7d0b62', 'Set all region type signals visibility')
export class SetAllTableRegionSignalVisibleAction extends ProjectUserActionV2<
  FullProject,
  { region: string; visible: boolean }
> {
  static schema = z.object({ region: z.string(), visible: z.boolean() });
  region = '';
  visible = false;

  getActionType() {
    return ActionType.Table;
  }
  getDescriptions() {
    return { short: `${showOrHide(this.visible)} all signals for table region ${this.region}`, long: '' };
  }
  do(): void {
    getTableOfAction(this.getProject()).regionTypeOptions.setAllVisible(this.region, this.visible);
  }
  undo(): void {
    getTableOfAction(this.getProject()).regionTypeOptions.setAllVisible(this.region, !this.visible);
  }
}
