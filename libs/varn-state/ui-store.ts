import { changeTheme, getActiveThemeId, toggleTheme, updateChildWindowsTheme } from 'app/theme/active-theme';
import type { ThemeId } from 'app/theme/theme-interfaces';
import { layersOf } from 'libs/components/layers';
import { kSelectionPropertiesId } from 'libs/varn-selection/selection-interfaces';
import { action, actionBound, computed, observable, observableRef } from 'mobx';
import type { ActiveProperties } from './active-properties';
import { MinimalUIStore } from './minimal-ui-store';
import type { UIPersistentStoreImpl } from './ui-persistent-store';
import { AppStatus } from './varn-state-interfaces';

export const kActiveChartViewPropertiesId = 'Default';
export const kGroupPropertiesId = 'GroupProperties';
export const kRecordingPropertiesId = 'RecordingProperties';
export const kRegionPropertiesId = 'Region View';
export const kAnnotationPropertiesId = 'Annotation Properties';

/** Fills the main window until the status is another than `Error`. */
export interface AppError {
  title: string;
  /** Lines. */
  details: readonly string[];
  projectPaths?: string | readonly string[];
  description?: readonly string[];
}

/** What the store asks of the parts of the program that stand above it. */
export interface UIStoreNeeds {
  getProjectManager(): { showProjectDialog(): unknown } | undefined;
  getWindowManager(): object;
}

type KeydownHandler = (event: KeyboardEvent) => void;
type CopyHandler = (event: ClipboardEvent) => void;

/**
 * The user-interface state of the main window, made once. Key and copy events of the window go to the last active view, unless a
 * dialog or popup above it has the keyboard.
 */
export class UIStore extends MinimalUIStore {
  @observable accessor appStatus = AppStatus.Initialize;
  @observableRef accessor anyAppError: AppError | undefined;
  /** That of the open project. */
  @observableRef accessor persistentStore: UIPersistentStoreImpl | undefined;

  readonly keydownHandlers = new Map<string, KeydownHandler>();
  readonly copyHandlers = new Map<string, CopyHandler>();
  lastActiveView: string | undefined;
  /** While something is dragged, views must not move what they show. */
  currentMouseAction: 'none' | 'dragging' = 'none';
  /** Closes the popup that a floating properties panel shows. */
  activePopupCloser: (() => void) | undefined;

  constructor(private readonly needs: UIStoreNeeds) {
    super();
    window.addEventListener('keydown', event => this.tellLastActiveView(this.keydownHandlers, event));
    window.addEventListener('copy', event => this.tellLastActiveView(this.copyHandlers, event));
  }
  private tellLastActiveView<Kind>(handlers: ReadonlyMap<string, (event: Kind) => void>, event: Kind): void {
    if (!layersOf(document).haveKeyboard) handlers.get(this.lastActiveView ?? '')?.(event);
  }

  @computed get appReady(): boolean {
    return this.appStatus === AppStatus.Ready;
  }

  @action setAppStatus(status: AppStatus): void {
    this.appStatus = status;
    if (status !== AppStatus.Error) this.anyAppError = undefined;
  }

  /** Texts may be given by line. A newer error replaces the one shown. */
  @action onFatalError(
    title: string,
    errorMessage: string | readonly string[],
    projectPaths?: string | readonly string[],
    description?: string | readonly string[],
  ): void {
    this.appStatus = AppStatus.Error;
    this.anyAppError = {
      title,
      details: [errorMessage].flat(),
      projectPaths,
      description: description === undefined ? undefined : [description].flat(),
    };
  }

  checkProjectManagement(): void {
    if (this.appStatus === AppStatus.NoProject) this.needs.getProjectManager()?.showProjectDialog();
  }

  /** The preferences were read. */
  @actionBound rxUserPreferences(): void {
    this.themeId = getActiveThemeId() as ThemeId;
  }

  @action override toggleTheme(): void {
    this.themeId = toggleTheme();
    updateChildWindowsTheme(this.themeId);
  }

  /** A theme that the user did not choose goes on following the system's. */
  @action setTheme(themeId: ThemeId, setByUser = true): void {
    this.themeId = themeId;
    changeTheme(themeId, true, setByUser);
    updateChildWindowsTheme(themeId);
  }

  registerKeydownHandler(viewId: string, handler: KeydownHandler): void {
    this.keydownHandlers.set(viewId, handler);
  }
  deregisterKeydownHandler(viewId: string): void {
    this.keydownHandlers.delete(viewId);
  }
  registerCopyHandler(viewId: string, handler: CopyHandler): void {
    this.copyHandlers.set(viewId, handler);
  }
  deregisterCopyHandler(viewId: string): void {
    this.copyHandlers.delete(viewId);
  }
  /** Called by a view when it takes the focus. */
  setLastActiveView(viewId: string): void {
    this.lastActiveView = viewId;
  }

  setActivePopupCloser(close?: () => void): void {
    this.activePopupCloser = close;
  }

  @computed get windowManager(): object {
    return this.needs.getWindowManager();
  }

  @action setPersistent(store: UIPersistentStoreImpl): void {
    this.persistentStore = store;
  }

  /** There while a project is open. */
  @computed get activeProperties(): ActiveProperties {
    if (this.persistentStore) return this.persistentStore.activeProperties;
    throw new Error('The active properties belong to the project, and none is open');
  }
  /** Of the properties view that the sidebar shows. */
  @computed get idOfActiveProperties(): string | undefined {
    return this.persistentStore?.activeProperties.id;
  }

  showEmptyPropertiesInSidebar(): void {
    this.persistentStore?.activeProperties.set();
  }
  showActiveChartViewPropertiesInSidebar(): void {
    this.persistentStore?.activeProperties.set(kActiveChartViewPropertiesId);
  }
  showSelectionPropertiesInSidebar(): void {
    this.persistentStore?.activeProperties.set(kSelectionPropertiesId);
  }
  showGroupPropertiesInSidebar(): void {
    this.persistentStore?.activeProperties.set(kGroupPropertiesId);
  }
  showRecordingPropertiesInSidebar(recording: { readonly id: string }): void {
    this.persistentStore?.activeProperties.set(kRecordingPropertiesId);
    this.persistentStore?.activeProperties.setActiveRecording(recording.id);
  }
  showRegionPropertiesInSidebar(): void {
    this.showAfresh(kRegionPropertiesId);
  }
  showAnnotationPropertiesInSidebar(): void {
    this.showAfresh(kAnnotationPropertiesId);
  }

  /** In two changes, so that a panel that shows this view already is built anew. */
  private showAfresh(id: string): void {
    this.showEmptyPropertiesInSidebar();
    this.persistentStore?.activeProperties.set(id);
  }
}
