/*
 * Feeds one window with a time of a recording and turns its open state and bounds into a record
 * that can be stored and read back. While sampling, a timer sends the time of the newest block,
 * and stopping it sends the end of the last one; at other times the caller passes pointer
 * positions or clears the display. The callback given to the constructor decides between these
 * states and is asked anew at each sending of running or empty times. Opening, closing and sending
 * go through withWindow, which calls onClose once the window has gone.
 */
import { TTickIndexConsts } from 'engine/protocol/enums';
import { SysTimeMode } from 'engine/protocol/enums/time';
import { TickPositionHelpers, type TickPositionRecord } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import { type DecimalPlaceFormat, formatTimeForTickPos } from 'libs/utility/time';
import { clearHelpContent, setHelpContent } from 'libs/varn-help/help-panel-model';
import { HelpContent } from 'libs/varn-help/index';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { type DataRecord, type KeysOfWindow, kInitialDataKey } from 'libs/window-manager/window-requests';
import { observable, runInAction } from 'mobx';
import { z } from 'zod';
import { WindowBoundsSchema } from './readout-descriptor';
import { makeReadoutKeys } from './readout-keys';
import { kNoTime, kTimeReadoutDataKey, kTimeReadoutHintKey, type TimeReadoutData } from './readout-messages';
import { nameAmongReadouts } from './readouts-access';
import { withWindow } from './with-window';

const kSendPeriodMs = 500;
const kTitle = 'Time Readout';

const kTimeReadoutWindowHelp = (
  <HelpContent
    title={localise('time-readout.help.title', 'Time readout')}
    content={[
      {
        content: localise(
          'time-readout.help.content',
          'Shows the time under the pointer, and while sampling the time of the newest data.',
        ),
      },
    ]}
  />
);

/** Stored number: never change it. */
const kVersion = 1;

export const TimeReadoutDescriptorSchema = z.object({
  version: z.literal(kVersion),
  isOpen: z.boolean(),
  bounds: WindowBoundsSchema.optional(),
});

class Base {
  constructor(readonly recording: Recording) {}

  /**
   * Recording 'r1' asks for its window as 'r1-time', which keeps the request apart from others
   * made for the same recording.
   */
  get windowRequestId(): string {
    return `${this.recording.id}-time`;
  }
  get keys(): KeysOfWindow {
    return makeReadoutKeys(this.recording);
  }
}

