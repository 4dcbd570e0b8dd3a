import fs from 'node:fs';
import path from 'node:path';
import { kSamplingState, type SamplingStart } from 'engine/devices/messages';
import type { SamplingPlan } from 'engine/devices/sampling-plan';
import { RecordMode, SysEventType } from 'engine/protocol/enums';
import type { SamplingAnswer } from 'engine/protocol/types';
import type { SamplingStore, SamplingStores } from 'engine/service/samples/block-writer';
import type { Service } from 'engine/service/service';
import { communicationProblem, type Unit } from '../devices/unit';
import type { UnitRack } from '../devices/unit-rack';
import { notWritable } from '../storage/database-file';
import { managerError } from './device-events';
import { SamplingRun } from './sampling-run';

const kNeededSpace = 100e6;

/** Why a run cannot begin. */
interface Refusal {
  reason: string;
  unit?: Unit | undefined;
}

/** Starts and stops the runs. Each dataset has one at a time, and each unit works for one. */
export class Sampler {
  private readonly runs = new Map<number, SamplingRun>();
  private readonly holds = new Map<SamplingRun, () => void>();

  constructor(
    private readonly service: Service,
    private readonly stores: SamplingStores,
    private readonly rack: UnitRack,
  ) {
    // A recording goes on without its page. A preview is for the page alone, and a start that waits for it would wait for ever.
    service.onPageGone(() => {
      for (const run of [...this.runs.values()]) if (run.store.filePath === undefined || !run.hasBegun) run.stop();
    });
  }

  run(store: number): SamplingRun | undefined {
    return this.runs.get(store);
  }

  runOf(unit: Unit): SamplingRun | undefined {
    const sampledBy = unit.state.sampledBy;
    return sampledBy && this.runs.get(sampledBy.store);
  }

  start(request: SamplingStart): SamplingAnswer | Promise<SamplingAnswer> {
    if (this.runs.has(request.store)) return { type: 'RECORDING_STARTED' };
    const store = this.stores.get(request.store);
    const refusal = this.refusal(request, store);
    if (refusal) {
      // Behind the answer, which leaves when this call has returned.
      queueMicrotask(() => this.tellRefusal(request, store, refusal));
      return { type: 'SET_RECORDING_FAILED', reason: refusal.reason };
    }
    return this.begin(request, store).answer;
  }

  /** Resolves when the page has been sent all events of the run. */
  stop(store: number): Promise<SamplingAnswer> {
    const run = this.runs.get(store);
    if (run) run.stop();
    else this.stores.get(store).raise(SysEventType.kOnCleanupAfterSampling);
    return Promise.resolve({ type: 'RECORDING_STOPPED' });
  }

  stopAll(): void {
    for (const run of [...this.runs.values()]) run.stop();
  }

  /** Tries the hardware. */
  canStart(group: number, serials: readonly string[]): boolean {
    return serials.every(serial => {
      const unit = this.rack.find(serial);
      const sampledBy = unit?.state.sampledBy;
      return unit && unit.trouble() === undefined && (!sampledBy || sampledBy.group === group);
    });
  }

  private begin(request: SamplingStart, store: SamplingStore): SamplingRun {
    for (const unit of this.unitsOf(request)) {
      // Only a preview of the same recording can have it still.
      this.runOf(unit)?.stop();
    }
    const units = new Map(this.unitsOf(request).map(unit => [unit.serial, unit]));
    const letGo = store.hold();
    const run = new SamplingRun(this.service, store, request, units, ended => {
      this.runs.delete(store.number);
      for (const unit of units.values()) {
        delete unit.state.sampledBy;
        this.rack.changed(unit);
      }
      this.holds.get(ended)?.();
      this.holds.delete(ended);
    });
    this.runs.set(store.number, run);
    this.holds.set(run, letGo);
    for (const unit of units.values()) {
      unit.state.sampledBy = { store: store.number, group: request.group, isPreview: request.isPreview };
      this.rack.changed(unit);
    }
    return run;
  }

  private refusal(request: SamplingStart, store: SamplingStore): Refusal | undefined {
    const { plan, group, isPreview, recordMode } = request;
    if (plan.devices.length === 0) return { reason: 'No device has been added to this recording.' };
    const units = this.unitsOf(request);
    if (units.length === 0) return this.nothingToSample(plan);
    for (const unit of units) {
      const trouble = unit.trouble();
      if (trouble) return { reason: trouble, unit };
      const { sampledBy } = unit.state;
      if (sampledBy && (sampledBy.group !== group || isPreview)) {
        return { reason: `${unit.name} is sampling for another recording. Stop that one first.` };
      }
      const inputs = plan.inputs.filter(({ serial }) => serial === unit.serial).map(({ input }) => input);
      const text = unit.refusal(inputs);
      if (text) return { reason: text };
    }
    return recordMode === RecordMode.kMonitor ? undefined : noRoom(store.filePath);
  }

  /** A recording whose devices are all away has no inputs either. */
  private nothingToSample({ devices }: SamplingPlan): Refusal {
    for (const { serial, deviceName } of devices) {
      const unit = this.rack.find(serial);
      const trouble = unit ? unit.trouble() : communicationProblem(deviceName);
      if (trouble) return { reason: trouble, unit };
    }
    return { reason: 'All inputs are switched off. Switch on at least one.' };
  }

  private tellRefusal(request: SamplingStart, store: SamplingStore, { reason, unit }: Refusal): void {
    // The user is told of a device out of reach by this event alone, of everything else by the answer.
    if (unit?.isOutOfReach || request.tellsAllFailures) {
      store.raise(SysEventType.kOnDeviceManagerError, managerError(request.plan, unit, reason));
    }
    store.raise(SysEventType.kOnCleanupAfterSampling);
    this.service.send(kSamplingState, { store: store.number, state: 'over' });
  }

  private unitsOf({ plan }: SamplingStart): Unit[] {
    const serials = new Set(plan.inputs.map(({ serial }) => serial));
    return [...serials].flatMap(serial => this.rack.find(serial) ?? []);
  }
}

function noRoom(file: string | undefined): Refusal | undefined {
  if (file === undefined) return undefined;
  try {
    fs.accessSync(file, fs.constants.W_OK);
    const { bavail, bsize } = fs.statfsSync(path.dirname(file));
    if (bavail * bsize >= kNeededSpace) return undefined;
    return { reason: `There is less than 100 MB left on the drive of ${file}. Free some space and start again.` };
  } catch {
    return { reason: notWritable(file) };
  }
}
