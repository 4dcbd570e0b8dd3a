import { isDeepStrictEqual } from 'node:util';
import { namesakesBefore } from 'engine/devices/device-model';
import { ZorbelError } from 'engine/protocol/error';
import type { WorkNotes } from '../work-notes';
import type { PluginClass, PluginDevice } from './plugin-memory';
import { parsePluginModel, unknownFields } from './plugin-model';
import { PluginThread } from './plugin-thread';
import type { Unit, UnitDriver } from './unit';
import type { UnitRack } from './unit-rack';

/** Seconds without a failure after which the next one is news. Texts may differ from sample to sample. */
const kCalm = 60;

/** What a plug-in needs of the engine. */
export interface PluginHome {
  readonly rack: UnitRack;
  readonly notes: WorkNotes;
  /** The user is told what a unit has done wrong while it samples. */
  onTrouble(unit: Unit, text: string): void;
  /** There will be no more samples, unless somebody starts the plug-in again. */
  onLost(unit: Unit, text: string): void;
}

type Life =
  | { readonly state: 'loading' }
  | { readonly state: 'running' }
  /** Of itself, or because it did not answer. */
  | { readonly state: 'ended'; readonly why: string };

/**
 * One device plug-in, as long as the engine lives: its texts, its thread, how that is, and its units. These stay when the
 * thread ends, and say why they do not answer; what they cannot give meanwhile is a gap.
 */
export class DevicePlugin {
  private scripts: ReadonlyMap<string, string> = new Map();
  /** Those that the thread began with. */
  private runs: ReadonlyMap<string, string> | undefined;
  private thread: PluginThread | undefined;
  private life: Life = { state: 'loading' };
  private units = new Map<string, Unit>();
  /** What its thread offers now. */
  private classes: readonly PluginClass[] = [];
  /** When the samples of a unit last failed, in seconds of its run. */
  private readonly failedAt = new Map<string, number>();
  /** Until it has said what is connected, or cannot. */
  private looking: Promise<void> | undefined;
  /** What its author should know of the last loading. */
  problems: readonly string[] = [];

  constructor(
    private readonly file: string,
    private readonly program: URL,
    private readonly home: PluginHome,
  ) {}

  /**
   * Runs these texts from now on; nothing happens when it does so already. What has changed does not take over while a unit
   * samples, but as soon as none does any more.
   */
  async run(scripts: ReadonlyMap<string, string>): Promise<void> {
    this.scripts = scripts;
    if ((this.life.state === 'ended' || this.isOutdated) && !this.isSampling) await this.start();
    else await this.looking;
  }

  /**
   * Finds what has been connected or switched on since, and starts one again that had units and has ended. One that samples
   * is left in peace: it may open its connection anew when it is asked.
   */
  async search(): Promise<void> {
    if (this.life.state === 'ended') {
      if (this.units.size > 0) await this.start();
    } else if (this.looking || this.isSampling) await this.looking;
    else await this.look(() => this.thread);
  }

  stop(): void {
    const { thread } = this;
    this.thread = undefined;
    thread?.stop();
  }

  private get isSampling(): boolean {
    return [...this.units.values()].some(unit => unit.state.sampledBy);
  }

  private get isOutdated(): boolean {
    return !isDeepStrictEqual(this.scripts, this.runs);
  }

  private start(): Promise<void> {
    this.stop();
    this.live({ state: 'loading' });
    this.runs = this.scripts;
    return this.look(() => {
      const thread: PluginThread = new PluginThread(this.program, this.file, this.scripts, why => {
        if (thread === this.thread) this.ended(why);
      });
      this.thread = thread;
      return thread;
    });
  }

  private look(getThread: () => PluginThread | undefined): Promise<void> {
    const looking = this.find(getThread).finally(() => {
      if (this.looking === looking) this.looking = undefined;
    });
    this.looking = looking;
    return looking;
  }

  private async find(getThread: () => PluginThread | undefined): Promise<void> {
    let thread: PluginThread | undefined;
    try {
      const isOver = this.home.notes.begin(JSON.stringify([...this.scripts]));
      thread = getThread();
      await thread?.search().finally(isOver);
      const classes = (await thread?.found()) ?? [];
      // Another one runs by now.
      if (thread !== this.thread) return;
      this.classes = classes;
      // A recording that has begun meanwhile must not lose what was not found this time.
      if (this.life.state === 'loading' || !this.isSampling) this.take();
    } catch (error) {
      if (thread !== this.thread) return;
      const why = error instanceof Error ? error.message : String(error);
      this.problems = [why];
      if (!thread) this.ended(why);
    }
    if (this.life.state === 'loading') this.live({ state: 'running' });
  }

