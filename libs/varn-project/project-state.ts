/*
 * Keeps the stored values of a project as MobX observables and offers them as members of a base
 * class for the project. `ProjectState` starts with defaults; `fillState` adds what a new project
 * needs, while `readProject` replaces whole parts with those from a record. The getters of
 * `ProjectPersistable` look into the one `state` object at the time of the call, so they give the
 * replaced parts too. `writeProject` takes its values from that same object.
 */
import { SysTimeMode } from 'engine/protocol/enums/time';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import type { ServiceGlobal } from 'libs/service-api/services';
import type { StoredAction } from 'libs/undohistory/stored-actions';
import { requireExists } from 'libs/utility/assert';
import { Groups } from 'libs/varn-groups/groups';
import { kProjectLayoutId, type ProjectLayout } from 'libs/varn-layout/project-layout';
import { UIPersistentStoreImpl } from 'libs/varn-state/ui-persistent-store';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { DateTime } from 'luxon';
import { action, computed, observable, observableRef, observableShallow } from 'mobx';
import type { ProjectEvent } from './project-events';
import { ProjectModels } from './project-models';
import { getProjectParts, type ProjectSidebar } from './project-parts';
import { SearchesModel } from './searches-model';
import { Views } from './views';

/**
 * `setSelectionPropertiesCalc` refuses to go below this or above the maximum; the two methods it
 * calls do not check.
 */
export const kMinEnabledCalcs = 1;
export const kMaxEnabledCalcs = 5;

/** The calculation that the properties of a selection show at first. */
export const kDefaultClassName = 'Mean';

/** The undo history as it was at the last save during the session. A save that ends the session leaves it empty. */
export interface ProjectSessionUndoHistory {
  actions: readonly StoredAction[];
  /** Of the last action that is done; -1 when none is. */
  indexToDoTo: number;
}

/** What is stored of a project. */
export class ProjectState {
  /**
   * Members with `observableRef` notify when the whole object is replaced, as in reading a
   * project. Changes inside it are noticed only where the object has observables of its own.
   */
  @observableRef accessor searches = new SearchesModel();
  @observable accessor continuousAutoscale = false;
  @observableRef accessor sessionUndoHistory: ProjectSessionUndoHistory = { actions: [], indexToDoTo: -1 };
  @observableRef accessor views = new Views();
  /**
   * Has no default here, because it needs the services that the constructor receives.
   */
  @observableRef accessor projectModels: ProjectModels;
  @observableRef accessor uiPersistentStore = new UIPersistentStoreImpl();
  /**
   * Stays undefined as long as no module has supplied `makeSidebar`.
   */
  @observableRef accessor sidebar: ProjectSidebar | undefined;
  @observableRef accessor groups = new Groups();
  /** ISO 8601 */
  createdDate = '';
  /**
   * Shallow rather than by reference, because names are added and removed in place.
   */
  @observableShallow accessor selectionCalculationClassNames: string[] = [kDefaultClassName];
  @observable accessor timeDisplayMode = SysTimeMode.kFromStartOfBlock;

  constructor(servicesAccess: ServiceGlobal) {
    this.projectModels = new ProjectModels(servicesAccess);
  }

  /**
   * Undefined when no panel has the id of the project layout. The cast is not checked at run time:
   * it relies on that id belonging to a `ProjectLayout`.
   */
  @computed get projectLayout(): ProjectLayout | undefined {
    return this.uiPersistentStore.layout.panels.find(({ id }) => id === kProjectLayoutId) as ProjectLayout | undefined;
  }
}

/** Gives the stored state as members of the project. */
export class ProjectPersistable extends NotifyEvents<ProjectEvent>() {
  /**
   * The same object for the life of the project; what changes is its members.
   */
  readonly state: ProjectState;

  constructor(servicesAccess: ServiceGlobal) {
    super();
    this.state = new ProjectState(servicesAccess);
  }

  /** What a new project has and one that is read brings along. */
  protected fillState(servicesAccess: ServiceGlobal, uiStore: AnyUIStore): void {
    // Local time with its offset from UTC.
    this.state.createdDate = DateTime.now().toISO();
    this.state.sidebar = getProjectParts().makeSidebar?.(servicesAccess, uiStore);
  }

  get groups(): Groups {
    return this.state.groups;
  }
  get views(): Views {
    return this.state.views;
  }
  get searches(): SearchesModel {
    return this.state.searches;
  }
  get createdDate(): string {
    return this.state.createdDate;
  }
  /**
   * Throws when the layout is missing. Code that can do without one reads `state.projectLayout`
   * instead.
   */
  get layout(): ProjectLayout {
    return requireExists(this.state.projectLayout, 'The project has no layout');
  }
  get sidebar(): ProjectSidebar | undefined {
    return this.state.sidebar;
  }
  get projectModels(): ProjectModels {
    return this.state.projectModels;
  }
  get uiPersistentStore(): UIPersistentStoreImpl {
    return this.state.uiPersistentStore;
  }
  get sessionUndoHistory(): ProjectSessionUndoHistory {
    return this.state.sessionUndoHistory;
  }

  get timeDisplayMode(): SysTimeMode {
    return this.state.timeDisplayMode;
  }
  set timeDisplayMode(mode: SysTimeMode) {
    this.state.timeDisplayMode = mode;
  }
  get continuousAutoscale(): boolean {
    return this.state.continuousAutoscale;
  }
  set continuousAutoscale(isOn: boolean) {
    this.state.continuousAutoscale = isOn;
  }

  /**
   * Read-only for callers, so that changes go through the methods below.
   */
  get selectionCalculationClassNames(): readonly string[] {
    return this.state.selectionCalculationClassNames;
  }

  /**
   * Does what the setter does, but as an action: reactions wait until it has ended.
   */
  @action setTimeDisplayMode(mode: SysTimeMode): void {
    this.timeDisplayMode = mode;
  }
  @action setSessionUndoHistory({ actions, indexToDoTo }: ProjectSessionUndoHistory): void {
    // A new object, so that observers are notified even when the caller passes the one already
    // held. The array of actions is shared, not copied.
    this.state.sessionUndoHistory = { actions, indexToDoTo };
  }

  // Calculations on a selection

  /** Adds the calculation or takes it away, within the numbers that the selection can show. */
  @action setSelectionPropertiesCalc(calculationClassName: string): void {
    // Taken before the change. With 'Mean' alone, choosing 'Mean' again does nothing, and another
    // name makes two; with five names, a sixth is ignored.
    const { length } = this.selectionCalculationClassNames;
    if (this.selectionCalculationClassNames.includes(calculationClassName)) {
      if (length > kMinEnabledCalcs) this.removeSelectionCalculation(calculationClassName);
    } else if (length < kMaxEnabledCalcs) {
      this.setSelectionCalculation(calculationClassName);
    }
  }
  /**
   * Checks neither the maximum nor duplicates; the method above does both before it calls this. As
   * an arrow function it can be handed on without losing `this`.
   */
  readonly setSelectionCalculation = (calculationClassName: string): void => {
    this.state.selectionCalculationClassNames.push(calculationClassName);
  };
  readonly removeSelectionCalculation = (calculationClassName: string): void => {
    const names = this.state.selectionCalculationClassNames;
    const index = names.indexOf(calculationClassName);
    // For a name that is not in the list the index is -1, and `splice(-1, 1)` would take away the
    // last name.
    if (index >= 0) names.splice(index, 1);
  };
}
