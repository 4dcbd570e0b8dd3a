import type { ScrollDirection } from 'libs/blocks-view/calc-scroll';
import { requireRecordingOfDataset } from 'libs/chart-dataset/recording-lookup';
import { hasChannelsEventInteractivity } from 'libs/events/channel-events';
import { userAction } from 'libs/undohistory/index';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { action } from 'mobx';
import { AutoscaleAllChannelsAction } from '../channel-scale-actions';
import { kAllLanes } from '../channels-constants';
import type { LanesY } from '../channels-interfaces';
import type { DragActor } from '../layout/drag-cursor';
import { clientPixelInMonitoringBlock, getClientPixelLimitedToRecordedData } from '../recorded-data';
import type { ChannelsEventsState } from './channels-events-state';
import type { LaidOutChannels } from './laid-out-channels';

type Interaction = 'adjustable and selectable' | 'read only';

export interface InteractivityOptions {
  regions: Interaction;
  annotations: Interaction;
  /** The pointer makes time selections. */
  allowSelection: boolean;
}

const kDefaultInteractivityOptions: Readonly<InteractivityOptions> = {
  regions: 'adjustable and selectable',
  annotations: 'adjustable and selectable',
  allowSelection: true,
};

/**
 * Takes what the pointer does in the lanes area and gives it to what lies there: separators, annotations, regions, events or the
 * time selection. Places are in pixels of the lanes area; the bar of annotations gives "ALL" in place of a height. What lies in a
 * block that is only monitored cannot be touched, since it vanishes.
 */
