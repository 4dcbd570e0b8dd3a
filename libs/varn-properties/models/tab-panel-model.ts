import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { action, observable } from 'mobx';
import type { PropertiesPanel, PropertiesViewComponent } from './properties-plugins';

/** One tab: a view and what it shows. */
export class TabPanelModel {
  @observable accessor visible: boolean;
  /** False from the moment on in which it begins to end, whoever asked for that: its view, its popup or the tabs. */
  isOpen = true;

  constructor(
    /** By which the navigator finds it. */
    readonly tabId: string,
    /** By which it is selected: distinct within an area. */
    readonly tabTitle: string,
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

  @action setVisible(visible: boolean, _container?: object): void {
    if (visible === this.visible) return;
    this.visible = visible;
    if (visible) this.model?.onDidShow?.();
    else this.model?.onDidHide?.();
  }

  /** Once. Nobody waits for a disposal that takes its time. */
  dispose(): void {
    const { model, isOpen } = this;
    this.isOpen = false;
    if (!isOpen || !model || !this.ownsModel) return;
    if (model.disposeAsync) void handleErrorAsync(() => model.disposeAsync?.());
    else model.dispose?.();
  }
}
