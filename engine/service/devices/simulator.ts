/*
 * Plays the part of hardware on request: it attaches units, unplugs them, makes them fail and
 * raises their messages, and it also sets the clock. A request enters through run, which handles
 * those about the clock, a store or a new unit itself and passes the rest to change with the unit
 * looked up in the rack. What happens to a unit goes to the sampling run that uses it, if there is
 * one; otherwise it is told through the rack or tellMessage.
 */
import type { Simulation } from 'engine/devices/messages';
import { AlertTypes, SysEventType } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { DeviceMessage } from 'engine/protocol/event-data';
import type { Clock } from 'engine/service/clock';
import { alertOf, outputAlert } from '../sampling/device-events';
import type { Sampler } from '../sampling/sampler';
import { parseModel } from './plugin-model';
import type { Fault, Unit } from './unit';
import type { UnitRack } from './unit-rack';

/**
 * The names that fail lets through. They arrive as plain text, so this list is what makes the cast
 * to Fault there hold.
 */
const kFaults: readonly string[] = ['hang', 'start', 'capabilities', 'in use', 'device error', 'stream action'];
/** How long a page may take to stop a run that has lost samples. */
const kOverflowPatience = 5000;

/** Makes happen what otherwise happens to hardware: for tests and the developer menu. */
export class Simulator {
  /**
   * Counts attempts, not units: it also goes up when the model brings its own serial or is
   * refused. If the first model is called "X1", the next one without a serial becomes SIM-2.
   */
  private lastAttached = 0;

  constructor(
    private readonly clock: Clock,
    private readonly rack: UnitRack,
    private readonly sampler: Sampler,
    /** An event 9 of a unit that no run uses. */
    private readonly tellMessage: (serial: string, data: DeviceMessage) => void,
  ) {}

  /** Answers the serial of an attached unit, the clock's speed, else ''. */
  run(simulation: Simulation): string {
    switch (simulation.do) {
      case 'attach':
        return this.attach(simulation.model);
      case 'new block':
        this.sampler.run(simulation.store)?.startNewBlock(simulation.recordFlags);
        return '';
      case 'speed':
        // Without a speed the request only asks: the answer is the speed in force after any
        // change.
        if (simulation.speed !== undefined) this.clock.speed = simulation.speed;
        return String(this.clock.speed);
      case 'start time':
        this.clock.setUtc(simulation.utc);
        return '';
      case 'stimulator log':
        return JSON.stringify(this.rack.get(simulation.serial).stimulations);
      default:
        this.change(this.rack.get(simulation.serial), simulation);
        return '';
    }
  }

  private attach(model: unknown): string {
    // The model is spread last, so its fields win over the defaults. A model of { inputs: [{ name:
    // 'C3' }] } becomes "Test unit" SIM-1 with one input of kind inputAmp, no outputs and no
    // digital inputs, the latter three filled in by parseModel.
    const record = { serial: `SIM-${++this.lastAttached}`, modelName: 'Test unit', inputs: [], ...(model as object) };
    const { className = 'QuellanClass', classGuid = '' } = record as { className?: string; classGuid?: string };
    // A text here is the description of what is wrong with the model, and nothing has been added
    // to the rack yet.
    const read = parseModel(record, className, classGuid);
    if (typeof read === 'string') throw new ZorbelError(read, 'MODEL');
    return this.rack.add({ ...read, isSimulated: true }).serial;
  }

  private change(unit: Unit, simulation: Extract<Simulation, { serial: string }>): void {
    switch (simulation.do) {
      case 'detach':
        // Unplugged while still on the rack, so that a run using it loses contact before the unit
        // is gone.
        this.plug(unit, false);
        this.rack.remove(unit.serial);
        return;
      case 'unplug':
        this.plug(unit, false);
        return;
      case 'replug':
        this.plug(unit, true);
        return;
      case 'front end':
        unit.plugFrontEnd(simulation.input, simulation.type);
        this.rack.changed(unit, 'front end');
        return;
      case 'fail':
        this.fail(unit, simulation.what, simulation.text);
        return;
      case 'alert':
        this.alert(unit, simulation.flags, simulation.outputIndex);
        return;
      case 'suspend next start':
        unit.question = simulation.message;
        return;
      case 'message':
        this.tell(unit, simulation.data as object as DeviceMessage);
        return;
    }
  }

  private plug(unit: Unit, isPresent: boolean): void {
    // Repeating a state raises no second event: to detach a unit that was already unplugged just
    // removes it.
    if (unit.state.isPresent === isPresent) return;
    const run = this.sampler.runOf(unit);
    unit.plug(isPresent);
    if (!run) {
      this.rack.changed(unit, isPresent ? 'plugged' : 'unplugged');
      return;
    }
    // The dataset sampled into is told from here, so that these events stand before those that end the run.
    this.rack.changed(unit, 'unplugged', [run.store.number]);
    // Two events of one type: the first carries no data, the second names the channels that the
    // unit feeds in this run.
    run.store.raise(SysEventType.kOnInputHardwareChanged);
    const channelIds = run.channelIdsOf(unit);
    run.store.raise(SysEventType.kOnInputHardwareChanged, { type: 'signals data', channelIds });
    run.loseContact(unit);
  }

  private fail(unit: Unit, fault: string | undefined, text: string | undefined): void {
    // Checked before the unit is touched, so an unknown name leaves it as it was. No fault at all
    // passes and is handed on as undefined.
    if (fault !== undefined && !kFaults.includes(fault))
      throw new ZorbelError(`No device fails by "${fault}".`, 'FAULT');
    unit.fail(fault as Fault | undefined, text);
    this.rack.changed(unit);
    // Of these faults only a hang makes the run lose contact right here; the others are left with
    // the unit.
    if (fault === 'hang') this.sampler.runOf(unit)?.loseContact(unit);
  }

  private alert(unit: Unit, alertFlags: number, outputIndex: number | undefined): void {
    const run = this.sampler.runOf(unit);
    // Compared with undefined, since output 0 is a real output and must not be taken for an alert
    // of the whole unit.
    if (outputIndex === undefined) this.tell(unit, alertOf(unit, alertFlags));
    else if (run) run.raiseOutputAlert(unit, alertFlags, outputIndex);
    else this.tellMessage(unit.serial, outputAlert(unit, alertFlags, outputIndex));
    // Holds only when the overflow is the sole flag, and only for a unit in a run.
    if (alertFlags === AlertTypes.kUSBSampleBufferOverflow && run) {
      this.clock.after(kOverflowPatience, () => {
        // In those five seconds the run may have been stopped and another begun with the same
        // unit. Comparing the runs keeps the timer from stopping the new one.
        if (this.sampler.runOf(unit) === run) run.stop();
      });
    }
  }

  private tell(unit: Unit, data: DeviceMessage): void {
    const run = this.sampler.runOf(unit);
    if (run) run.raiseDeviceEvent(unit, data);
    else this.tellMessage(unit.serial, data);
  }
}
