/** The worker beside the main page that carries its blocking questions: the page's own thread stands still meanwhile. */
import { NowAnswerer } from './now-memory';
import { PartReceiver, PartSender } from './wire';

/**
 * The first message must bring the memory and the address; the questions follow. The two are told
 * apart by the key `question` alone.
 */
export type ToBridgeWorker =
  { memory: SharedArrayBuffer; address: string } | { question: number; message: Uint8Array<ArrayBuffer> };

let sender: PartSender | undefined;

self.addEventListener('message', ({ data }: MessageEvent<ToBridgeWorker>) => {
  // Until the socket has opened there is no `sender`, and a question is dropped without a word, so
  // the page may ask only after `ready`.
  if ('question' in data) sender?.send(data.question, data.message);
  else connect(data.memory, data.address);
});

function connect(memory: SharedArrayBuffer, address: string): void {
  const answerer = new NowAnswerer(memory);
  const receiver = new PartReceiver((message, question) => answerer.answer(question, message));
  const socket = new WebSocket(address);
  // Without this, messages would come as blobs, which can't be read at once.
  socket.binaryType = 'arraybuffer';
  socket.addEventListener('open', () => {
    sender = new PartSender(socket);
    self.postMessage('ready');
  });
  socket.addEventListener('message', event => receiver.receive(new Uint8Array(event.data as ArrayBuffer)));
  socket.addEventListener('close', () => {
    answerer.close();
    self.postMessage('closed');
  });
}
