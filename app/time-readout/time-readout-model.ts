import { SysTimeMode } from 'engine/protocol/enums/time';
import { getWindowManager } from 'libs/window-manager/window-manager';
import { type DataRecord, kInitialDataKey } from 'libs/window-manager/window-requests';
import { action, observable } from 'mobx';
import { kTimeReadoutDataKey, type TimeReadoutData } from 'services/project-readouts/readout-messages';

/** What the time readout window shows. */
export class TimeReadoutModel {
  @observable accessor title = '';
  @observable accessor time = '';
  @observable accessor timeDisplayMode: SysTimeMode = SysTimeMode.kFromStartOfBlock;

  constructor(
    /** Whether the window's help is to be shown. */
    readonly hintCallback: (isShown: boolean) => void,
  ) {}

  @action setState(time: string, timeDisplayMode: SysTimeMode, title = ''): void {
    this.title = title;
    this.time = time;
    this.timeDisplayMode = timeDisplayMode;
  }

  /** The times of the other modes are longer. */
  get fontSize(): string {
    return this.timeDisplayMode === SysTimeMode.kFromStartOfBlock ? '12.5vw' : '10vw';
  }
}

/** What the window was opened with may come late, and must not take the place of a newer time. */
export function makeModel(hintCallback: (isShown: boolean) => void, windowManager = getWindowManager()) {
  const model = new TimeReadoutModel(hintCallback);
  let hasTime = false;
  const dataCallback = ({ dataKey, data }: DataRecord): void => {
    if (dataKey !== kTimeReadoutDataKey && (dataKey !== kInitialDataKey || hasTime)) return;
    hasTime ||= dataKey === kTimeReadoutDataKey;
    const { time, timeDisplayMode, title } = data as TimeReadoutData;
    model.setState(time, timeDisplayMode, title);
  };
  windowManager.registerDataCallback(dataCallback);
  return { model, dataCallback };
}
