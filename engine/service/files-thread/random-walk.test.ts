import { MessageChannel } from 'node:worker_threads';
import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { ProjectSys } from 'engine/objects/zorbel';
import { titleOf } from 'engine/protocol/frames';
import type { DatasetSys, RecordingSys, RootStorageSys, SessionResult, StreamSys } from 'engine/protocol/types';
import { appendUpTo, beginBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { renameRecording } from 'engine/testing/test-recording';
import { requireExists } from 'libs/utility/assert';
import { expect, test } from 'vitest';
import { type Parts, registerLiveParts } from '../parts';
import type { BlockWriter } from '../samples/block-writer';
import { type Client, Service } from '../service';
import { FilesHalf } from './files-half';
import type { ToFiles } from './messages';
import { WaitingMessages } from './waiting-messages';

const kWalks = 12;
const kSteps = 60;

/** A service whose files take a message only when they are told to go on, or the page stands still for an answer. */
class LateFiles {
  readonly parts: Parts;
  private readonly waiting = new WaitingMessages(new MessageChannel().port1);
  private readonly replies: ((bytes: Uint8Array) => void)[] = [];
  private readonly pages: Client[] = [];
  private readonly service: Service;
  private readonly half: FilesHalf;

  constructor(own: Service) {
    const live = registerLiveParts(own, () => message => this.waiting.add(message));
    this.service = new Service(own.clock, own.log);
    this.half = new FilesHalf(this.service, message => live.stores.take(message));
    own.passOthersTo(({ frame, id, reply }) => {
      this.waiting.add({ kind: 'frame', frame, id, question: this.replies.push(reply) - 1 });
      if (titleOf(frame).kind === 'ask') this.goOn();
    });
    own.onPageCome(page => this.waiting.add({ kind: 'page', page: this.pages.push(page) - 1, isThere: true }));
    own.onPageGone(() => this.waiting.add({ kind: 'page', page: 0, isThere: false }));
    const { files, stores: recorded, calculations } = this.half;
    this.parts = { ...live, files, recorded, calculations, close: () => this.half.close() };
  }

  goOn(messages = Number.POSITIVE_INFINITY): void {
    for (let left = messages; left > 0; left--) {
      const message = this.waiting.next();
      if (!message) return;
      this.take(message);
    }
  }

  private take(message: ToFiles): void {
    if (message.kind === 'frame') {
      const { frame, id, question } = message;
      this.service.handle({ frame, id, reply: bytes => this.replies[question]?.(bytes) });
    } else if (message.kind === 'page') {
      const page = this.pages[message.page];
      if (message.isThere && page) this.service.connect(page);
      else this.service.disconnect();
    } else if (message.kind !== 'end') {
      this.half.take(message);
    }
  }
}

interface SampledBlock {
  ticks: number;
  /** The service has not died before all of it was handed to its file. */
  isWhole: boolean;
}

/** A recording as the page has it, and what its file must have in the end. */
interface Opened {
  id: string;
  recording: RecordingSys;
  storage: RootStorageSys;
  dataset: DatasetSys;
  lines: StreamSys;
  written: string;
  committed: string;
  /** By the value of their first sample; the others count up from there. */
  blocks: Map<number, SampledBlock>;
}

/** Of each block its length, first and last value. */
const look = (dataset: DatasetSys) =>
  Array.from({ length: dataset.numberOfBlocksSys }, (_, block) => {
    const ticks = dataset.getBlockLengthTicks(block);
    const [first, last] = [0, ticks - 1].map(tick => dataset.getSignalValue(0, '0', block, tick));
    return { ticks, first, last };
  });

test('whatever comes in whatever order, late files have it in the end, and the page shows what they have', async () => {
  for (let walk = 0; walk < kWalks; walk++) await walkAtRandom(walk);
});

async function walkAtRandom(walk: number): Promise<void> {
  let state = walk * 7919 + 1;
  const random = (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
  let files: LateFiles | undefined;
  const engine = startEngine({
    register: service => {
      files = new LateFiles(service);
      return files.parts;
    },
  });
  const settle = async () => {
    for (let i = 0; i < 2; i++) {
      files?.goOn();
      await engine.settle();
    }
  };

  let project = new ProjectSys(engine.folder);
  let opened: Opened[] = [];
  const take = ({ id, recording, rootStorage, errorMessage }: SessionResult, known?: Opened) => {
    const storage = requireExists(rootStorage, errorMessage ?? id);
    const dataset = requireExists(recording?.getDatasetSys(), id);
    const lines = storage.openStream('lines');
    lines.seek(0, 2);
    const { written = '', committed = '', blocks = new Map() } = known ?? {};
    opened.push({ id, recording: recording as RecordingSys, storage, dataset, lines, written, committed, blocks });
    sampledDatasetOf(dataset)?.announceFilling();
  };
  /** Writes everything. */
  const close = (one: Opened) => {
    for (const object of [one.lines, one.dataset, one.recording, one.storage]) object.release();
    opened = opened.filter(other => other !== one);
    one.committed = one.written;
  };
  for (let i = 0; i < 2; i++) {
    project.createNewRecording((_, made) => made && take(made));
    await settle();
  }

  let sampled: { into: Opened['blocks']; first: number; writer: BlockWriter; letGo: () => void } | undefined;
  let numBlocks = 0;
  const ramp = (first: number) => [{ value: (sample: number) => first + sample }];
  const stop = () => {
    sampled?.writer.end();
    sampled?.letGo();
    sampled = undefined;
  };
  const steps: Record<string, (one: Opened, step: number) => unknown> = {
    line: (one, step) => {
      one.lines.write(`${step};`, null, () => {});
      one.written += `${step};`;
    },
    commit: one => {
      one.storage.commit(() => {});
      one.committed = one.written;
    },
    sample: one => {
      if (!sampled) {
        const first = ++numBlocks * 10_000;
        const letGo = engine.parts.stores.get(sampledDatasetOf(one.dataset)?.store ?? 0).hold();
        sampled = { into: one.blocks, first, writer: beginBlock(engine, one.dataset, ramp(first)), letGo };
        one.blocks.set(first, { ticks: 0, isWhole: true });
      }
      const { into, first, writer } = sampled;
      const block = into.get(first) as SampledBlock;
      block.ticks += 1 + random(300);
      appendUpTo(writer, ramp(first), block.ticks);
    },
    stop,
    'go on': () => files?.goOn(1 + random(5)),
    second: () => engine.clock.advance(1),
    rename: async (one, step) => {
      const renamed = renameRecording(project, one.id, `Recordings/${step}.vtxrec`);
      await settle();
      one.id = await renamed;
    },
    copy: (one, step) => {
      if (sampled || opened.length > 3) return;
      take(one.recording.clone(true, `Copy ${step}`) as SessionResult, {
        ...one,
        written: '',
        committed: '',
        blocks: new Map(one.blocks),
      });
    },
    'open again': one => {
      if (one.blocks === sampled?.into) return;
      close(one);
      take(project.openRecordingSync(one.id), one);
    },
    'new page': () => {
      engine.reloadPage();
      project = new ProjectSys(engine.folder);
      for (const one of opened.splice(0)) take(project.openRecordingSync(one.id), { ...one, written: one.committed });
    },
    die: async () => {
      engine.service.die();
      engine.connection.hurry();
      for (const one of opened) {
        for (const block of one.blocks.values()) block.isWhole = false;
        // The next service gets all that the page has written since the last commit, and commits it.
        one.committed = one.written;
      }
      const into = sampled?.into;
      sampled = undefined;
      await engine.settle();
      for (const { blocks, dataset } of opened) if (blocks === into) sampledDatasetOf(dataset)?.endFilling();
      await settle();
    },
  };
  const often = ['line', 'commit', 'sample', 'sample', 'go on'];
  const story = [`walk ${walk}`];
  for (let step = 0; step < kSteps; step++) {
    const names = random(2) ? often : Object.keys(steps);
    const name = names[random(names.length)] as string;
    story.push(name);
    await steps[name]?.(opened[random(opened.length)] as Opened, step);
    if (random(3) === 0) await engine.settle();
  }
  stop();
  await settle();

  for (const one of [...opened]) {
    const seen = look(one.dataset);
    close(one);
    take(project.openRecordingSync(one.id), one);
    const { lines, dataset } = opened.at(-1) as Opened;
    const where = `${one.id}: ${story.join(', ')}`;
    expect(lines.readFileSync('utf8'), where).toBe(one.committed);
    expect(look(dataset), where).toEqual(seen);
    for (const [first, { ticks, isWhole }] of one.blocks) {
      const found = seen.find(block => block.first === first);
      if (isWhole || found)
        expect(found, where).toEqual({
          ticks: isWhole ? ticks : found?.ticks,
          first,
          last: first + (found?.ticks ?? 0) - 1,
        });
    }
  }
  await engine.stop();
}
