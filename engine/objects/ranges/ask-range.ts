import {
  kCalculateRanges,
  kCancelRanges,
  type RangeAnswer,
  type RangeQuestion,
} from 'engine/protocol/calculation-messages';
import { UnitPrefix } from 'engine/protocol/enums';
import { getConnection } from '../current-connection';
import { turns } from '../turns';

/** Tables ask thousands of questions at once. So many share a message: their answers come together. */
const kMostInMessage = 50;

interface Asked {
  question: RangeQuestion;
  answer: (answer: RangeAnswer) => void;
}

let lastId = 0;
let unsent: Asked[] = [];

/** Each answer comes in a turn of its own. The function that is returned tells the service that nobody waits any more. */
export function askRange(question: Omit<RangeQuestion, 'id'>, answer: (answer: RangeAnswer) => void): () => void {
  const id = ++lastId;
  if (unsent.length === 0) queueMicrotask(send);
  unsent.push({ question: { ...question, id }, answer });
  return () => {
    const before = unsent.length;
    unsent = unsent.filter(asked => asked.question.id !== id);
    if (unsent.length === before) getConnection().post(kCancelRanges, { ids: [id] });
  };
}

function send(): void {
  const asked = unsent;
  unsent = [];
  for (let first = 0; first < asked.length; first += kMostInMessage) {
    const some = asked.slice(first, first + kMostInMessage);
    const questions = some.map(({ question }) => question);
    getConnection().request(kCalculateRanges, questions, (error, answers) => {
      some.forEach(({ answer }, i) => {
        turns.add(() => answer(answers?.[i] ?? failed(error?.message ?? 'The engine did not answer.')));
      });
    });
  }
}

function failed(error: string): RangeAnswer {
  return { value: '', unit: '', prefix: UnitPrefix.kNoPrefix, isDelta: false, error };
}
