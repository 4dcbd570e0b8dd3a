import { MessageChannel } from 'node:worker_threads';
import { kCommitFiles, kWaitForFiles, kWriteStream } from 'engine/protocol/file-messages';
import { encodeFrame } from 'engine/protocol/frames';
import { expect, test } from 'vitest';
import type { ToFiles } from './messages';
import { WaitingMessages } from './waiting-messages';

const names = { write: kWriteStream.name, wait: kWaitForFiles.name };

/** "1,2" commits these files. */
const message = (what: string, question: number): ToFiles => {
  const files = what.split(',').map(Number);
  const [name, body] = what in names ? [names[what as keyof typeof names], {}] : [kCommitFiles.name, { files }];
  return { kind: 'frame', frame: encodeFrame({ kind: 'request', name, body }), id: 0, question };
};

test.each([
  ['one behind the other', ['1', '1', '1'], ['1 #2', '1 #0', '1 #1']],
  ['writing between them', ['1', 'write', '1', 'write', '1'], ['write #1', 'write #3', '1 #4', '1 #0', '1 #2']],
  ['more files', ['1', '1,2', '1'], ['1,2 #1', '1 #0', '1 #2']],
  ['something that needs the first', ['1', 'wait', '1'], ['1 #0', 'wait #1', '1 #2']],
])('commits that have piled up are given out together, and each once: %s', (_, handedOver, given) => {
  const { port1, port2 } = new MessageChannel();
  const waiting = new WaitingMessages(port1);
  const [first = '', ...others] = handedOver;
  waiting.add(message(first, 0));
  others.forEach((what, index) => {
    port2.postMessage(message(what, index + 1));
  });
  const taken: string[] = [];
  for (let next = waiting.next(); next && taken.length < 10; next = waiting.next()) {
    if (next.kind === 'frame') taken.push(`${handedOver[next.question]} #${next.question}`);
  }
  port1.close();
  expect(taken).toEqual(given);
});
