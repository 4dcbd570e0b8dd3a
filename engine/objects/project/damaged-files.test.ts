import fs from 'node:fs';
import path from 'node:path';
import { ProjectSys } from 'engine/objects/zorbel';
import type { SessionResult } from 'engine/protocol/types';
import { damageFile } from 'engine/testing/damage-file';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { makeRandom } from 'libs/varn-testing/make-random';
import { expect, test } from 'vitest';

/** VARNEL_DAMAGES asks for more, VARNEL_SEED for others, VARNEL_NOTES for a file that names the one at work. */
const numDamages = Number(process.env.VARNEL_DAMAGES ?? 200);
const firstSeed = Number(process.env.VARNEL_SEED ?? 1);
const note = (text: string) => process.env.VARNEL_NOTES && fs.appendFileSync(process.env.VARNEL_NOTES, text);

const kRamp = [{ value: (sample: number) => sample }, { value: () => 1, samplesPerTick: 0.1 }];
const kId = 'Recordings/Recording 1.vtxrec';

/** What a window asks of a recording before it shows it. */
async function read({ recording, rootStorage }: SessionResult): Promise<void> {
  const dataset = recording?.getDatasetSys();
  if (!dataset || !rootStorage) throw new Error('There is no dataset.');
  for (let block = 0; block < dataset.numberOfBlocksSys; block++) {
    const ticks = dataset.getBlockLengthTicks(block);
    for (const id of ['0', '1']) {
      dataset.getSignalValue(0, id, block, ticks - 1);
      await new Promise(done => dataset.dataCalculation('', id, block, 0, block, ticks, done));
      await new Promise(done => dataset.findYDataRangeSys(id, block, 0, block, ticks, 0, done));
    }
  }
  dataset.getAllAnnotations();
  for (const name of ['snapshot', 'incremental']) rootStorage.openStream(name).readFileSync('utf8');
}

test('damaged recordings are opened or refused at once, with their names', async () => {
  const engine = startEngine();
  const project = new ProjectSys(engine.folder);
  const made = await new Promise<SessionResult>(resolve => project.createNewRecording((_, one) => one && resolve(one)));
  const dataset = made.recording?.getDatasetSys();
  if (!dataset) throw new Error(made.errorMessage);
  await recordBlock(engine, dataset, kRamp, 90_000);
  await recordBlock(engine, dataset, kRamp, 3000);
  dataset.deleteDataSys('d', 0, 20, 0, 50);
  made.rootStorage?.openStream('incremental').writeFile('{"a":1}\n', null, () => {});
  made.rootStorage?.openStream('snapshot').writeFile('{"state":{"a":1}}', null, () => {});
  await engine.settle();
  made.rootStorage?.commit();
  await engine.settle();
  const file = path.join(engine.folder, kId);
  const whole = fs.readFileSync(file);

  const outcomes = { opened: 0, refused: 0 };
  const troubles: string[] = [];
  const complain = (trouble: string) => {
    troubles.push(trouble);
    note(`TROUBLE ${trouble}\n`);
  };
  for (let seed = firstSeed; seed < firstSeed + numDamages; seed++) {
    const folder = path.join(engine.folder, String(seed));
    fs.mkdirSync(path.join(folder, 'Recordings'), { recursive: true });
    const damaged = path.join(folder, kId);
    fs.writeFileSync(damaged, whole);
    const damage = `${seed}, ${damageFile(damaged, makeRandom(seed))}`;
    note(`${damage}\n`);
    const start = process.cpuUsage();
    const opened = new ProjectSys(folder).openRecordingSync(kId);
    try {
      if (opened.type === 'SESSION_CREATED') await read(opened);
      else if (!opened.errorMessage?.includes(damaged)) complain(`${damage}: ${opened.errorMessage}`);
      outcomes[opened.type === 'SESSION_CREATED' ? 'opened' : 'refused']++;
    } catch (error) {
      if (!String(error).includes(damaged)) complain(`${damage}: ${error}`);
      outcomes.refused++;
    }
    opened.recording?.release();
    opened.rootStorage?.release();
    await engine.settle();
    const { user, system } = process.cpuUsage(start);
    if (user + system > 1e6) complain(`${damage} took ${(user + system) / 1e6} seconds`);
    fs.rmSync(folder, { recursive: true, force: true });
  }
  note(`${JSON.stringify(outcomes)}\n`);
  expect(troubles).toEqual([]);
  expect(Math.min(outcomes.opened, outcomes.refused)).toBeGreaterThan(0);
  await engine.stop();
});
