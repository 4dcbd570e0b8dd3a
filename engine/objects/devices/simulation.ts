import { kAdvanceClock, kSimulate, type Simulation } from 'engine/devices/messages';
import {
  type InputHWType,
  kUndefinedCommentNum,
  QelCommentFlags,
  SysEventType,
  type TStimAction,
} from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { CommentInfo } from 'engine/protocol/event-data';
import { kKillService } from 'engine/protocol/service-messages';
import type { AnnotationRecord } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import type { SampledDataset } from '../sampled-dataset';
import { Hardware } from './hardware';

type Fault = 'hang' | 'start' | 'capabilities' | 'in use' | 'device error' | 'stream action';

/** Makes happen what otherwise happens to hardware and clocks: for tests and the developer menu. */
export const simulation = {
  clock: {
    /** 0: only `advance` moves it. */
    get speed(): number {
      return Number(run({ do: 'speed' }));
    },
    set speed(speed: number) {
      run({ do: 'speed', speed });
    },
    /** The date that it is now. */
    set startTime(date: Date) {
      run({ do: 'start time', utc: date.getTime() });
    },
    advance(seconds: number): Promise<void> {
      return new Promise((resolve, reject) => {
        getConnection().request(kAdvanceClock, { seconds }, error => (error ? reject(error) : resolve()));
      });
    },
  },

  /** A new unit, described like those of device plug-ins; answers its serial. */
  attach: (model: object): string => run({ do: 'attach', model }),
  /** Gone for good. */
  detach: (serial: string) => void run({ do: 'detach', serial }),
  unplug: (serial: string) => void run({ do: 'unplug', serial }),
  replug: (serial: string) => void run({ do: 'replug', serial }),
  /** Without a type the front end is pulled out. */
  plugFrontEnd: (serial: string, input: number, type: InputHWType | undefined) =>
    void run({ do: 'front end', serial, input, type }),
  /** Without a fault the unit works again. */
  fail: (serial: string, what: Fault | undefined, text?: string) => void run({ do: 'fail', serial, what, text }),
  alert: (serial: string, flags: number, outputIndex?: number) => void run({ do: 'alert', serial, flags, outputIndex }),
  /** The unit asks the user before it starts the next time. */
  suspendNextStart: (serial: string, message: string) => void run({ do: 'suspend next start', serial, message }),
  /** Any event 9. */
  deviceMessage: (serial: string, data: object) =>
    void run({ do: 'message', serial, data: data as Record<string, unknown> }),

  /** The latest actions of its outputs, oldest first. */
  stimulatorLog: (serial: string): { action: TStimAction; outputIndex: number; tick: number }[] =>
    JSON.parse(run({ do: 'stimulator log', serial })),

  killService: () => getConnection().post(kKillService, {}),

  startNewBlock: (recordingId: string, recordFlags = 0) =>
    void run({ do: 'new block', store: dataset(recordingId).store, recordFlags }),
  /** A comment that the page has yet to store, unless the record has a number. */
  raiseAnnotation(
    recordingId: string,
    record: Partial<AnnotationRecord>,
    deviceInfo?: CommentInfo['deviceInfo'],
  ): void {
    const annotationSys: AnnotationRecord = {
      id: kUndefinedCommentNum,
      blockIndex: 0,
      offsetInBlock: 0,
      channelId: 'ALL',
      name: '',
      flags: QelCommentFlags.kCommentFlagDefaultForStdComment,
      properties: { tags: [], colorIndex: 4 },
      ...record,
    };
    const origin: CommentInfo | undefined = deviceInfo && {
      deviceInfo,
      sysPrototype: { properties: annotationSys.properties },
    };
    dataset(recordingId).raise(SysEventType.kOnAnnotationEvent, { annotationSys, ...origin });
  },
};

function run(simulation: Simulation): string {
  return getConnection().ask(kSimulate, simulation);
}

function dataset(recordingId: string): SampledDataset {
  const found = Hardware.of(getConnection()).datasetWithId(recordingId);
  if (!found) throw new ZorbelError(`The recording ${recordingId} is not open.`, 'CLOSED');
  return found;
}
