import {
  failedRange,
  kCalculateRanges,
  kCancelRanges,
  type RangeAnswer,
  unpackAnswers,
} from 'engine/protocol/calculation-messages';
import { getConnection } from '../current-connection';
import { turns } from '../turns';
import { isSameRange, isSameSignal, makeRangeQuestion, type RangeTopic, type TickRange } from './range-question';

/**
 * Tables ask for hundreds of thousands of ranges at once. So many of each column are asked for together: what the service is asked
 * meanwhile, such as samples to be drawn, never waits for all of them, nor does the page while it takes the answers.
 */
const kMostTogether = 250;
/** Of what takes longer, so that a column fills bit by bit. */
const kMostSlow = 50;

export interface AskedRange extends TickRange {
  clientState: unknown;
}

/** Ranges of one column that the service is at, or whose answers are being told. */
interface Batch {
  asker: OpenRanges;
  topic: RangeTopic;
  ranges: readonly AskedRange[];
  answers: readonly RangeAnswer[] | undefined;
  /** So many have been told. */
  told: number;
  /** Shared by all columns that want to know something of the same ranges. */
  question: { id: number; askers: number } | undefined;
}

let lastId = 0;
/** Those that may ask for more. */
const ready = new Set<OpenRanges>();

/**
 * The ranges of which one thing is to be worked out. Each is answered once, in a later turn and in the order in which they were
 * added, with what was known when it was asked for.
 */
export class OpenRanges {
  private waiting: AskedRange[] = [];
  /** While the answers of one are told, the service is at the next one. */
  private batches: Batch[] = [];

  constructor(
    private readonly findTopic: () => RangeTopic,
    private readonly tell: (range: AskedRange, answer: RangeAnswer, topic: RangeTopic) => void,
  ) {}

  get isEmpty(): boolean {
    return this.waiting.length === 0 && this.batches.length === 0;
  }

  add(range: AskedRange): void {
    this.waiting.push(range);
    this.askSoon();
  }

  /** What was found out by now no longer counts. */
  askAgain(): void {
    const untold = this.batches.flatMap(({ ranges, told }) => ranges.slice(told));
    this.leaveBatches();
    this.waiting = [...untold, ...this.waiting];
    this.askSoon();
  }

  clear(): void {
    this.leaveBatches();
    this.waiting = [];
  }

  /** The next ranges, whose turn to be asked for has come. */
  takeBatch(): Batch[] {
    if (this.waiting.length === 0) return [];
    const topic = this.findTopic();
    const ranges = this.waiting.splice(0, topic.kind.isQuick ? kMostTogether : kMostSlow);
    const batch = { asker: this, topic, ranges, answers: undefined, told: 0, question: undefined };
    this.batches.push(batch);
    return [batch];
  }

  take(batch: Batch, answers: readonly RangeAnswer[]): void {
    if (!this.batches.includes(batch)) return;
    batch.answers = answers;
    this.askSoon();
    turns.add(() => this.tellAll(batch, answers));
  }

  private askSoon(): void {
    if (this.waiting.length === 0 || this.batches.some(({ answers }) => !answers)) return;
    if (ready.size === 0) queueMicrotask(askForAll);
    ready.add(this);
  }

  /** All in one turn, unless somebody fails to take one. */
  private tellAll(batch: Batch, answers: readonly RangeAnswer[]): void {
    const { ranges, topic } = batch;
    try {
      // Whoever hears of one may make the others void.
      while (this.batches.includes(batch)) {
        const place = batch.told++;
        if (batch.told === ranges.length) this.batches = this.batches.filter(other => other !== batch);
        this.tell(ranges[place] as AskedRange, answers[place] as RangeAnswer, topic);
      }
    } finally {
      if (this.batches.includes(batch)) turns.add(() => this.tellAll(batch, answers));
    }
  }

  private leaveBatches(): void {
    for (const { question, answers } of this.batches) {
      if (!answers && question && --question.askers === 0) getConnection().post(kCancelRanges, { id: question.id });
    }
    this.batches = [];
  }
}

function askForAll(): void {
  const askers = [...ready];
  ready.clear();
  const groups: [Batch, ...Batch[]][] = [];
  for (const batch of askers.flatMap(asker => asker.takeBatch())) {
    const group = groups.find(([first]) => asksForTheSame(first, batch));
    if (group) group.push(batch);
    else groups.push([batch]);
  }
  for (const group of groups) ask(group);
}

function asksForTheSame(a: Batch, b: Batch): boolean {
  if (a.ranges.length !== b.ranges.length || !isSameSignal(a.topic, b.topic)) return false;
  return a.ranges.every((range, i) => isSameRange(range, b.ranges[i] as TickRange));
}

function ask(group: readonly [Batch, ...Batch[]]): void {
  const [{ topic, ranges }] = group;
  const kinds = group.map(batch => batch.topic.kind);
  const take = (answersOf: (place: number) => readonly RangeAnswer[]) => {
    for (const [place, batch] of group.entries()) batch.asker.take(batch, answersOf(place));
  };
  const fail = (message: string) => take(() => ranges.map(() => failedRange(message)));
  try {
    const question = { id: ++lastId, askers: group.length };
    const content = { id: question.id, ...makeRangeQuestion(topic, kinds, ranges) };
    for (const batch of group) batch.question = question;
    getConnection().request(kCalculateRanges, content, (error, answers) => {
      if (answers) take(place => unpackAnswers(answers[place] ?? []));
      else fail(error?.message ?? 'The engine did not answer.');
    });
  } catch (error) {
    fail((error as Error).message);
  }
}
