import { MessageChannel } from 'node:worker_threads';
import { kCalculateRanges } from 'engine/protocol/calculation-messages';
import { kCommitFiles, kMakeRecording, kReadStream, kWriteStream } from 'engine/protocol/file-messages';
import { encodeFrame } from 'engine/protocol/frames';
import { expect, test } from 'vitest';
import type { ToFiles } from './messages';
import { WaitingMessages } from './waiting-messages';

const kRecording = 'R'.charCodeAt(0);
const others: Record<string, ToFiles> = {
  b: { kind: 'hold', store: kRecording },
  s: { kind: 'write samples', store: kRecording },
  g: { kind: 'page', page: 0, isThere: false },
};
const names: Record<string, string> = {
  w: kWriteStream.name,
  r: kReadStream.name,
  m: kMakeRecording.name,
  q: kCalculateRanges.name,
};

/**
 * "P" commits the project, "PR" a recording behind it, "w" writes, "r" reads, "m" makes a recording, "q" asks about ranges, "b" begins
 * to sample, "s" writes the samples of the recording, with "g" the page goes; each with its place. What stands behind "|" comes when
 * the first message has been taken.
 */
function messagesOf(text: string): ToFiles[] {
  return text.split(/[ |]+/).map((what, question) => {
    const other = others[what];
    if (other) return { ...other, question } as ToFiles;
    const body = { files: [...what].map(file => file.charCodeAt(0)) };
    const frame = encodeFrame({ kind: 'request', name: names[what] ?? kCommitFiles.name, body });
    return { kind: 'frame', frame, id: 0, question };
  });
}

test.each([
  ['P w P w P', [1, 3, 4, 2, 0]],
  ['P PR w PR P', [2, 3, 1, 4, 0]],
  ['P q m b w P', [1, 2, 3, 4, 5, 0]], // a chart asks after each step
  ['s w PR w', [1, 2, 0, 3]],
  ['P s PR', [2, 1, 0]],
  ['s P', [0, 1]],
  ['PR P', [0, 1]], // the recording must not be ahead of the project
  ['RP PR', [0, 1]], // nor may the project name one that has nothing yet
  ['P r P', [0, 1, 2]],
  ['P g P', [0, 1, 2]], // what it had not committed is dropped
  ['R P R', [0, 1, 2]],
  ['P m RP | w RP', [1, 2, 0, 3, 4]], // the project must not name the recording while that waits for the last one
])('what was committed by %s is written in this order', (text, order) => {
  const { port1, port2 } = new MessageChannel();
  const messages = messagesOf(text);
  const [early = ''] = text.split(' |');
  const waiting = new WaitingMessages(port2);
  const [first, ...others] = messages.splice(0, early.split(' ').length);
  waiting.add(first as ToFiles);
  for (const message of others) port1.postMessage(message);
  const taken: number[] = [];
  for (let next = waiting.next(); next; next = waiting.next()) {
    taken.push((next as { question: number }).question);
    for (const message of messages.splice(0)) port1.postMessage(message);
  }
  // Those behind the last commit still wait in the port.
  expect(taken).toEqual(order.slice(0, taken.length));
  port1.close();
});