export const withChannelsInteractivity =
  (interactivityOptions: Readonly<InteractivityOptions> = kDefaultInteractivityOptions) =>
  <Base extends Constructor<LaidOutChannels>>(BaseClass: Base) => {
    const canChangeAnnotations = interactivityOptions.annotations === 'adjustable and selectable';
    const canChangeRegions = interactivityOptions.regions === 'adjustable and selectable';
    const { allowSelection } = interactivityOptions;

    return class WithChannelsInteractivity extends BaseClass {
      readonly interactivityOptions = interactivityOptions;

      // Drags

      /** Answers what takes the drag, unless it makes a selection. */
      @action beginDrag(x: number, y: LanesY, _isLayoutInteractive = true): DragActor | undefined {
        this.setMouseAction('dragging');
        if (!this.canBeTouched(x, y)) return undefined;
        const { annotations, regions, selections } = this;
        const actor =
          (canChangeAnnotations && annotations?.beginDrag(x, y === kAllLanes ? undefined : y)) ||
          (canChangeRegions && y !== kAllLanes && regions?.beginDrag(x, y));
        if (actor === 'channels-regions-gripper' && !regions?.activeRegion) {
          regions?.endDrag(); // Only the active region moves as a whole. In the others the pointer selects.
        } else if (actor) {
          selections.forgetSelectionMaker();
          return actor;
        }
        if (canChangeAnnotations && annotations?.annotations.active) annotations.annotations.setActive(undefined);
        if (canChangeRegions && regions?.regions.currentRegion) regions.regions.setActiveRegion(undefined);
        if (allowSelection) selections.beginDrag(x, y);
        return undefined;
      }

      /** Answers whether a lane, a region or an annotation has moved. */
      @action drag(x: number, y: LanesY, event?: unknown): boolean {
        const { annotations, layoutInteractivity: layout, regions, selections } = this;
        if (y !== kAllLanes) {
          if (!this.dataLaneAt(y)) return false;
          layout.determineDraggingChannel();
          if (layout.dragging(y)) return true;
        }
        const dataX = this.limitToRecordedData(x);
        if (canChangeRegions && y !== kAllLanes && regions?.drag(dataX, y, event)) return true;
        if (canChangeAnnotations && annotations?.drag(x)) return true;
        if (allowSelection) selections.drag(dataX, y);
        return false;
      }

      /** A press that was only a click selects its point, whatever had taken it: there the next mark is expected. */
      @action endDrag(clickedAt?: { x: number; y: LanesY }): void {
        this.layoutInteractivity.finishDrag();
        if (canChangeRegions) this.regions?.endDrag();
        if (canChangeAnnotations) this.annotations?.endDrag();
        if (allowSelection) {
          this.selections.endDrag(clickedAt && this.canBeTouched(clickedAt.x, clickedAt.y) ? clickedAt : undefined);
        }
        this.setMouseAction('none');
      }

      /** While a drag is held beyond the left or right border. What is dragged follows the data that come into view. */
      @action autoScroll(direction: ScrollDirection): void {
        const { annotations, blocksView, regions, selections } = this;
        const { cursorX: x, cursorY: y } = blocksView;
        blocksView.scrollable?.uaScroll(direction);
        const dataX = this.limitToRecordedData(x);
        if (canChangeRegions && blocksView.scrollable && regions?.drag(dataX, y)) return;
        if (canChangeAnnotations && annotations?.drag(x)) return;
        selections.autoScroll(direction);
      }

      // Moves and clicks

      @action setMouseOver(isMouseOver: boolean): void {
        this.isMouseOver = isMouseOver;
        if (isMouseOver) return;
        this.hoveredLane = undefined;
        this.eventsUnderPointer?.onMouseLeave();
      }
      @action mouseMove(x: number, y: number): void {
        this.eventsUnderPointer?.onMouseMove(x, y);
        this.hoveredLane = this.dataLaneAt(y);
      }

      /** Answers whether there were events. */
      @action mouseClick(_event: unknown, x: number, y: number): Promise<boolean> {
        if (this.isInMonitoringBlock(x)) return Promise.resolve(false);
        const isHandled = this.eventsUnderPointer?.onClick(x, y) ?? Promise.resolve(false);
        if (canChangeAnnotations) this.annotations?.onMouseClicked(x, y, false);
        return isHandled;
      }

      @action doubleClick(x: number, y: number): void {
        if (!this.canBeTouched(x, y)) return;
        if (this.getRegionToOpen(x, y)) this.regions?.onDoubleClick(x, y);
        else if (canChangeAnnotations) this.annotations?.doubleClick(x, y);
      }
      /** By a double click. */
      getRegionToOpen(x: number, y: number): object | undefined {
        return canChangeRegions && this.displayConfig.showRegions ? this.regions?.getAnyRegionAt(x, y) : undefined;
      }

      @userAction uaAutoscaleAllChannels() {
        const errorText = `No recording found containing dataset: ${this.dataset.id}`;
        return new AutoscaleAllChannelsAction(requireRecordingOfDataset(this.dataset, errorText), {});
      }

      private get eventsUnderPointer(): ChannelsEventsState | undefined {
        const state = this.events?.state;
        return this.options.showEvents && hasChannelsEventInteractivity(state)
          ? (state as ChannelsEventsState)
          : undefined;
      }
      private canBeTouched(x: number, y: LanesY): boolean {
        return (y === kAllLanes || this.dataLaneAt(y) !== undefined) && !this.isInMonitoringBlock(x);
      }
      private isInMonitoringBlock(x: number): boolean {
        return clientPixelInMonitoringBlock(x, this.blocksView, this.dataset);
      }
      private limitToRecordedData(x: number): number {
        return getClientPixelLimitedToRecordedData(x, this.blocksView, this.dataset);
      }
      /** Previews wait with moving their view until a drag has ended. */
      private setMouseAction(mouseAction: 'dragging' | 'none'): void {
        if (this.uiStore) this.uiStore.currentMouseAction = mouseAction;
      }
    };
  };

type InteractiveChannels = InstanceType<ReturnType<ReturnType<typeof withChannelsInteractivity>>>;

export const hasChannelsInteractivity = (channels: object): channels is InteractiveChannels =>
  'interactivityOptions' in channels && 'beginDrag' in channels;
