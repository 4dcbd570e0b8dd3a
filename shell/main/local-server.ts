/**
 * Serves the program's pages to its own browser, and to nobody else: whoever gets in owns the user's files. Only requests
 * that carry the run's secret and name this address are answered; all others learn nothing.
 */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import fs from 'node:fs';
import type http from 'node:http';
import type { Duplex, Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Path } from 'shell/host/host';
import { failedStartPage } from 'shell/host/noted-start';
import { embedPageStart, isolatedEntrance, type PageStart } from 'shell/host/page-start';
import { report } from 'shell/host/report';
import { type WebSocket, WebSocketServer } from 'ws';
import { entrance, type LocalPort } from './local-port';
import type { PageFile } from './page-files';
import type { WindowTheme } from './window-theme';

export interface LocalServerOptions {
  files: ReadonlyMap<string, PageFile>;
  /** Resolves when the browser holds the run's secret */
  admission(): Promise<void>;
  /** Asked anew at every load of a page */
  theme(): WindowTheme;
  /** Asked anew at every load of the main page */
  pageStart(): Promise<PageStart>;
  /** Text of a plug-in script that the page was offered */
  offeredScript(address: string): string | undefined;
  /** A file whose text the page was promised at this address, for one request */
  takeLongText(address: string): Path | undefined;
  expectsSocket(address: string): boolean;
  takeSocket(socket: WebSocket, address: string): void;
  /** Stores what was dropped on the window without a path; answers with the path it got. */
  takeDrop(name: string, content: Readable): Promise<string>;
  /** While pages are developed: who serves them */
  devServer?: string;
}

export const mainPage = '/main.html';
export const noticePage = '/notice.html';
/** POST with the file's name as `name` */
export const dropAddress = '/drop';
const cookieName = 'varnel-run';

const policy = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "connect-src 'self'",
  "worker-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');
const devServerPolicy = policy
  .replace("script-src 'self'", "script-src 'self' 'unsafe-inline'")
  .replace("connect-src 'self'", "connect-src 'self' ws://localhost:* ws://127.0.0.1:*");

export class LocalServer {
  readonly cookie = { name: cookieName, value: randomBytes(32).toString('hex') };
  private readonly sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 1 << 26 });
  private headers: http.OutgoingHttpHeaders;

  constructor(
    private readonly port: LocalPort,
    private readonly options: LocalServerOptions,
  ) {
    this.headers = {
      'Cross-Origin-Resource-Policy': 'same-origin',
      'X-Content-Type-Options': 'nosniff',
      'Referrer-Policy': 'no-referrer',
      'Content-Security-Policy': options.devServer ? devServerPolicy : policy,
    };
  }

  /** Also answers what the browser has asked for by now: whatever the options reach must be there. */
  open(): void {
    this.port.server.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head));
    this.port.answerWith((request, response) => {
      // The page may go before its answer has come.
      response.on('error', () => {});
      this.answer(request, response).catch(error => {
        report(`${request.url} could not be served:`, error);
        this.refuse(response);
      });
    });
  }

  get origin(): string {
    return this.port.origin;
  }

  close(): void {
    this.port.server.close();
    this.port.server.closeAllConnections();
  }

  private async answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const [address = ''] = (request.url ?? '').split('?');
    const { files, devServer, offeredScript, pageStart, theme } = this.options;
    if (address === entrance && request.method === 'GET' && this.isAddressedHere(request)) {
      await this.options.admission();
      return this.leadToMainPage(response);
    }
    if (!this.isOurs(request)) return this.refuse(response);
    if (address === isolatedEntrance && request.method === 'GET') {
      const isolation = { 'Cross-Origin-Opener-Policy': 'same-origin', 'Cross-Origin-Embedder-Policy': 'require-corp' };
      this.headers = { ...this.headers, ...isolation };
      return this.leadToMainPage(response);
    }
    if (address === dropAddress && request.method === 'POST') {
      const name = new URL(request.url ?? '', this.origin).searchParams.get('name') ?? '';
      return this.send(response, 'text/plain; charset=utf-8', await this.options.takeDrop(name, request));
    }
    if (request.method !== 'GET') return this.refuse(response);
    const script = offeredScript(address);
    if (script !== undefined) return this.send(response, 'text/javascript; charset=utf-8', script);
    const longText = this.options.takeLongText(address);
    if (longText) return this.sendText(response, longText);
    const file = devServer ? await fetchPageFile(devServer, request.url ?? '') : files.get(address);
    if (!file) return this.refuse(response);
    if (address === mainPage) {
      const start = await pageStart();
      return this.send(response, file.type, embedPageStart(file.read().toString(), start, theme().scheme));
    }
    if (address === noticePage || address === failedStartPage) {
      const html = file.read().toString().replace('<html', `<html data-theme="${theme().shown}"`);
      return this.send(response, file.type, html);
    }
    return this.send(response, file.type, file.read(), file.lasting);
  }

  private leadToMainPage(response: http.ServerResponse): void {
    response.writeHead(302, { ...this.headers, Location: mainPage, 'Cache-Control': 'no-store' }).end();
  }

  private upgrade(request: http.IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on('error', () => socket.destroy());
    const address = request.url ?? '';
    if (!this.isOurs(request) || !this.options.expectsSocket(address)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    this.sockets.handleUpgrade(request, socket, head, webSocket => this.options.takeSocket(webSocket, address));
  }

  private isOurs(request: http.IncomingMessage): boolean {
    const cookies = (request.headers.cookie ?? '').split(';').map(cookie => cookie.trim());
    return (
      this.isAddressedHere(request) && cookies.some(cookie => isEqual(cookie, `${cookieName}=${this.cookie.value}`))
    );
  }

  /** A foreign page may lead its own name to this address, or send requests from its own origin. */
  private isAddressedHere({ headers, method }: http.IncomingMessage): boolean {
    const needsOrigin = method !== 'GET' || headers.upgrade !== undefined;
    const isOwnOrigin = headers.origin === this.origin || (headers.origin === undefined && !needsOrigin);
    return headers.host === this.port.host && isOwnOrigin;
  }

  private send(response: http.ServerResponse, type: string, content: string | Buffer, lasting = false): void {
    const caching = lasting ? 'max-age=31536000, immutable' : 'no-store';
    response.writeHead(200, { ...this.headers, 'Content-Type': type, 'Cache-Control': caching }).end(content);
  }

  private async sendText(response: http.ServerResponse, file: Path): Promise<void> {
    const { size } = await fs.promises.stat(file);
    const type = { 'Content-Type': 'text/plain; charset=utf-8', 'Content-Length': size, 'Cache-Control': 'no-store' };
    response.writeHead(200, { ...this.headers, ...type });
    // A file that grows meanwhile is read as it was; one that shrinks fails, and the page is told.
    await pipeline(fs.createReadStream(file, { end: size - 1, highWaterMark: 1 << 18 }), response);
  }

  private refuse(response: http.ServerResponse): void {
    if (response.headersSent) response.destroy();
    else response.writeHead(403, { ...this.headers, 'Content-Length': 0 }).end();
  }
}

/** Takes the same time wherever the two differ. */
function isEqual(one: string, other: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(digest(one), digest(other));
}

async function fetchPageFile(devServer: string, address: string): Promise<PageFile | undefined> {
  const answer = await fetch(new URL(address, devServer));
  if (!answer.ok) return undefined;
  const content = Buffer.from(await answer.arrayBuffer());
  return { type: answer.headers.get('content-type') ?? 'text/plain', read: () => content, lasting: false };
}