  private take(): void {
    const { rack } = this.home;
    const before = this.units;
    this.units = new Map();
    this.problems = this.classes.flatMap(({ className, classGuid, devices }) => {
      rack.addClass(className);
      return devices.flatMap(device => this.takeDevice(device, className, classGuid, before));
    });
    for (const [serial, unit] of before) {
      if (this.units.has(serial)) continue;
      unit.plug(false);
      rack.changed(unit, 'unplugged');
      rack.remove(serial);
      this.home.onLost(unit, 'Its plug-in does not offer it any more.');
    }
  }

  /** Answers what is wrong with it. */
  private takeDevice(
    { model, canSample }: PluginDevice,
    className: string,
    classGuid: string,
    before: ReadonlyMap<string, Unit>,
  ): string[] {
    const read = parsePluginModel(model, className, classGuid);
    if (typeof read === 'string') return [`${className}: ${read}`];
    const { rack } = this.home;
    const { serial, modelName, inputs } = read;
    const known = rack.find(serial);
    if (known && known !== before.get(serial)) {
      return [
        `${modelName}: another device has the serial number "${serial}" already. If that is this plug-in under its former name, start the program again.`,
      ];
    }
    // One that samples goes on with the new thread.
    const stays = known && (known.state.sampledBy || isDeepStrictEqual(known.state.model, read));
    this.units.set(serial, stays ? known : rack.add(read, this.driver(serial)));
    const problems = unknownFields(model).map(field => `${modelName}: "${field}" is not known and has no effect.`);
    if (inputs.length > 0 && !canSample) problems.push(`${modelName}: there is no function sample() for its inputs.`);
    return problems;
  }

  private driver(serial: string): UnitDriver {
    return {
      trouble: () => this.trouble,
      isLate: () => this.thread?.isLate ?? false,
      source: (input, samplesPerSec) => ({
        fill: (out, count, firstSample) => this.fill(serial, input, out.subarray(0, count), firstSample, samplesPerSec),
      }),
      callFunction: (name, json, checkExistsOnly) => this.call(serial, name, json, checkExistsOnly),
      letGo: () => this.catchUp(),
    };
  }

  /** Takes over what had to wait for the end of sampling. */
  private catchUp(): void {
    if (this.isSampling) return;
    if (this.isOutdated) void this.start();
    else this.take();
  }

  private fill(serial: string, input: number, out: Float32Array, firstSample: number, samplesPerSec: number): void {
    const { thread } = this;
    if (this.life.state !== 'running' || !thread) {
      out.fill(Number.NaN);
      return;
    }
    const unit = this.units.get(serial);
    const { inputs = [] } = unit?.state.model ?? {};
    const { name = '', kind = 'inputAmp' } = inputs[input] ?? {};
    const wanted = { name, kind, namesakes: namesakesBefore(inputs, input) };
    const failure = thread.fill(serial, wanted, out, firstSample, samplesPerSec);
    // When the thread has ended, that was told. Who asks for a single sample sees that there is none.
    if (failure === undefined || this.trouble || !unit?.state.sampledBy) return;
    const seconds = firstSample / samplesPerSec;
    const { deviceError } = unit.state;
    const isNews = deviceError === '' || seconds - (this.failedAt.get(serial) ?? 0) > kCalm;
    this.failedAt.set(serial, seconds);
    if (deviceError === failure) return;
    unit.state.deviceError = failure;
    this.home.rack.changed(unit);
    if (isNews) this.home.onTrouble(unit, failure);
  }

  private async call(serial: string, name: string, json: string, checkExistsOnly: boolean): Promise<string> {
    const { thread } = this;
    const reopens = name === 'reopen' && !checkExistsOnly;
    // Who wants it back does not wait for one that hangs.
    if (this.life.state !== 'ended' && thread && !(reopens && thread.isLate)) {
      const answer = await thread.call(serial, name, json, checkExistsOnly);
      // What went wrong in samples before is over.
      if (reopens) this.live(this.life);
      return answer;
    }
    if (name !== 'reopen') throw new ZorbelError(this.trouble, 'DEVICE');
    if (reopens) await this.start();
    return JSON.stringify({ connectionError: this.trouble !== '', deviceError: this.trouble });
  }

  /** Why there are no samples; '' when there are. */
  private get trouble(): string {
    const { life } = this;
    if (life.state === 'running') return '';
    if (life.state === 'loading') return 'The plug-in of the device is being loaded.';
    const why = /[.!?]$/.test(life.why) ? life.why : `${life.why}.`;
    return `The plug-in of the device does not run. ${why} Refresh the connection of the device to start it again.`;
  }

  private ended(why: string): void {
    this.live({ state: 'ended', why });
    // Perhaps in the middle of a stretch of samples.
    queueMicrotask(() => {
      for (const unit of this.units.values()) this.home.onLost(unit, this.trouble);
    });
  }

  private live(life: Life): void {
    this.life = life;
    for (const unit of this.units.values()) {
      if (unit.state.deviceError === this.trouble) continue;
      unit.state.deviceError = this.trouble;
      this.home.rack.changed(unit);
    }
  }
}
