/*
 * Runs both ends of the bridge in one process: a real `BridgeServer` behind a socket server on the
 * local machine, and pages put together by `openPage`. A page has two sockets under one load,
 * `later` for what may answer in its own time and `now` for questions that block. Because page and
 * server share a single thread here, a blocking question gets its answer only if the test gives
 * the thread back in between, as `askNow` does. The engine is a small fake that echoes what it
 * hears. Server, sockets and engine are made anew for each test.
 */
import { once } from 'node:events';
import fs from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket as NodeSocket, WebSocketServer } from 'ws';
import { createBridgeHost } from './bridge-host';
import { BridgeServer } from './bridge-server';
import { getHost } from './current-host';
import type { EngineRoad } from './engine-road';
import type { Host } from './host';
import type { NodeHost } from './node-host';
import { createNowMemory, NowAnswerer, NowAsker } from './now-memory';
import { PageBridge } from './page-bridge';
import { decodeMessage, encodeMessage, PartReceiver, PartSender } from './wire';

let sockets: WebSocketServer;
let server: BridgeServer;
let engine: EngineRoad & { toPage(message: unknown, bytes?: Uint8Array): void };

beforeEach(async () => {
  // A message that wants an answer gets `answerTo` at once; another one is echoed to the page as
  // `heard`, with the same bytes.
  const received: EngineRoad['receive'] = (message, bytes, answer) =>
    answer ? answer({ answerTo: message }, bytes) : engine.toPage({ heard: message }, bytes);
  engine = {
    toPage: () => {},
    receive: vi.fn(received),
    // The server hands over its way to the page here; until then `toPage` drops what it is given.
    connect: send => {
      engine.toPage = send;
    },
  };
  server = new BridgeServer({ host: getHost() as NodeHost, engine });
  // Port 0 lets the system choose a free one. `addressOf` reads it from the socket server, which
  // knows it only once it is listening.
  sockets = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  sockets.on('connection', (socket, request) => server.connect(socket, request.url ?? ''));
  await once(sockets, 'listening');
});

afterEach(() => {
  server.close();
  sockets.close();
});

const addressOf = (road: string, load: string) =>
  `ws://127.0.0.1:${(sockets.address() as AddressInfo).port}/bridge/${road}?load=${load}`;

/**
 * Resolves once the socket is open, so callers can send at once.
 */
async function open(road: string, load: string): Promise<WebSocket> {
  const socket = new NodeSocket(addressOf(road, load));
  socket.binaryType = 'arraybuffer';
  await once(socket, 'open');
  return socket as unknown as WebSocket;
}

/** A page without a worker: what the worker does is done here, and the page looks for its answer between tasks. */
async function openPage(load = server.newLoad()) {
  const socket = await open('later', load);
  const nowSocket = await open('now', load);
  const memory = createNowMemory();
  const answerer = new NowAnswerer(memory);
  const receiver = new PartReceiver((message, question) => answerer.answer(question, message));
  nowSocket.addEventListener('message', event => receiver.receive(new Uint8Array(event.data)));
  const sender = new PartSender(nowSocket);
  const asker = new NowAsker(memory, (question, message) => sender.send(question, message), 50);
  const bridge = new PageBridge(socket, asker);
  const host = createBridgeHost(getHost().facts, bridge, async () => {});
  // Asks without standing still: `take` is tried every millisecond, and between the tries the
  // socket can deliver the parts that `answerer` writes into the memory.
  const askNow = async (kind: 'host' | 'engine', content: unknown, bytes?: Uint8Array) => {
    asker.begin(encodeMessage({ kind, content, bytes }));
    const answer = await vi.waitUntil(() => asker.take(), { interval: 1 });
    return decodeMessage(answer);
  };
  return { socket, bridge, host, askNow, nowSocket };
}

const file = (name: string) => path.join(getHost().facts.documents, name);

