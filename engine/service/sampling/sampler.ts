import { communicationProblem, isLostContact } from 'engine/devices/lost-contact';
import { type FoundRuns, kSamplingState, type SamplingStart, type ScheduledBlock } from 'engine/devices/messages';
import type { SamplingPlan } from 'engine/devices/sampling-plan';
import { SysEventType, TMessageSeverity } from 'engine/protocol/enums';
import type { SamplingAnswer } from 'engine/protocol/types';
import type { SamplingStore, SamplingStores } from 'engine/service/samples/block-writer';
import type { Service } from 'engine/service/service';
import type { Unit } from '../devices/unit';
import type { UnitRack } from '../devices/unit-rack';
import type { RunOutputs } from '../stimulator/run-outputs';
import { managerError, type NamedUnit, nameIn } from './device-events';
import { SamplingRun } from './sampling-run';

/** Why a run cannot begin. */
interface Refusal {
  reason: string;
  unit?: NamedUnit | undefined;
}

/** Starts and stops the runs. Each dataset has one at a time, and each unit works for one. */
export class Sampler {
  private readonly runs = new Map<number, SamplingRun>();
  private readonly holds = new Map<SamplingRun, () => void>();
  /** Of the latest run into each: a stimulus that it has cut off may go on with the next one. */
  private readonly latestOutputs = new WeakMap<SamplingStore, RunOutputs>();
  /** Of the page that is there. */
  private scheduledBlock: ScheduledBlock | null = null;

  constructor(
    private readonly service: Service,
    private readonly stores: SamplingStores,
    private readonly rack: UnitRack,
  ) {
    // What is recorded goes on without its page. Previews and monitoring are for the page alone, and a start that waits for it
    // would wait for ever.
    service.onPageGone(() => {
      for (const run of [...this.runs.values()]) if (!run.isRecorded || !run.hasBegun) run.stop();
      this.scheduledBlock = null;
    });
  }

  /** The end of a block that has lost its page stays. */
  setScheduledBlock(block: ScheduledBlock | null): void {
    this.setEnd(this.scheduledBlock?.store, null);
    if (block) this.setEnd(block.store, block.endUtc);
    this.scheduledBlock = block;
  }

  findRuns(): FoundRuns {
    const runs = [...this.runs.values()].flatMap(({ store: { filePath: file }, endUtc, outputs: { isPlaying } }) =>
      file === undefined ? [] : { file, endUtc, isStimulating: isPlaying },
    );
    return { runs, wokeAt: this.service.clock.wokeAt };
  }

  get isStimulating(): boolean {
    return [...this.runs.values()].some(({ outputs }) => outputs.isPlaying);
  }

