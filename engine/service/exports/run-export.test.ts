import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type ExportedBlock, ExportFormat } from 'engine/protocol/export-messages';
import { type Dataset, File, type Group } from 'h5wasm/node';
import { afterAll, expect, test, vi } from 'vitest';
import type { SampleAccess } from '../workers/work';
import { runExport } from './run-export';

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'exports-'));
afterAll(() => fs.rmSync(folder, { recursive: true }));

test('positions late in a long recording are right in HDF5', async () => {
  const target = path.join(folder, 'long.HDF5');
  const signal = { samplesPerSec: 1e5, startsAt: 0, factor: 1, offset: 0 } as ExportedBlock['channels'][0]['signal'];
  const block: ExportedBlock = {
    index: 0,
    startUtc: 0,
    zoneMinutes: 0,
    secsPerTick: 1e-5,
    from: 3e9,
    to: 3e9 + 2,
    channels: [{ name: 'ECG', subject: '', unit: 'µV', signal }],
    comments: [],
  };
  const sections = [{ recording: 'Rat 1', name: 'Rat 1', blocks: [block] }];
  await runExport({ path: target, format: ExportFormat.kHdf5, sections }, {} as SampleAccess, () => {});
  // A short stretch takes no more room than it needs.
  expect(fs.statSync(target).size).toBeLessThan(20_000);
  const file = new File(target, 'r');
  const { attrs, shape } = file.get('Rat 1/Block 1/ECG') as Dataset;
  expect([shape, attrs['first tick']?.value, attrs.unit?.value]).toEqual([[2], 3e9, 'µV']);
  file.close();
  fs.rmSync(target);
});

test('regions of several recordings are called after these as well', async () => {
  const region = (recording: string, name: string) => ({ recording, name, blocks: [] });
  const names = async (sections: ReturnType<typeof region>[]) => {
    const target = path.join(folder, 'regions.HDF5');
    await runExport({ path: target, format: ExportFormat.kHdf5, sections }, {} as SampleAccess, () => {});
    const file = new File(target, 'r');
    const found = file.keys().map(key => [key, (file.get(key) as Group).attrs.name?.value]);
    file.close();
    fs.rmSync(target);
    return found;
  };
  const [rest, again, other] = [region('Rat 1', 'Rest'), region('Rat 1', 'Rest'), region('Rat 2', 'Rest')];
  expect(await names([rest, again, other])).toEqual([
    ['Rat 1 - Rest', 'Rest'],
    ['Rat 1 - Rest (1)', 'Rest'],
    ['Rat 2 - Rest', 'Rest'],
  ]);
  expect(await names([rest, again])).toEqual([
    ['Rest', 'Rest'],
    ['Rest (1)', 'Rest'],
  ]);
});

test('signals of one name are told apart by their subjects, also where there is only one of them', async () => {
  const signal = { samplesPerSec: 1, startsAt: 0, factor: 1, offset: 0 } as ExportedBlock['channels'][0]['signal'];
  const blocks = [['ECG/1', 'ECG (1)/1', 'ECG/2', 'Flow/2'], ['ECG/2']].map((signals, index) => {
    const channels = signals.map(text => {
      const [name = '', subject = ''] = text.split('/');
      return { name, subject, unit: 'mV', signal };
    });
    return { index, startUtc: 0, zoneMinutes: 0, secsPerTick: 1, from: 0, to: 1, comments: [], channels };
  });
  const sections = [{ recording: 'Rats', name: 'Rats', blocks }];
  const expected = [['ECG (subject 1)', 'ECG (1)', 'ECG (subject 2)', 'Flow'], ['ECG (subject 2)']];

  const text = await runExport({ format: ExportFormat.kText, sections }, {} as SampleAccess, () => {});
  const headers = text.split('\n').filter(line => line.startsWith('Time (s)'));
  expect(headers.map(line => line.split('\t').slice(1, -1))).toEqual(expected);
  const target = path.join(folder, 'subjects.HDF5');
  await runExport({ path: target, format: ExportFormat.kHdf5, sections }, {} as SampleAccess, () => {});
  const file = new File(target, 'r');
  expect([1, 2].map(block => (file.get(`Rats/Block ${block}`) as Group).keys())).toEqual(expected);
  file.close();
  fs.rmSync(target);
});