it('carries calls that answer later, with their errors, progress and cancelling', async () => {
  const { host } = await openPage();
  // In UTF-8 this is 3 + 2 × 3,145,728 = 6,291,459 bytes. The byte order mark in front must
  // survive, though a plain decoder strips it.
  const text = `\uFEFF${'ä'.repeat(3 << 20)}`; // goes in parts
  await host.saveText(file('long'), text);
  // As the local server answers it.
  const fetchText = vi.fn(async (address: string) => new Response(fs.readFileSync(server.takeLongText(address) ?? '')));
  vi.stubGlobal('fetch', fetchText);
  expect((await host.loadText(file('long'))) === text).toBe(true);
  // An address serves once: the fetch above has already taken the text, so a second taking finds
  // nothing.
  expect(server.takeLongText(fetchText.mock.calls[0][0])).toBeUndefined();
  fetchText.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(host.loadText(file('long'))).rejects.toMatchObject({ name: 'HostError', code: 'EIO' });
  vi.unstubAllGlobals();
  await expect(host.loadText(file('none'))).rejects.toMatchObject({ name: 'HostError', code: 'ENOENT' });
  await expect(host.removeFolder(getHost().facts.documents)).rejects.toMatchObject({ code: 'EREFUSED' });
  const progress = vi.fn();
  await host.writeZip(file('a.zip'), [{ path: file('long'), name: 'long' }], { progress });
  expect(progress).toHaveBeenCalled();
});

it('carries calls that answer at once, longer answers in pieces', async () => {
  const { askNow } = await openPage();
  const text = 'a'.repeat(9 << 20);
  getHost().writeText(file('long'), text);
  const { bytes } = await askNow('host', { call: 'readText', args: { values: [file('long')] } });
  expect(new TextDecoder().decode(bytes) === text).toBe(true);
  expect((await askNow('host', { call: 'list', args: { values: [file('none')] } })).content).toMatchObject({
    error: { code: 'ENOENT' },
  });
  // Nothing stays nothing: JSON would make `null` of it.
  expect((await askNow('host', { call: 'status', args: { values: [file('none')] } })).content).toEqual({
    result: { values: [] },
  });
  // Every plain object inherits `constructor`, so a mere look-up by name would find something to
  // call. It has to be refused like any unknown name.
  expect((await askNow('host', { call: 'constructor', args: { values: [] } })).content).toMatchObject({
    error: { code: 'EREFUSED' },
  });
});

it('gives up on a blocking call that nobody answers, and takes no late answer for the next one', async () => {
  const { host, askNow } = await openPage();
  // This call blocks the very thread that would have to deliver its answer, so it can only end by
  // giving up. The answer arrives later, while the next question is waiting, and must not be taken
  // for that one's.
  expect(() => host.exists(file('a'))).toThrow(expect.objectContaining({ code: 'EHOST' }));
  expect((await askNow('host', { call: 'exists', args: { values: [getHost().facts.documents] } })).content).toEqual({
    result: { values: [true] },
  });
});

it('passes messages of both sides in order, long ones too, and makes errors anew', async () => {
  const { bridge } = await openPage();
  const heard: unknown[] = [];
  server.on('note', text => void heard.push(String(text).length));
  server.on('ask', async () => {
    throw Object.assign(new TypeError('no'), { code: 'E1' });
  });
  // 5,242,880 characters, followed at once by a single one: the short message must not overtake
  // the long one. Both have been heard when `ask` is answered, since that was sent last.
  bridge.messages.send('note', 'x'.repeat(5 << 20));
  bridge.messages.send('note', 'x');
  await expect(bridge.messages.request('ask')).rejects.toMatchObject({ name: 'TypeError', message: 'no', code: 'E1' });
  expect(heard).toEqual([5 << 20, 1]);
  // The same works from server to page: the page's handler returns 8 for 4, and a name without a
  // handler rejects.
  bridge.messages.on('double', number => Number(number) * 2);
  expect(await server.request('double', 4)).toBe(8);
  await expect(server.request('nobody')).rejects.toThrow('Nobody answers');
});

