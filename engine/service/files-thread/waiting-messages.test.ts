import { MessageChannel } from 'node:worker_threads';
import { kCommitFiles, kReadStream, kWriteStream } from 'engine/protocol/file-messages';
import { encodeFrame } from 'engine/protocol/frames';
import { expect, test } from 'vitest';
import type { ToFiles } from './messages';
import { WaitingMessages } from './waiting-messages';

/** "P" commits the project, "PR" a recording behind it, "w" writes, "r" reads, "b" begins a block; each with its place. */
function messagesOf(text: string): ToFiles[] {
  return text.split(' ').map((what, question) => {
    if (what === 'b') return { kind: 'begin block', store: question } as ToFiles;
    const name = what === 'w' ? kWriteStream.name : what === 'r' ? kReadStream.name : kCommitFiles.name;
    const body = { files: [...what].map(file => file.charCodeAt(0)) };
    return { kind: 'frame', frame: encodeFrame({ kind: 'request', name, body }), id: 0, question };
  });
}

test.each([
  ['P w P w P', [1, 3, 4, 2, 0]],
  ['P PR w PR P', [2, 3, 1, 4, 0]],
  ['PR P', [0, 1]], // the recording must not be ahead of the project
  ['RP PR', [0, 1]], // nor may the project name one that has nothing yet
  ['P r P', [0, 1, 2]],
  ['P b P', [0, 1, 2]],
  ['R P R', [0, 1, 2]],
])('what was committed by %s is written in this order', (text, order) => {
  const { port1, port2 } = new MessageChannel();
  const [first, ...others] = messagesOf(text);
  const waiting = new WaitingMessages(port2);
  waiting.add(first as ToFiles);
  for (const message of others) port1.postMessage(message);
  const taken: number[] = [];
  for (let next = waiting.next(); next; next = waiting.next()) {
    taken.push(next.kind === 'frame' ? next.question : (next as { store: number }).store);
  }
  // Those behind the last commit still wait in the port.
  expect(taken).toEqual(order.slice(0, taken.length));
  port1.close();
});
