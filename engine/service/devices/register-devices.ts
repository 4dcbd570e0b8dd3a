/*
 * Builds the rack of units, the sampler, the device plug-ins and the simulator around one service,
 * and binds the service's device messages to them. The rack comes first because the other three
 * are given it. News flows back through callbacks: changes of units go out with service.send,
 * while trouble with a plug-in's unit goes to the run that uses it. Handlers find their target by
 * serial in the rack or by store in the sampler.
 */
import {
  kAddDeviceFile,
  kAdvanceClock,
  kCallUnitFunction,
  kCanSample,
  kChangePlan,
  kCheckDeviceFile,
  kFindPlace,
  kFindRun,
  kFindRuns,
  kPrepared,
  kReconnect,
  kReleaseSuspender,
  kSearchUnits,
  kSetRecordMode,
  kSetScheduledBlock,
  kSetTestingFlags,
  kSimulate,
  kStartSampling,
  kStopSampling,
  kStopUnshownStimuli,
  kStreamAction,
  kUnitMessage,
  kUnitsChanged,
  kWait,
} from 'engine/devices/messages';
import { kStimulate } from 'engine/devices/stimulus-messages';
import type { SamplingStores } from 'engine/service/samples/block-writer';
import type { Service } from 'engine/service/service';
import { Sampler } from '../sampling/sampler';
import { stimulate } from '../stimulator/stimulate';
import { DevicePlugins } from './device-plugins';
import { checkFile } from './plugin-files';
import { Simulator } from './simulator';
import { UnitRack } from './unit-rack';

/**
 * In milliseconds of the service's clock: the least time that a search takes, even when the
 * plug-ins have finished sooner.
 */
const kSearchTime = 500;

export interface Devices {
  readonly sampler: Sampler;
  /** Ends every run like a user's stop, then the plug-ins. */
  close(): void;
}

/** Units, device plug-ins and sampling runs. */
export function registerDevices(service: Service, stores: SamplingStores): Devices {
  const { clock } = service;
  const rack = new UnitRack(change => service.send(kUnitsChanged, change));
  const sampler = new Sampler(service, stores, rack);
  const plugins = new DevicePlugins(service, {
    rack,
    notes: service.notes,
    // A unit that no run uses has no gap to tell of, so the text goes nowhere then. The same holds
    // for onLost.
    onTrouble: (unit, text) => sampler.runOf(unit)?.tellOfGap(unit, text),
    onLost: (unit, text) => sampler.runOf(unit)?.lose(unit, text),
  });
  const simulator = new Simulator(clock, rack, sampler, (serial, data) => service.send(kUnitMessage, { serial, data }));

  service.onPageGone(() => rack.endPreviews());
  service.answer(kSearchUnits, async ({ classNames }) => {
    // Both must be over before the rack is read, so whichever takes longer sets the time of the
    // answer. If the plug-in search rejects, the rack is not searched and the answer fails.
    await Promise.all([plugins.search(), new Promise<void>(resolve => clock.after(kSearchTime, resolve))]);
    return rack.search(classNames, service.disabledClasses);
  });
  service.answer(kReconnect, ({ serials, rescan }) => {
    if (rescan) rack.search([], service.disabledClasses);
    // Finds out which of them hang.
    for (const serial of serials) rack.find(serial)?.trouble();
    // After a rescan the answer covers the serials that the rack knows, not just those asked for.
    // The states are read last, so that they show what the checks above have found.
    return { units: rack.states(rescan ? rack.knownSerials() : serials) };
  });
  service.answer(kCanSample, ({ group, serials }) => sampler.canStart(group, serials));

  service.answer(kStreamAction, ({ serial, input, type }) => {
    // The action comes before the level is read, so the answer tells the level after it. Without a
    // run, or when the run has no level for this input, the unit's resting level stands in.
    const unit = rack.get(serial);
    unit.act(input, type);
    return { unit: unit.state, level: sampler.runOf(unit)?.levelOf(unit, input) ?? unit.restingLevel(input) };
  });
  service.answer(kCallUnitFunction, ({ serial, name, json, checkExistsOnly }) =>
    rack.get(serial).callFunction(name, json, checkExistsOnly),
  );

  service.take(kSetTestingFlags, ({ toSet, toReset }) => rack.setTestingFlags(toSet, toReset));
  service.answer(kAddDeviceFile, async ({ path }) => ({ problems: await plugins.run(path) }));
  // Compares contents by SHA-256, not names: a renamed copy of a shipped plug-in still gives 0,
  // one with a single changed byte gives 2.
  service.answer(kCheckDeviceFile, ({ path }) => ({ resultOfCheck: checkFile(path) }));

  service.answer(kStartSampling, request => sampler.start(request));
  service.answer(kStopSampling, ({ store }) => sampler.stop(store));
  // A message may come when its store has no run; it then does nothing. The same goes for the
  // other messages below that use the run with "?.".
  service.take(kPrepared, ({ store }) => sampler.run(store)?.prepared());
  service.take(kReleaseSuspender, ({ store, suspender, allowSampling }) =>
    sampler.run(store)?.releaseSuspender(suspender, allowSampling),
  );
  service.take(kSetRecordMode, ({ store, recordMode }) => sampler.run(store)?.setRecordMode(recordMode));
  service.take(kChangePlan, ({ store, plan }) => sampler.run(store)?.changePlan(plan));
  service.answer(kFindRun, ({ store }) => {
    const run = sampler.run(store);
    queueMicrotask(() => run?.outputs.tellAlerts()); // behind the answer
    return run ? { isSampling: run.isSampling, outputs: run.outputs.states, planned: run.outputs.planned } : null;
  });
  // Null stands both for a store without a run and for a date that the run has no place for.
  service.answer(kFindPlace, ({ store, date }) => sampler.run(store)?.placeOf(clock.since(date)) ?? null);
  service.take(kSetScheduledBlock, block => sampler.setScheduledBlock(block));
  service.answer(kFindRuns, () => sampler.findRuns());
  service.answer(kStopUnshownStimuli, ({ shown }) => ({ files: sampler.stopUnshownStimuli(shown) }));

  service.answer(kStimulate, stimulation => stimulate(rack, sampler, stimulation));

  service.answer(kWait, ({ milliseconds }) => new Promise(resolve => clock.after(milliseconds, () => resolve(null))));
  service.answer(kSimulate, simulation => simulator.run(simulation));
  service.answer(kAdvanceClock, ({ seconds }) => clock.advance(seconds).then(() => null));

  return {
    sampler,
    close: () => {
      // Runs end first: a plug-in thread that has ended gives only gaps, which would otherwise get
      // into runs still open.
      sampler.stopAll();
      plugins.stop();
    },
  };
}