/** The window with the time of a recording: that under the pointer, or of the newest data while sampling. */
export class TimeReadoutDescriptor extends withWindow('time-readout', kTitle)(Base) {
  /** The user wants it; it opens again with the recording. */
  @observable accessor isOpen: boolean;
  /**
   * Set when closing begins and read in onClose, because the window ends some time after the call.
   * It tells onClose whether isOpen should outlast the window.
   */
  private programmaticallyClosing = false;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    recording: Recording,
    private readonly getCanSendIncomingDataToWindow: () => boolean,
    isOpen = false,
    bounds?: z.infer<typeof WindowBoundsSchema>,
  ) {
    super(recording);
    this.isOpen = isOpen;
    this.bounds = bounds;
  }

  static read(
    record: unknown,
    recording: Recording,
    getCanSendIncomingDataToWindow: () => boolean,
  ): TimeReadoutDescriptor {
    // Throws when the record has another version or a wrong shape, so the caller has to be ready
    // for that. A stored isOpen of true is just taken over here: the window appears with
    // createTimeReadout.
    const { isOpen, bounds } = TimeReadoutDescriptorSchema.parse(record);
    return new TimeReadoutDescriptor(recording, getCanSendIncomingDataToWindow, isOpen, bounds);
  }
  write(): z.infer<typeof TimeReadoutDescriptorSchema> {
    // Bounds that are missing or do not fit the schema become undefined instead of making the
    // write fail; read accepts a record without them.
    return { version: kVersion, isOpen: this.isOpen, bounds: WindowBoundsSchema.safeParse(this.bounds).data };
  }

  createTimeReadout(focus = true): void {
    // A mark left by an earlier closing would make onClose take the user's next closing for one by
    // the program.
    this.programmaticallyClosing = false;
    void this.createWindow({ dataKey: kInitialDataKey, data: this.makeData(kNoTime) }, focus).catch(console.error);
    this.setOpen(true);
  }

  /** By the program: it opens again with the recording. */
  closeTimeReadoutWindow(programmaticallyClosing: boolean): void {
    if (this.canBeCreated) {
      // Nothing would tell of the end of a window that is not there.
      if (!programmaticallyClosing) this.setOpen(false);
      return;
    }
    // Has to come before closeWindow, since onClose reads it. With true, isOpen stays true after
    // the window has gone; with false, onClose turns it false, just as when the user closes the
    // window.
    this.programmaticallyClosing = programmaticallyClosing;
    void this.closeWindow().catch(console.error);
  }
  override onClose(): void {
    if (!this.programmaticallyClosing) this.setOpen(false);
    this.programmaticallyClosing = false;
  }
  private setOpen(isOpen: boolean): void {
    runInAction(() => {
      this.isOpen = isOpen;
    });
  }

  startSendingData(): void {
    // A second start replaces the running timer. Otherwise the first one would go on with nothing
    // left to stop it.
    clearInterval(this.timer);
    this.timer = setInterval(() => this.sendCurrentTimeToWindow(), kSendPeriodMs);
    // The interval first fires after 500 ms; this fills the window at once.
    this.sendCurrentTimeToWindow();
  }
  stopSendingData(): void {
    // Without a running timer no end time is sent, so a repeated stop leaves the display alone.
    if (this.timer === undefined) return;
    clearInterval(this.timer);
    this.timer = undefined;
    // Comes after the timer is cleared, so no tick can overwrite the final time. The callback must
    // still return true at this moment, or the end time is not sent.
    this.sendEndTimeToWindow();
  }

  sendCurrentTimeToWindow(): void {
    if (!this.getCanSendIncomingDataToWindow()) return;
    const blockIndex = this.recording.dataset.datasetSys.samplingBlockIndex;
    // A negative index means that no block is being sampled; the window keeps what it shows.
    if (blockIndex < 0) return;
    const position = { blockIndex, offsetInBlock: TTickIndexConsts.kRecordEndOffset };
    this.sendDataTo(this.createTimePayload(position, kTimeReadoutDataKey, true));
  }
  /** Of the block that has just ended: the engine does not name it any more. */
  private sendEndTimeToWindow(): void {
    if (!this.getCanSendIncomingDataToWindow()) return;
    const { blockLengths } = this.recording.dataset;
    // With block lengths 1000 and 400 this gives index 1 and offset 400. Without blocks the index
    // is -1, the length is undefined and nothing is sent.
    const blockIndex = blockLengths.length - 1;
    const offsetInBlock = blockLengths[blockIndex];
    if (offsetInBlock === undefined) return;
    this.sendDataTo(this.createTimePayload({ blockIndex, offsetInBlock }, kTimeReadoutDataKey, true));
  }
  sendCursorPositionTimeToWindow(position: TickPositionRecord | undefined): void {
    // A missing or invalid position leaves the last time standing; clearing it takes
    // sendNoTimeToWindow. The sampling state is not asked here, so the caller chooses when the
    // pointer counts.
    if (!position || !TickPositionHelpers.isValid(position)) return;
    this.sendDataTo(this.createTimePayload(position, kTimeReadoutDataKey, false));
  }
  sendNoTimeToWindow(): void {
    // The reverse of the test in the other senders: while incoming data may be sent, the running
    // time must not be blanked.
    if (this.getCanSendIncomingDataToWindow()) return;
    this.sendDataTo({ dataKey: kTimeReadoutDataKey, data: this.makeData(kNoTime) });
  }

  /** Times that run on have always the same number of digits. */
  createTimePayload(position: TickPositionRecord, dataKey: string, isFollowing: boolean): DataRecord {
    const format: DecimalPlaceFormat = isFollowing ? 'fixed' : 'max';
    const time = formatTimeForTickPos(this.recording.dataset, position, this.timeDisplayMode, format);
    return { dataKey, data: this.makeData(time) };
  }
  private makeData(time: string): TimeReadoutData {
    return { title: nameAmongReadouts(kTitle, this.recording), time, timeDisplayMode: this.timeDisplayMode };
  }
  /**
   * Read for each record, so a changed mode shows with the next time sent. Without a project,
   * times count from the start of the block.
   */
  private get timeDisplayMode(): SysTimeMode {
    return (getProject() as FullProject | undefined)?.timeDisplayMode ?? SysTimeMode.kFromStartOfBlock;
  }

  override onReceiveData({ dataKey, data }: DataRecord): void {
    // Records with other keys are ignored. For this key, a value other than true clears the help.
    if (dataKey !== kTimeReadoutHintKey) return;
    if (data === true) setHelpContent(kTimeReadoutWindowHelp);
    else clearHelpContent();
  }
}
