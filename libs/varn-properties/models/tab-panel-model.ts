import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { action, observable } from 'mobx';
import type { PropertiesPanel, PropertiesViewComponent } from './properties-plugins';

/** One that follows what the view shows is asked for again whenever that has another name. */
export type TabTitle = string | (() => string);

export const titleOf = (title: TabTitle): string => (typeof title === 'string' ? title : title());

/** One tab: a view and what it shows. */
export class TabPanelModel {
  @observable accessor visible: boolean;
  /** False from the moment on in which it begins to end, whoever asked for that: its view, its popup or the tabs. */
  @observable accessor isOpen = true;

  constructor(
    /** By which the navigator finds it. */
    readonly tabId: string,
    private readonly title: TabTitle,
    readonly component: PropertiesViewComponent,
    readonly model?: PropertiesPanel,
    /** Higher first. */
    readonly priority = 1,
    visible = true,
    /** False when the model was there before the tab and lives on after it. */
    private readonly ownsModel = true,
  ) {
    this.visible = visible;
  }

  /** By which it is selected: distinct within an area. */
  get tabTitle(): string {
    return titleOf(this.title) || 'Untitled';
  }

  @action setVisible(visible: boolean, _container?: object): void {
    if (visible === this.visible) return;
    this.visible = visible;
    if (visible) this.model?.onDidShow?.();
    else this.model?.onDidHide?.();
  }

  /** Once. Nobody waits for a disposal that takes its time. */
  @action dispose(): void {
    const { model, isOpen } = this;
    this.isOpen = false;
    if (!isOpen || !model || !this.ownsModel) return;
    if (model.disposeAsync) void handleErrorAsync(() => model.disposeAsync?.());
    else model.dispose?.();
  }
}
