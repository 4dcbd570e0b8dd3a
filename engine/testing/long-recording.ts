import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { ProjectSys, type SessionResult } from 'engine/objects/zorbel';
import type { DatasetSys } from 'engine/protocol/types';
import { beginBlock, needRecorded } from './sample-into';
import { startEngine, type TestEngine } from './start-engine';

const kDay = 24 * 3600;
export const kLongChannels = 16;
export const kLongTicks = kDay * 1000;

const made = new Map<number, { folder: string; id: string }>();

/**
 * A recording with 16 channels at 1 kHz, made once for all benchmarks of a run. That of a day, unless less will do, takes 5.5 GB
 * and a minute.
 */
export async function openLongRecording({
  workerScript,
  seconds = kDay,
}: {
  workerScript?: URL;
  seconds?: number;
} = {}): Promise<{ engine: TestEngine; id: string; open: () => DatasetSys }> {
  const { folder, id } = made.get(seconds) ?? (await record(seconds));
  made.set(seconds, { folder, id });
  const engine = startEngine({ workerScript, folder });
  const project = new ProjectSys(folder);
  const open = () => {
    const { recording, errorMessage } = project.openRecordingSync(id);
    const dataset = recording?.getDatasetSys();
    if (!dataset) throw new Error(errorMessage);
    return dataset;
  };
  return { engine, id, open };
}

async function record(seconds: number): Promise<{ folder: string; id: string }> {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'long-recording-'));
  process.on('exit', () => fs.rmSync(folder, { recursive: true, force: true }));
  const engine = startEngine({ folder });
  const project = new ProjectSys(folder);
  const result = await new Promise<SessionResult>(done => project.createNewRecording((_, one) => one && done(one)));
  const dataset = result.recording?.getDatasetSys();
  if (!dataset) throw new Error(result.errorMessage);

  const channels = Array.from({ length: kLongChannels }, () => ({ value: () => 0 }));
  const writer = beginBlock(engine, dataset, channels);
  const minute = Float32Array.from(
    { length: 60_000 + kLongChannels * 100 },
    (_, i) => Math.sin(i / 159) + (i % 7) / 50,
  );
  for (let i = 0; i < seconds / 60; i++) {
    for (let channel = 0; channel < kLongChannels; channel++) {
      writer.append(channel, minute.subarray(channel * 100, channel * 100 + 60_000));
    }
    if (i % 10 === 9) engine.parts.files.writeSamples();
  }
  writer.end();
  await engine.settle();
  needRecorded(dataset, seconds * 1000, tick => minute[tick % 60_000]);
  await engine.stop();
  return { folder, id: result.id };
}
