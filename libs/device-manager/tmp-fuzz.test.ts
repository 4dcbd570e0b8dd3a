/*
 * Runs random device edits against a simulated engine, then undoes and redoes them all and
 * compares the state at each step with the one recorded on the way. Each seed gets its own engine,
 * recording and undo history. Findings are collected as text with the seed and the steps that led
 * there, and are printed at the end together with the counted console messages.
 */
import { startEngine } from 'engine/testing/start-engine';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { expect, test, vi } from 'vitest';
import { findHardware, newRecording } from './testing/recording-with-devices';

// Vitest lifts this above the imports, so the modules loaded there already get the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
vi.stubGlobal('window', {});
/**
 * The same seed gives the same row of numbers, so the choices of a reported seed can be repeated.
 * The mask keeps the seed within 31 bits and not negative.
 */
function rng(seed: number) { return () => { seed = (seed * 1103515245 + 12345) & 0x7fffffff; return seed / 0x7fffffff; }; }

test('fuzz', async () => {
  const warnings = new Map<string, number>();
  // Console output is swallowed and counted by its first 200 characters, so that a message that
  // repeats takes one line of the final report.
  for (const m of ['warn', 'error', 'trace'] as const) vi.spyOn(console, m).mockImplementation((...a) => { const k = `${m} ${a.map(String).join(' ').slice(0, 200)}`; warnings.set(k, (warnings.get(k) ?? 0) + 1); });
  const out: string[] = [];
  for (let seed = 1; seed <= 25 && out.length < 10; seed++) {
    const random = rng(seed * 7919);
    const pick = (n: number) => Math.floor(random() * n);
    const engine = startEngine();
    const hardware = await findHardware(engine);
    const recording = await newRecording(engine, hardware);
    const history = new UndoHistory();
    setProjectUndoHistory(history);
    const d = recording.deviceManager;
    // The indent of 1 puts each array item on a line of its own, which is what diff compares.
    const state = () => JSON.stringify({
      devices: d.deviceProxies.map(({ lastUsedPhysicalDeviceInfo: i, enabled, isPrimary, displayName, recordedSignalIndices }) => [i.serial, enabled, isPrimary, displayName, recordedSignalIndices.join()].join(' ')),
      signals: recording.dataset.signals.recorded.map(({ displayName, requestedName, subject, colorIndex, streamSettings }) => `${displayName}/${subject.name}/${(streamSettings?.settingsSys.unwrapOrUndefined() as any)?.samplesPerSec.value}`),
      multi: d.multiRate,
    }, undefined, 1);
    // states[i] is the state after i entries of the history, and states[0] the one before the
    // first edit. Undo and redo below rely on these indices, so a step should add one entry at
    // most.
    const states = [state()];
    const log: string[] = [];
    const serials = hardware.all.map(({ info }) => info.serial);
    for (let step = 0; step < 12; step++) {
      const n = d.deviceProxies.length;
      const id = n ? d.deviceProxies[pick(n)]!.id : undefined;
      const free = hardware.all.filter(({ info }) => !d.deviceProxies.some(p => p.lastUsedPhysicalDeviceInfo.serial === info.serial));
      const a = pick(10);
      let what = '';
      const before = history.actions.length;
      try {
        let p: any;
        // Takes one or two neighbours from a random start. With three free units and a start of 2,
        // only the last one is left, even if two were wanted.
        if (a <= 2 && free.length) { const list = free.slice(pick(free.length)).slice(0, 1 + pick(2)); what = `add ${list.map(x => x.info.serial)}`; p = d.uaAddDevices(list); }
        else if (a === 3 && id) { const h = hardware.all[pick(hardware.all.length)]!; what = `switch ${id.className}${id.indexInClass} to ${h.info.serial}`; p = d.uaSwitchHardwareForDevice(id, h.info); }
        else if (a === 4 && id) { what = `enable ${id.className}${id.indexInClass}`; p = d.uaSetDeviceEnabled(id, pick(2) === 1); }
        else if (a === 5 && id) { what = `primary ${id.className}${id.indexInClass}`; p = d.uaSetPrimaryDevice(id); }
        else if (a === 6) { what = 'clear'; p = d.uaClearAllDevices(); }
        else if (a === 7) { const m = pick(2) === 1; what = `multi ${m}`; p = d.uaApplyMultiRate(m); }
        else if (a === 8 && n) { const r = [100, 200, 400, 1000, 2000][pick(5)]!; what = `rate ${r}`; p = d.uaApplyAllSignalSamplingRate(r); }
        else if (a === 9 && recording.dataset.signals.recorded.length) { const s = recording.dataset.signals.recorded; what = 'rename'; p = s[pick(s.length)]!.uaSetSignalName(['A', 'B', 'ECG', ''][pick(4)]!); }
        else continue;
        log.push(what);
        let done = false;
        const q = Promise.resolve(p).finally(() => { done = true; });
        // Polls for up to 200 short timeouts instead of awaiting at once, so that an edit that
        // never settles becomes a finding and does not hang the test.
        for (let i = 0; i < 200 && !done; i++) await new Promise(r => setTimeout(r, 1));
        if (!done) { out.push(`seed ${seed} [${log.join('; ')}] does not end`); break; }
        // The promise has settled here; awaiting it brings a rejection to the catch below.
        await q;
      } catch (e) { out.push(`seed ${seed} [${log.join('; ')}] threw ${(e as Error).message}`); break; }
      await d.completeEffects(); await engine.settle();
      // An edit without a history entry may still have changed something, so the newest state is
      // replaced and the indices stay in line.
      if (history.actions.length > before) states.push(state()); else states[states.length - 1] = state();
    }
    // The space after the number matters: without it, seed 1 would also match a finding of seed
    // 12.
    if (out.length && out.at(-1)!.startsWith(`seed ${seed} `)) { continue; }
    const end = history.actions.length;
    const stored = seed % 2 === 0;
    const diff = (a: string, b: string) => { const [x, y] = [a.split('\n'), b.split('\n')]; return x.flatMap((l, i) => l === y[i] ? [] : [`${l.trim()} <> ${y[i]?.trim()}`]).slice(0, 4).join(' ; '); };
    try {
      // Undoing entry i must lead back to states[i - 1]. The first difference ends the loop, since
      // later ones would only follow from it.
      for (let i = end; i > 0; i--) {
        const act: any = history.nextUndo;
        await history.undo(); await d.completeEffects(); await engine.settle();
        if (state() !== states[i - 1]) { out.push(`seed ${seed} [${log.join('; ')}] undo of ${act?.longDescription} (${i}): ${diff(states[i - 1]!, state())}`); break; }
      }
      // Redo starts from the state that a full undo leaves, so it is tried only when undo gave no
      // finding.
      if (!out.at(-1)?.startsWith(`seed ${seed} `)) for (let i = 1; i <= end; i++) {
        await history.redo(); await d.completeEffects(); await engine.settle();
        if (state() !== states[i]) { out.push(`seed ${seed} [${log.join('; ')}] redo ${i}: ${diff(states[i]!, state())}`); break; }
      }
    } catch (e) { out.push(`seed ${seed} [${log.join('; ')}] undo/redo threw ${(e as Error).message}`); }
    void stored; void serials; void readSimpleUserAction; void writeUserAction; void PersistenceContextImpl; void expect;
    // The history is set globally, so it is taken away before the recording and its engine go.
    setProjectUndoHistory();
    await recording.dispose();
    await engine.stop();
  }
  console.log(out.join('\n') || 'ALL RIGHT');
  console.log([...warnings].slice(0, 20).map(([k, n]) => `${n}x ${k}`).join('\n'));
}, 120000);
