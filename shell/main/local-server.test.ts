/*
 * Starts one LocalServer on a free port for all tests and sends it real HTTP and WebSocket
 * requests. The options given to it are small functions with recognisable results, so a body or
 * message shows which of them was reached. Requests carry the run's cookie and the right Host
 * unless a test overrides them, so that each refusal comes from the one thing changed. The server
 * is shared, and the isolation that the last test turns on stays on.
 */
import { once } from 'node:events';
import fs from 'node:fs';
import http from 'node:http';
import { text } from 'node:stream/consumers';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { LocalPort } from './local-port';
import { LocalServer } from './local-server';

let server: LocalServer;
let port: string;

beforeAll(async () => {
  const file = (text: string) => ({ type: 'text/html', read: () => Buffer.from(text), lasting: false });
  server = new LocalServer(await LocalPort.open(), {
    files: new Map([
      ['/main.html', file('<head><title>Main</title></head>')],
      ['/notice.html', file('notice')],
    ]),
    admission: async () => {},
    theme: () => ({ scheme: 'light dark', shown: 'light' }),
    // Written into a script as it stands, this path would close the element early.
    pageStart: async () => ({ load: '7', facts: partialImpl({ current: '/</script>' }) }),
    offeredScript: address => (address === '/plug-in/1.js' ? 'run' : undefined),
    // Promises this very test file, so the test can compare the body with what it reads from the
    // disk itself.
    takeLongText: address => (address === '/text/1' ? import.meta.filename : undefined),
    expectsSocket: address => address === '/expected',
    takeSocket: socket => socket.send('taken'),
    takeDrop: async (name, content) => `${name}: ${await text(content)}`,
  });
  server.open();
  port = new URL(server.origin).port;
  return () => server.close();
});

/**
 * A function, because the server exists only once `beforeAll` has run. The foreign cookie in front
 * makes sure that the secret is found among several.
 */
const ours = () => ({ Cookie: `other=1; ${server.cookie.name}=${server.cookie.value}`, Host: `127.0.0.1:${port}` });

/**
 * `http.request` sends the path as given and follows no redirect. `fetch` would resolve
 * `/../package.json` before sending it and would by default go on to the target of a 302.
 */
function ask(path: string, headers: http.OutgoingHttpHeaders = {}, method = 'GET', content = '') {
  return new Promise<{ status?: number; headers: http.IncomingHttpHeaders; body: string }>((done, fail) => {
    const request = http.request(
      { host: '127.0.0.1', port, path, method, headers: { ...ours(), ...headers } },
      answer => {
        let body = '';
        answer.on('data', part => {
          body += part;
        });
        answer.on('end', () => done({ status: answer.statusCode, headers: answer.headers, body }));
      },
    );
    request.on('error', fail).end(content);
  });
}

test('the main page carries its start record, which no path can break out of', async () => {
  const { status, body, headers } = await ask('/main.html?window=1');
  expect(status).toBe(200);
  expect(body).toContain('"load":"7"');
  // The page's own file has no script, so the one closing tag belongs to the start record. A
  // second would have come from the path in the facts.
  expect(body.match(/<\/script>/g)).toHaveLength(1);
  expect(headers['content-security-policy']).toContain("default-src 'none'");
});

test('offered scripts are served', async () => {
  expect((await ask('/plug-in/1.js')).body).toBe('run');
});

test('the entrance leads to the main page and tells nothing to who comes without the secret', async () => {
  const { status, headers, body } = await ask('/enter', { Cookie: '' });
  expect({ status, location: headers.location, body }).toEqual({ status: 302, location: '/main.html', body: '' });
});

test('another port is taken when the wanted one is not free', async () => {
  // Asks for the port that the shared server holds. Listening fails, and `LocalPort.open` tries
  // again with any free one.
  const other = await LocalPort.open(Number(port));
  expect(new URL(other.origin).port).not.toBe(port);
  other.server.close();
});

test('what the browser asks for before the server stands is answered then', async () => {
  const early = await LocalPort.open();
  const answer = fetch(`${early.origin}/enter`).then(response => response.text());
  // Waits until the request has arrived and been kept. If `answerWith` came earlier, the request
  // would go straight to the new listener and the keeping would not be tested.
  await once(early.server, 'request');
  early.answerWith((_request, response) => response.end('now'));
  expect(await answer).toBe('now');
  early.server.close();
});

test('a long text is served from the file that it was promised from', async () => {
  const { body, headers } = await ask('/text/1');
  expect(body).toBe(fs.readFileSync(import.meta.filename, 'utf8'));
  expect(headers['x-content-type-options']).toBe('nosniff');
});

test('the page may store a file that was dropped on it', async () => {
  // The name arrives decoded, `%20` as a space. The origin is needed here: the same kind of
  // request without one is among the refused below.
  const { body } = await ask('/drop?name=rat%201.csv', { Origin: server.origin }, 'POST', '1,2');
  expect(body).toBe('rat 1.csv: 1,2');
});

// The headers in the third column replace those of `ours` by name, so a case that changes only
// Host or Origin still brings the valid cookie.
test.each<[string, string, http.OutgoingHttpHeaders, string?]>([
  ['without the secret', '/main.html', { Cookie: '' }],
  ['with a wrong secret', '/main.html', { Cookie: 'varnel-run=0' }],
  ['that came by another name', '/main.html', { Host: 'evil.example' }],
  ['for the entrance by another name', '/enter', { Host: `localhost` }],
  ['from a foreign page', '/main.html', { Origin: 'http://evil.example' }],
  ['that would store something, without an origin', '/drop?name=a', {}, 'POST'],
  ['for a path outside the pages', '/../package.json', {}],
  ['for an encoded path outside the pages', '/%2e%2e/package.json', {}],
  ['for an unknown page', '/secret.html', {}],
])('a request %s gets 403 and no body', async (_, path, headers, method) => {
  expect(await ask(path, headers, method)).toMatchObject({ status: 403, body: '' });
});

test.each([
  ['an expected socket is taken', '/expected', {}, 'taken'],
  ['an unexpected one is refused', '/other', {}, '403'],
  ['one of a foreign page is refused', '/expected', { Origin: 'http://evil.example' }, '403'],
  ['one without the secret is refused', '/expected', { Cookie: '' }, '403'],
])('%s', async (_, path, headers, expected) => {
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, {
    headers: { ...ours(), Origin: server.origin, ...headers },
  });
  // A refused handshake reaches the client as an error whose message contains the status, so both
  // outcomes end up as text and can be compared in the same way.
  const outcome = await new Promise(done => {
    socket.on('message', data => done(String(data)));
    socket.on('error', error => done(error.message));
  });
  expect(outcome).toContain(expected);
  // Drops the connection without a closing handshake, so no open socket is left when the server
  // closes.
  socket.terminate();
});

// The order matters: the refused request comes first, and the page after it still lacks the
// header, which shows that a refusal does not turn isolation on. Only the admitted request does,
// and then for a page that was served without it before.
test('all pages are isolated once the browser needs it', async () => {
  const isolation = 'cross-origin-embedder-policy';
  expect((await ask('/isolated', { Cookie: '' })).status).toBe(403);
  expect((await ask('/main.html')).headers).not.toHaveProperty(isolation);
  expect(await ask('/isolated')).toMatchObject({ status: 302, headers: { location: '/main.html' } });
  expect((await ask('/main.html')).headers).toHaveProperty(isolation, 'require-corp');
});
