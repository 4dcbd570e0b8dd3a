import { findRangeClass } from 'engine/functions/ranges/calculate-range';
import {
  kCalculatedStore,
  kCalculateRanges,
  kCancelRanges,
  packRanges,
  type RangeAnswer,
  type RangeQuestion,
  unpackAnswers,
} from 'engine/protocol/calculation-messages';
import { UnitPrefix } from 'engine/protocol/enums';
import { getConnection } from '../current-connection';
import { turns } from '../turns';
import { SignalDescriptions } from './range-question';

/**
 * Tables ask hundreds of thousands of questions at once. So many of each asker are on their way: what the service is asked
 * meanwhile, such as samples to be drawn, never waits for all of them. As many share a message, and their answers come together.
 */
const kMostOnTheirWay = 50;

type Question = Omit<RangeQuestion, 'id'>;

interface Asked {
  id: number;
  /** Called when its turn has come: all of them at once would fill the memory. */
  makeQuestion: (signals: SignalDescriptions) => Question;
  answer: (answer: RangeAnswer) => void;
  state: 'waiting' | 'sent' | 'cancelled';
}

interface Line {
  /** Those before `next` have had their turn. */
  asked: Asked[];
  next: number;
  onTheirWay: number;
}

let lastId = 0;
const lines = new Map<object, Line>();
/** Those that may send something. */
const ready = new Set<object>();

/** Each answer comes in a turn of its own. The function that is returned tells the service that nobody waits any more. */
export function askRange(asker: object, makeQuestion: Asked['makeQuestion'], answer: Asked['answer']): () => void {
  const line = lines.get(asker) ?? { asked: [], next: 0, onTheirWay: 0 };
  lines.set(asker, line);
  const asked: Asked = { id: ++lastId, makeQuestion, answer, state: 'waiting' };
  line.asked.push(asked);
  if (line.onTheirWay < kMostOnTheirWay) sendSoon(asker);
  return () => {
    if (asked.state === 'sent') getConnection().post(kCancelRanges, { ids: [asked.id] });
    else asked.state = 'cancelled';
  };
}

function sendSoon(asker: object): void {
  if (ready.size === 0) queueMicrotask(send);
  ready.add(asker);
}

function send(): void {
  const askers = [...ready];
  ready.clear();
  const signals = new SignalDescriptions();
  let message: Sent[] = [];
  for (const asker of askers) {
    const some = takeFrom(asker, signals);
    if (some.some(({ question }) => mayTakeLong(question))) {
      post(some);
      continue;
    }
    if (message.length + some.length > kMostOnTheirWay) {
      post(message);
      message = [];
    }
    message.push(...some);
  }
  post(message);
}

/** What would keep the answers of others waiting: signals that are still being computed, and cycles, for which a whole block is read. */
const mayTakeLong = ({ className, parts }: RangeQuestion): boolean =>
  findRangeClass(className).groupName === 'Cyclic Measurements' ||
  parts.some(({ signal }) => signal.piece?.store === kCalculatedStore);

interface Sent {
  asker: object;
  question: RangeQuestion;
  answer: Asked['answer'];
}

function takeFrom(asker: object, signals: SignalDescriptions): Sent[] {
  const line = lines.get(asker);
  if (!line) return [];
  const some: Sent[] = [];
  while (line.next < line.asked.length && line.onTheirWay < kMostOnTheirWay) {
    const asked = line.asked[line.next++] as Asked;
    if (asked.state === 'cancelled') continue;
    asked.state = 'sent';
    const { id, makeQuestion, answer } = asked;
    try {
      some.push({ asker, question: { ...makeQuestion(signals), id }, answer });
      line.onTheirWay++;
    } catch (error) {
      // The others are asked all the same.
      turns.add(() => answer(failed((error as Error).message)));
    }
  }
  if (line.next === line.asked.length) {
    line.asked = [];
    line.next = 0;
  }
  if (line.onTheirWay === 0) lines.delete(asker);
  return some;
}

function post(some: readonly Sent[]): void {
  if (some.length === 0) return;
  const questions = some.map(({ question }) => question);
  getConnection().request(kCalculateRanges, packRanges(questions), (error, packed) => {
    const answers = packed && unpackAnswers(packed);
    some.forEach(({ asker, answer }, i) => {
      turns.add(() => answer(answers?.[i] ?? failed(error?.message ?? 'The engine did not answer.')));
      const line = lines.get(asker);
      if (line) line.onTheirWay--;
      sendSoon(asker);
    });
  });
}

function failed(error: string): RangeAnswer {
  return { value: '', unit: '', prefix: UnitPrefix.kNoPrefix, isDelta: false, error };
}