it('keeps messages for the next page, and tells askers when a page is gone', async () => {
  // No page is connected yet, so the message has to wait for the first one that comes.
  server.send('open-file', 'a');
  // A bare socket shows what goes over the wire: eight bytes stand before the encoded message.
  const [first] = await once(new NodeSocket(addressOf('later', server.newLoad())), 'message');
  expect(decodeMessage(first.subarray(8)).content).toEqual({ name: 'open-file', args: ['a'] });
  const former = await openPage();
  // This handler never settles, so only the loss of the page can end the request.
  former.bridge.messages.on('wait', () => new Promise(() => {}));
  const asked = server.request('wait');
  // The rejection comes while the next page is still opening, before anything awaits it. Without a
  // handler by then, Node would report it as unhandled.
  asked.catch(() => {});
  const next = await openPage();
  await expect(asked).rejects.toMatchObject({ code: 'EHOST' });
  // 3 is the closed state: the newer page has ended the socket of the former.
  await vi.waitFor(() => expect(former.socket.readyState).toBe(3));
  await expect(former.host.loadText(file('a'))).rejects.toMatchObject({ code: 'EHOST' });
  expect(await next.host.isZip(file('long'))).toBe(false);
});

it('takes one pair of sockets for the newest load and no other', async () => {
  const load = server.newLoad();
  // A new load is expected until its sockets have come; after that the same address is refused, as
  // are an empty load, a missing one and another path.
  expect(server.expects(`/bridge/now?load=${load}`)).toBe(true);
  await openPage(load);
  for (const address of [`/bridge/now?load=${load}`, '/bridge/now?load=', '/bridge/now', `/other?load=${load}`]) {
    expect(server.expects(address)).toBe(false);
  }
  // A newer load makes the former one void, for either road.
  server.newLoad();
  expect(server.expects(`/bridge/later?load=${load}`)).toBe(false);
});

it('passes the messages of the engine both ways, with bytes that can be read in place', async () => {
  const { bridge, askNow, socket } = await openPage();
  // It sends nothing while the page waits for an answer, which the engine gives only behind everything sent before.
  socket.send = () => {};
  const samples = new Float64Array([1.5, -2]);
  const bytes = new Uint8Array(samples.buffer);
  const heard = vi.fn();
  bridge.engine.send('a', bytes);
  await vi.waitFor(() => expect(engine.receive).toHaveBeenCalled());
  bridge.engine.listen(heard);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ heard: 'a' }, expect.anything()));
  const itsBytes: Uint8Array = heard.mock.calls[0][1];
  // The constructor throws if the offset is not a multiple of 8, so this also proves that the
  // bytes arrive aligned and need no copy.
  expect(new Float64Array(itsBytes.buffer, itsBytes.byteOffset, 2)).toEqual(samples);
  expect(await askNow('engine', 'b', bytes)).toMatchObject({ kind: 'engine', content: { answerTo: 'b' } });
});

it('lets go of what a dead page held a minute after its successor has begun', async () => {
  const host = getHost() as NodeHost;
  const former = await openPage();
  former.host.holdAwake('sampling 1', true);
  former.host.holdAwake('sampling 2', true);
  await vi.waitFor(() => expect(host.noted).toHaveLength(2));
  // Only `setTimeout` is faked, and before the successor opens, so that the minute runs on the
  // fake clock while sockets and `setImmediate` go on working.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  try {
    const next: { host: Host } = await openPage();
    next.host.holdAwake('sampling 2', true);
    // Waits for the third note by way of `setImmediate`, because a wait built on `setTimeout`
    // would stand still now.
    while (host.noted.length < 3) await new Promise(resolve => setImmediate(resolve));
    vi.advanceTimersByTime(60_000);
    expect(host.noted.at(-1)).toEqual({ call: 'holdAwake', arguments: ['sampling 1', false] });
    // Two holds of the former page, one of the next and one release make four. `sampling 2` is not
    // released, because the successor holds it too.
    expect(host.noted).toHaveLength(4);
  } finally {
    vi.useRealTimers();
  }
});