test('whatever a mark or a signal is called, others find each row and each cell again', async () => {
  const names = ['"', '"open', 'he said "hi"', "it's", 'a,b; c'];
  const samples = names.map((_, i) => i / 2);
  const read: SampleAccess['read'] = (_, first, into) => into.set(samples.slice(first, first + into.length));
  const signal = { samplesPerSec: 1, startsAt: 0, factor: 1, offset: 0, piece: {} };
  const comments = [...names.map((text, tick) => ({ tick, text })), { tick: 4, text: '"\tlate\nmark"' }];
  const channels = [{ name: 'The "good" ECG', subject: '', unit: '"', signal }];
  const block = {
    index: 0,
    startUtc: 0,
    zoneMinutes: 0,
    secsPerTick: 1,
    from: 0,
    to: names.length,
    channels,
    comments,
  };
  const sections = [{ recording: 'Rat 1', name: '"Rat 1', blocks: [block as unknown as ExportedBlock] }];
  const text = await runExport({ format: ExportFormat.kText, sections }, { read } as SampleAccess, () => {});
  const [name, , ...lines] = text.trimEnd().split('\n');
  expect([name, ...lines]).toEqual([
    'Name\t"""Rat 1"\tBlock 1',
    'Units\t""""',
    'Time (s)\t"The ""good"" ECG"\tComments',
    '0\t0\t""""',
    '1\t0.5\t"""open"',
    '2\t1\t"he said ""hi"""',
    "3\t1.5\tit's",
    '4\t2\t"a,b; c; "" late mark"""',
  ]);
});

test('HDF5 holds every sample of what is written in one piece, in several, and of nothing', async () => {
  const target = path.join(folder, 'pieces.HDF5');
  const read: SampleAccess['read'] = (_, first, into) => {
    for (let i = 0; i < into.length; i++) into[i] = first + i;
  };
  const signal = { samplesPerSec: 1000, startsAt: 0, factor: 1, offset: 0, piece: {} };
  const lengths = [0, 5, 2_500_001];
  const blocks = lengths.map(to => {
    const channels = [{ name: 'ECG', subject: '', unit: 'mV', signal }];
    return { index: to, startUtc: 0, zoneMinutes: 0, secsPerTick: 0.001, from: 0, to, comments: [], channels };
  }) as unknown as ExportedBlock[];
  const sections = [{ recording: 'Rat 1', name: 'Rat 1', blocks }];
  await runExport({ path: target, format: ExportFormat.kHdf5, sections }, { read } as SampleAccess, () => {});
  expect(fs.statSync(target).size).toBeLessThan(4 * 2_600_000);
  const file = new File(target, 'r');
  for (const length of lengths) {
    const values = (file.get(`Rat 1/Block ${length + 1}/ECG`) as Dataset).value as Float32Array;
    expect([values.length, values.findIndex((value, i) => value !== i)]).toEqual([length, -1]);
  }
  file.close();
  fs.rmSync(target);
});

test('a drive that fills up while HDF5 is written is no success, and leaves the earlier file', async () => {
  const target = path.join(folder, 'out.HDF5');
  fs.writeFileSync(target, 'earlier');
  const { close } = File.prototype;
  vi.spyOn(File.prototype, 'close').mockImplementation(function (this: File) {
    close.call(this);
    return -1;
  });
  const sections = [{ recording: 'Rat 1', name: 'Rat 1', blocks: [] }];
  const run = runExport({ path: target, format: ExportFormat.kHdf5, sections }, {} as SampleAccess, () => {});
  await expect(run).rejects.toThrow('Not all data could be written.');
  expect([fs.readdirSync(folder), fs.readFileSync(target, 'utf8')]).toEqual([['out.HDF5'], 'earlier']);
});