  /** Answers the files of their recordings, which go on. */
  stopUnshownStimuli(shown: readonly number[]): string[] {
    return [...this.runs.values()].flatMap(run => {
      if (shown.includes(run.store.number) || !run.outputs.isPlaying) return [];
      run.stopStimuli();
      return run.store.filePath ?? [];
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
    const refusal = this.refusal(request);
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

  private setEnd(store: number | undefined, endUtc: number | null): void {
    const run = store === undefined ? undefined : this.run(store);
    if (run) run.endUtc = endUtc;
  }

  private begin(request: SamplingStart, store: SamplingStore): SamplingRun {
    for (const unit of this.unitsOf(request)) {
      // Only a preview of the same recording can have it still.
      this.runOf(unit)?.stop();
    }
    const units = new Map(this.unitsOf(request).map(unit => [unit.serial, unit]));
    const letGo = store.hold();
    const onEnded = (ended: SamplingRun) => {
      this.runs.delete(store.number);
      for (const unit of units.values()) {
        unit.letGo();
        this.rack.changed(unit);
      }
      this.holds.get(ended)?.();
      this.holds.delete(ended);
    };
    const run = new SamplingRun(this.service, store, request, units, onEnded, this.latestOutputs.get(store));
    this.latestOutputs.set(store, run.outputs);
    this.runs.set(store.number, run);
    this.holds.set(run, letGo);
    for (const unit of units.values()) {
      unit.state.sampledBy = { store: store.number, group: request.group, isPreview: request.isPreview };
      this.rack.changed(unit);
    }
    if (run.isRecorded) {
      this.tellOfMissing(request, store);
      void this.askForRoom(run, store);
    }
    return run;
  }

  /** The answer comes while the page prepares the run. A drive that is late with it is no reason not to begin. */
  private async askForRoom(run: SamplingRun, store: SamplingStore): Promise<void> {
    const refusal = await store.whyNotToBegin();
    if (refusal !== undefined && !run.hasBegun) run.fail(refusal);
  }

  /** The page plans nothing for units that are away, and the others record without them. */
  private tellOfMissing({ plan }: SamplingStart, store: SamplingStore): void {
    for (const { serial, deviceName: name, missingInputs } of plan.devices) {
      const isThere = this.rack.find(serial)?.state.isPresent;
      if (isThere && missingInputs.length === 0) continue;
      const message = isThere
        ? `${withoutInputs(name, missingInputs)} The recording begins without ${missingInputs.length === 1 ? 'it' : 'them'}.`
        : `${name} is not there. The recording begins without it.`;
      const event = managerError(plan, { serial, name }, message, TMessageSeverity.kMessageWarn);
      store.raise(SysEventType.kOnDeviceManagerError, event);
    }
  }

  private refusal(request: SamplingStart): Refusal | undefined {
    const { plan, group, isPreview } = request;
    if (plan.devices.length === 0) return { reason: 'No device has been added to this recording.' };
    const units = this.unitsOf(request);
    if (units.length === 0) return this.nothingToSample(plan);
    // The page took it for present, but its plug-in has not been loaded yet by this service. Nothing of it would be recorded.
    const away = plan.devices.find(
      ({ serial }) => !this.rack.find(serial) && plan.inputs.some(input => input.serial === serial),
    );
    if (away) return this.awayRefusal(away);
    for (const unit of units) {
      const trouble = unit.trouble(nameIn(plan, unit));
      if (trouble) return { reason: trouble, unit };
      const { sampledBy } = unit.state;
      if (sampledBy && (sampledBy.group !== group || isPreview)) {
        return { reason: `${nameIn(plan, unit)} is sampling for another recording. Stop that one first.` };
      }
      const text = unit.refusal(plan.inputs.filter(({ serial }) => serial === unit.serial));
      if (text) return { reason: text };
    }
    return undefined;
  }

  /** A recording whose devices are all away has no inputs either. */
  private nothingToSample({ devices }: SamplingPlan): Refusal {
    for (const device of devices) {
      const unit = this.rack.find(device.serial);
      if (!unit) return this.awayRefusal(device);
      const trouble = unit.trouble(device.deviceName);
      if (trouble) return { reason: trouble, unit };
      if (device.missingInputs.length > 0) return { reason: withoutInputs(device.deviceName, device.missingInputs) };
    }
    return { reason: 'All inputs are switched off. Switch on at least one.' };
  }

  private awayRefusal({ serial, deviceName, deviceProxyId }: SamplingPlan['devices'][number]): Refusal {
    const hint = this.rack.hasClass(deviceProxyId.className) ? undefined : 'Its plug-in does not run.';
    return { reason: communicationProblem(deviceName, hint), unit: { serial, name: deviceName } };
  }

  private tellRefusal(request: SamplingStart, store: SamplingStore, { reason, unit }: Refusal): void {
    // The user is told of a device out of reach by this event alone, of everything else by the answer.
    if (isLostContact(reason) || request.tellsAllFailures) {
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

/** Each in a sentence of its own is too much for a device that offers none of many. */
function withoutInputs(deviceName: string, names: readonly string[]): string {
  return `${deviceName} does not offer ${names.map(name => `"${name}"`).join(', ')} at the moment.`;
}
