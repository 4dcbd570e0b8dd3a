import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { list, map, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { userAction } from 'libs/undohistory/index';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { action, observableRef } from 'mobx';
import { makeColumnMenu } from './column-menu';
import type { TableDataAccess } from './table-data-access';
import {
  SetAllTableRegionSignalVisibleAction,
  SetRegionVisibilityAction,
  SetTableRegionSignalVisibleAction,
} from './table-display-actions';

/** Which region types are not shown. One that went and comes back under its name is as it was. */
@persistableClass('TableRegionOptions')
export class TableRegionOptions extends Persistable {
  /** Replaced at every change. */
  @varnSerializable(list()) @observableRef accessor disabledRegionsNames: readonly string[] = [];
  project: FullProject | undefined;

  constructor(private dataAccess?: TableDataAccess) {
    super();
  }
  setDependencies(project: FullProject, dataAccess: TableDataAccess): void {
    this.project = project;
    this.dataAccess = dataAccess;
  }
  get tableDataAccess(): TableDataAccess {
    if (!this.dataAccess) throw new Error();
    return this.dataAccess;
  }

  get enabledRegionsNames(): string[] {
    const names = this.tableDataAccess.regionTypeInfos.map(({ regionType }) => regionType);
    return names.filter(name => !this.disabledRegionsNames.includes(name));
  }
  hasEnabled(regionType: string): boolean {
    return this.enabledRegionsNames.includes(regionType);
  }
  @action setEnabled(regionType: string, isEnabled: boolean): void {
    const others = this.disabledRegionsNames.filter(name => name !== regionType);
    if (isEnabled) this.disabledRegionsNames = others;
    else if (others.length === this.disabledRegionsNames.length) this.disabledRegionsNames = [...others, regionType];
  }
  @action showNone(): void {
    this.disabledRegionsNames = [...this.disabledRegionsNames, ...this.enabledRegionsNames];
  }
  @action showAll(): void {
    this.disabledRegionsNames = [];
  }
  @userAction uaSetEnabledRegionButton(selected: boolean) {
    const inputs = { selected, originalDisabledRegionTypes: [...this.disabledRegionsNames] };
    return new SetRegionVisibilityAction({ project: this.project ?? getProjectOrThrow(), inputs });
  }
}

type HiddenSignals = Readonly<Record<string, Readonly<Record<string, true>>>>;

/** Which signals are not shown among those of a region type. */
@persistableClass('TableRegionTypeOptions')
export class TableRegionTypeOptions extends Persistable {
  /** By region type and title. Replaced at every change. */
  @varnSerializable(map(map())) @observableRef accessor hidden: HiddenSignals = {};
  project: FullProject | undefined;

  constructor(private dataAccess?: TableDataAccess) {
    super();
  }
  setDependencies(project: FullProject, dataAccess: TableDataAccess): void {
    this.project = project;
    this.dataAccess = dataAccess;
  }

  isChannelHidden(regionType: string, title: string): boolean {
    const titles = Object.hasOwn(this.hidden, regionType) ? this.hidden[regionType] : undefined;
    return titles !== undefined && Object.hasOwn(titles, title);
  }
  setVisible(regionType: string, title: string, isVisible: boolean): void {
    this.mark(regionType, [title], isVisible);
  }
  setAllVisible(regionType: string, isVisible: boolean): void {
    const info = this.dataAccess?.regionTypeInfos.find(other => other.regionType === regionType);
    const titles = info?.allChannelsList.map(({ title }) => title) ?? [];
    const hidden = Object.hasOwn(this.hidden, regionType) ? Object.keys(this.hidden[regionType] ?? {}) : [];
    this.mark(regionType, isVisible ? hidden : titles, isVisible);
  }
  @action private mark(regionType: string, titles: readonly string[], isVisible: boolean): void {
    const marks = new Map(Object.entries(this.hidden).map(([type, record]) => [type, new Set(Object.keys(record))]));
    const ofType = marks.get(regionType) ?? new Set<string>();
    for (const title of titles) {
      if (isVisible) ofType.delete(title);
      else ofType.add(title);
    }
    marks.set(regionType, ofType);
    // Object.fromEntries defines its keys: one named "__proto__" stays an entry like any other.
    this.hidden = Object.fromEntries(
      [...marks]
        .filter(([, hidden]) => hidden.size > 0)
        .map(([type, hidden]) => [type, Object.fromEntries([...hidden].map(title => [title, true as const]))]),
    );
  }

  @userAction uaSetVisible(region: string, signal: string, visible: boolean) {
    const inputs = { region, signal, visible };
    return new SetTableRegionSignalVisibleAction({ project: this.project ?? getProjectOrThrow(), inputs });
  }
  @userAction uaSetAllVisible(region: string, visible: boolean) {
    const inputs = { region, visible };
    return new SetAllTableRegionSignalVisibleAction({ project: this.project ?? getProjectOrThrow(), inputs });
  }

  /** Of the column headers, for what the pointer is over. */
  get contextMenuItems(): ContextMenuItem[] {
    return makeColumnMenu(this.dataAccess);
  }
}
