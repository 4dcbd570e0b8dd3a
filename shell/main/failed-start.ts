/**
 * Tells whoever started the program that it could not start: in the terminal, or on a page for those who have none. Loads
 * nothing of the program before it must, since the installation itself may be damaged.
 */
import http from 'node:http';
import type { AddressInfo } from 'node:net';

/** Milliseconds for a browser to start and fetch the page */
const patience = 30_000;

/** Resolves with the exit code. */
export async function tellFailedStart(error: unknown): Promise<number> {
  const message = error instanceof Error ? error.message : String(error);
  console.error(message);
  const hasTerminal = [process.stdin, process.stdout, process.stderr].some(stream => stream.isTTY);
  if (!hasTerminal && hasDisplay()) await showPage(message).catch(() => {});
  return error instanceof Error && 'exitCode' in error ? Number(error.exitCode) : 1;
}

function hasDisplay(): boolean {
  if (process.argv.includes('--headless')) return false;
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** In whatever shows web pages here. It comes from this process, since browsers in packages of their own read few files. */
async function showPage(message: string): Promise<void> {
  const { default: open } = await import('open');
  const server = http.createServer((request, response) => {
    if (request.url !== '/') response.writeHead(404).end();
    else response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(pageWith(message));
  });
  const shown = new Promise<void>(done => {
    server.on('request', (_, response) => response.on('finish', done));
    setTimeout(done, patience);
  });
  await new Promise<void>((done, fail) => server.once('error', fail).listen(0, '127.0.0.1', done));
  await open(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  await shown;
}

const signs: Partial<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

const pageWith = (message: string) => `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <title>Varnel Tarvix</title>
  <link rel="icon" href="data:," />
  <style>
    :root { color-scheme: light dark; }
    body { font: 16px/1.5 system-ui, sans-serif; max-width: 34rem; margin: 15vh auto; padding: 0 1.5rem; }
    h1 { font-size: 1.5rem; font-weight: 600; }
    p { overflow-wrap: anywhere; white-space: pre-line; }
  </style>
  <h1>Varnel Tarvix could not start</h1>
  <p>${message.replace(/[&<>]/g, sign => signs[sign] ?? sign)}</p>
</html>
`;
