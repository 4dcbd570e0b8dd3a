import {
  kAddDeviceFile,
  kAdvanceClock,
  kCallUnitFunction,
  kCanSample,
  kChangePlan,
  kCheckDeviceFile,
  kFindRun,
  kPrepared,
  kReconnect,
  kReleaseSuspender,
  kSearchUnits,
  kSetRecordMode,
  kSetTestingFlags,
  kSimulate,
  kStartSampling,
  kStopSampling,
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
import { checkFile, PluginFiles } from './plugin-files';
import { Simulator } from './simulator';
import { UnitRack } from './unit-rack';

const kSearchTime = 500;

export interface Devices {
  readonly sampler: Sampler;
  /** Ends every run like a user's stop, then the plug-ins. */
  close(): void;
}

/** Units, device plug-ins and sampling runs. */
export function registerDevices(service: Service, stores: SamplingStores): Devices {
  const { clock, log } = service;
  const rack = new UnitRack(change => service.send(kUnitsChanged, change));
  const sampler = new Sampler(service, stores, rack);
  const plugins = new PluginFiles(rack, log);
  const simulator = new Simulator(clock, rack, sampler, (serial, data) => service.send(kUnitMessage, { serial, data }));
  /** A search waits for the plug-ins that it was told of before, since they bring classes. */
  let loading = Promise.resolve();

  service.answer(kSearchUnits, async ({ classNames }) => {
    await Promise.all([loading, new Promise<void>(resolve => clock.after(kSearchTime, resolve))]);
    return rack.search(classNames, service.disabledClasses);
  });
  service.answer(kReconnect, ({ serials, rescan }) => {
    if (rescan) rack.search([], service.disabledClasses);
    // Finds out which of them hang.
    for (const serial of serials) rack.find(serial)?.trouble();
    return { units: rack.states(rescan ? rack.knownSerials() : serials) };
  });
  service.answer(kCanSample, ({ group, serials }) => sampler.canStart(group, serials));

  service.answer(kStreamAction, ({ serial, input, type, value, range }) => {
    const unit = rack.get(serial);
    unit.act(input, type, value, range);
    return { unit: unit.state };
  });
  service.answer(kCallUnitFunction, ({ serial, name, json, checkExistsOnly }) =>
    rack.get(serial).callFunction(name, json, checkExistsOnly),
  );

  service.take(kSetTestingFlags, ({ toSet, toReset }) => rack.setTestingFlags(toSet, toReset));
  service.take(kAddDeviceFile, ({ path }) => {
    const scripts = service.trustedScripts(path);
    if (scripts) loading = loading.then(() => plugins.add(path, scripts));
    else log(`${path} is not trusted.`);
  });
  service.answer(kCheckDeviceFile, ({ path }) => ({ resultOfCheck: checkFile(path) }));

  service.answer(kStartSampling, request => sampler.start(request));
  service.answer(kStopSampling, ({ store }) => sampler.stop(store));
  service.take(kPrepared, ({ store }) => sampler.run(store)?.prepared());
  service.take(kReleaseSuspender, ({ store, suspender, allowSampling }) =>
    sampler.run(store)?.releaseSuspender(suspender, allowSampling),
  );
  service.take(kSetRecordMode, ({ store, recordMode }) => sampler.run(store)?.setRecordMode(recordMode));
  service.take(kChangePlan, ({ store, plan }) => sampler.run(store)?.changePlan(plan));
  service.answer(kFindRun, ({ store }) => {
    const run = sampler.run(store);
    return run ? { isSampling: run.isSampling, recordMode: run.mode, outputs: run.outputs.states } : null;
  });

  service.answer(kStimulate, stimulation => stimulate(rack, sampler, stimulation));

  service.answer(kWait, ({ milliseconds }) => new Promise(resolve => clock.after(milliseconds, () => resolve(null))));
  service.answer(kSimulate, simulation => simulator.run(simulation));
  service.answer(kAdvanceClock, ({ seconds }) => clock.advance(seconds).then(() => null));

  return {
    sampler,
    close: () => {
      sampler.stopAll();
      plugins.stop();
    },
  };
}
