import { SamplingRecordFlags, SysEventType } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { BlocksViewEvent } from 'libs/blocks-view/blocks-view';
import type { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import type { SysEventObserver } from 'libs/chart-dataset/recording-device-manager';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { registerRecordingPlugin } from 'libs/persistence/read-write';
import { isExtensible } from 'libs/service-api/api-base';
import type { IdOf } from 'libs/utility/id-of';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { getValueAt } from 'libs/varn-delta/value-at';
import { getProject } from 'libs/varn-project/project-access';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { isSignalsData } from 'libs/zorbel-sys/zorbel-types';
import { compareStructural, computed, observable, reaction } from 'mobx';
import { getUsableChartView } from 'services/chart/opened-chart-views';
import { z } from 'zod';
import { covers } from './covers';
import { resolveValueForDelta } from './delta-value';
import { type ReadoutCallbacks, ReadoutDescriptor } from './readout-descriptor';
import { TimeReadoutDescriptor } from './time-readout-descriptor';

/** Under which a recording carries its readouts. Stored: never change it. */
export const kReadoutsExtensionId = 'readouts' as IdOf<ReadoutManager>;
/** Stored: never change it. */
const kTypeId = 'ReadoutManager';

/** Stored numbers: never change one. */
export enum ReadoutManagerVersions {
  Latest = 1,
}

const ReadoutManagerSchema = z.object({
  readouts: z.array(z.unknown()),
  timeReadout: z.unknown().optional(),
  _typeId_: z.literal(kTypeId),
  version: z.literal(ReadoutManagerVersions.Latest),
});

export type ReadoutWindow = ReadoutDescriptor | TimeReadoutDescriptor;

/**
 * The readouts of one recording, stored with it. Between `init` and `dispose` they follow the sampling, and the pointer in the
 * chart of the recording. A readout whose window the user closes is forgotten; those that the program closes open again.
 */
export class ReadoutManager implements ReadoutCallbacks {
  readonly _typeId_ = kTypeId;
  readonly readouts = observable.array<ReadoutDescriptor>([], { deep: false });
  timeReadout: TimeReadoutDescriptor;
  /** Those whose windows are being closed by the program. */
  readonly closingWithoutPersist = new Set<ReadoutDescriptor>();
  private followedView: Pick<ScrollableBlocksViewBase, 'width'> | undefined;
  private stopWatching: (() => void) | undefined;

  constructor(readonly recording: Recording) {
    this.timeReadout = new TimeReadoutDescriptor(recording, this.getCanSendIncomingDataToWindow);
  }

  static read(recording: Recording, record: unknown): ReadoutManager {
    const { readouts, timeReadout } = ReadoutManagerSchema.parse(record);
    const manager = new ReadoutManager(recording);
    manager.readouts.replace(readouts.map(readout => ReadoutDescriptor.read(readout, recording, manager)));
    if (timeReadout !== undefined) {
      manager.timeReadout = TimeReadoutDescriptor.read(timeReadout, recording, manager.getCanSendIncomingDataToWindow);
    }
    return manager;
  }
  write(): z.infer<typeof ReadoutManagerSchema> {
    return {
      readouts: this.readouts.map(readout => readout.write()),
      timeReadout: this.timeReadout.write(),
      _typeId_: kTypeId,
      version: ReadoutManagerVersions.Latest,
    };
  }

  /** All of it does: readouts come, are set up and go without a step of the history. */
  get changesWithoutActions(): readonly object[] {
    const { readouts, timeReadout } = this;
    return [...readouts, ...(timeReadout.isOpen ? [timeReadout] : [])].map(readout => readout.write());
  }

  // The chart

  @computed get chartView() {
    return getUsableChartView(this.recording);
  }
  @computed get blocksView() {
    return this.chartView?.main.state.blocksView;
  }
  private get isShown(): boolean {
    return getShownRecording(getProject()) === this.recording;
  }

  /** Again when the recording gets its chart. */
  init(): void {
    const { dataset } = this.recording;
    dataset.unregisterSysEventObserver(this.onSysEvent);
    dataset.registerSysEventObserver(this.onSysEvent);
    // Its start is over, and the time readout may be opened at any moment.
    if (this.hasFillingBlock) this.timeReadout.startSendingData();
    this.watchChart();
    this.leaveView();
    const { blocksView } = this;
    if (!isEventSource(blocksView)) return;
    blocksView.register(this.onViewEvent);
    this.followedView = blocksView;
  }
  private leaveView(): void {
    if (isEventSource(this.followedView)) this.followedView.unregister(this.onViewEvent);
    this.followedView = undefined;
  }

  dispose(): void {
    this.closeAllReadoutWindows(false);
    this.timeReadout.stopSendingData();
    this.recording.dataset.unregisterSysEventObserver(this.onSysEvent);
    this.stopWatching?.();
    this.stopWatching = undefined;
    this.leaveView();
  }

  // Windows

  get openReadouts(): ReadoutDescriptor[] {
    return this.readouts.filter(({ canBeCreated }) => !canBeCreated);
  }

  openReadout(signalId: SignalId, focus = true): void {
    this.openReadoutAndWait(signalId, focus).catch(console.error);
  }
  async openReadoutAndWait(signalId: SignalId, focus = true): Promise<void> {
    let readout = this.readouts.find(other => other.signalId.equals(signalId));
    if (!readout) {
      readout = new ReadoutDescriptor(signalId, this.recording, this);
      this.readouts.push(readout);
    }
    this.closingWithoutPersist.delete(readout);
    const isNew = readout.canBeCreated;
    const initialised = isNew ? readout.init() : undefined;
    initialised?.catch(() => {}); // the caller hears of it below
    if (isNew && this.hasFillingBlock) readout.startSendingData();
    await readout.createWindow(readout.createDataPayload(), focus);
    await initialised;
  }

  closeReadout(readout: ReadoutDescriptor): void {
    for (const same of this.readouts.filter(other => other.equals(readout))) this.readouts.remove(same);
    void this.closeReadoutWindow(readout).catch(() => {});
  }
  async closeReadoutWindow(readout: ReadoutDescriptor): Promise<void> {
    readout.dispose();
    await readout.closeWindow();
  }

  /** All that the user wants, whether or not they are open at the moment. */
  get windows(): readonly ReadoutWindow[] {
    return this.timeReadout.isOpen ? [...this.readouts, this.timeReadout] : this.readouts;
  }
  get openWindows(): readonly ReadoutWindow[] {
    return this.windows.filter(({ canBeCreated }) => !canBeCreated);
  }

  openAllReadoutWindows(windows = this.windows): void {
    for (const window of windows) {
      if (window instanceof ReadoutDescriptor) this.openReadout(window.signalId, false);
      else window.createTimeReadout(false);
    }
  }
  closeAllReadoutWindows(userDriven: boolean): void {
    const { openReadouts } = this;
    if (userDriven) this.readouts.replace(openReadouts);
    for (const readout of openReadouts) {
      if (!userDriven) this.closingWithoutPersist.add(readout);
      void this.closeReadoutWindow(readout).catch(() => {});
    }
    this.timeReadout.closeTimeReadoutWindow(!userDriven);
  }

  channelContainsSignal(channel: Pick<ChannelView, 'signalIds'>, signalId: SignalId): boolean {
    return channel.signalIds.includes(signalId);
  }

  private get hasFillingBlock(): boolean {
    return this.recording.dataset.fillingBlock !== undefined;
  }

  // What the readouts ask

  readonly onWindowClosed = (readout: ReadoutDescriptor): void => {
    readout.dispose();
    if (!this.closingWithoutPersist.delete(readout)) this.readouts.remove(readout);
  };
  readonly getCanSendIncomingDataToWindow = (): boolean =>
    this.recording.isSampling && (!this.isShown || (this.blocksView?.scrollable?.autoScroll ?? true));
  readonly getDataValueAtCursor = (signal: ReadoutSignal) => {
    const position = this.blocksView?.cursorTickPosition;
    if (!position) return undefined;
    const value = getValueAt(signal, position);
    return typeof value === 'number' ? resolveValueForDelta(signal, position.blockIndex, value) : undefined;
  };

  // What happens

  private readonly onSysEvent: SysEventObserver = (_error, type, data) => {
    if (type === SysEventType.kOnUpdateChannels) this.showChangedValues(isSignalsData(data) ? data.channelIds : []);
    else if (type === SysEventType.kOnRecordStart) {
      for (const readout of this.openReadouts) {
        readout.forgetValues();
        readout.startSendingData();
      }
      this.timeReadout.startSendingData();
      const { recordFlags = 0 } = (data as SysEventData<typeof type> | undefined) ?? {};
      if (recordFlags & SamplingRecordFlags.kFirstRecordedRecordInSamplingSession) this.bringToFront();
    } else if (type === SysEventType.kOnRecordEnd) {
      for (const readout of this.openReadouts) readout.stopSendingData();
      this.timeReadout.stopSendingData();
    }
  };

  /** Who presses "Start" brings the main window before them. Who types, or works in another window, is left alone. */
  private bringToFront(): void {
    const { document, screenX: x, screenY: y, outerWidth: width, outerHeight: height } = globalThis;
    if (!document?.hasFocus() || document.activeElement?.matches('input, textarea')) return;
    for (const { bounds, focusWindow } of this.openWindows) {
      // One that was never moved may lie anywhere.
      if (!bounds || covers({ x, y, width, height }, bounds)) focusWindow();
    }
  }

  /** The pointer rests, and values under it have come or changed. */
  private showChangedValues(channelIds: readonly string[] = []): void {
    if (this.getCanSendIncomingDataToWindow()) return;
    for (const readout of this.openReadouts) {
      const id = readout.signal?.id.zorbelId;
      const isConcerned = channelIds.length === 0 || (id !== undefined && channelIds.includes(id));
      if (isConcerned && readout.signal) readout.sendCursorPositionDataToWindow();
    }
  }

  private watchChart(): void {
    this.stopWatching?.();
    // The newest value, left standing while others come in, would be taken for the present one.
    const stopLeaving = reaction(
      () => this.hasFillingBlock && !this.getCanSendIncomingDataToWindow(),
      isAway => {
        if (!isAway) return;
        this.showNothing();
        this.showValuesAtPointer();
      },
      { fireImmediately: true },
    );
    // The chart moves under a pointer that rests.
    const stopMoving = reaction(
      () => (this.getCanSendIncomingDataToWindow() ? undefined : this.blocksView?.scrollable?.zoomedPlace),
      (_place, former) => former && this.showValuesAtPointer(),
      { equals: compareStructural },
    );
    this.stopWatching = () => {
      stopLeaving();
      stopMoving();
    };
  }
  private showValuesAtPointer(): void {
    const { cursorTickPosition: position, mouseIsOver } = this.blocksView ?? {};
    if (mouseIsOver && position) this.showValuesAt(position);
  }

  /** While the newest data is shown, the pointer does not interfere. */
  private readonly onViewEvent = (viewEvent: ModelEvent): void => {
    const event = viewEvent as BlocksViewEvent;
    if (this.getCanSendIncomingDataToWindow()) return;
    if (event.type === 'cursor-position-changed') {
      this.showValuesAt((event as { position: TickPositionRecord }).position);
    } else if (event.type === 'mouse-leave') this.showNothing();
  };
  private showValuesAt(position: TickPositionRecord): void {
    for (const readout of this.openReadouts) if (readout.signal) readout.setCursorPosition(position);
    this.timeReadout.sendCursorPositionTimeToWindow(position);
  }
  private showNothing(): void {
    for (const readout of this.openReadouts) readout.sendNoDataToWindow();
    this.timeReadout.sendNoTimeToWindow();
  }
}

type ReadoutSignal = Parameters<ReadoutCallbacks['getDataValueAtCursor']>[0];

/** Fails for a recording that has none. */
export function getReadoutsExtension(recording: unknown): ReadoutManager {
  if (!isExtensible(recording)) throw new Error('recording is not extensible, cannot find readouts');
  return recording.accessExtension(kReadoutsExtensionId);
}

registerRecordingPlugin<Recording, ReadoutManager>(kTypeId, {
  read: (recording, record) => ReadoutManager.read(recording, record),
  write: manager => manager.write(),
});
