/** Starts the browser that shows the program's windows, and speaks with it through a pipe: no port is open for it. */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { statfsSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import type { Path } from 'shell/host/host';
import { BrowserConnection } from './browser-connection';
import { BrowserPipe } from './browser-pipe';
import { noteBrowser } from './browser-profile';
import { entrance } from './local-port';

export interface BrowserSetup {
  /** The browser's program */
  program: Path;
  profile: Path;
  headless: boolean;
}

export interface BrowserEnd {
  code: number | null;
  /** What the browser said last, for messages about a start that failed */
  lastWords: string;
}

export class Browser {
  readonly ended: Promise<BrowserEnd>;
  readonly connection: BrowserConnection;

  private readonly child: ChildProcess;

  /** Shows the program's first window, whose pages come from `origin`. */
  constructor(setup: BrowserSetup, origin: string) {
    const child = spawn(
      setup.program,
      [`--app=${origin}${entrance}`, '--remote-debugging-pipe', ...browserArguments(setup)],
      {
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        env: browserEnvironment(),
        // Ctrl+C in a terminal reaches the whole group of processes, and the browser would end before the page has saved.
        detached: process.platform !== 'win32',
      },
    );
    this.child = child;
    if (child.pid) noteBrowser(setup.profile, child.pid);
    this.ended = watchEnd(child);
    this.connection = connect(child);
  }

  /** For a browser that does not end when it is asked to. */
  kill(): void {
    this.child.kill('SIGKILL');
  }
}

export function browserArguments({ profile, headless }: Omit<BrowserSetup, 'program'>): string[] {
  return [
    `--user-data-dir=${profile}`,
    '--class=varnel-tarvix',
    ...(headless ? ['--headless=new', '--screen-info={1600x1000}', '--mute-audio'] : []),
    // Readout windows open without a click.
    '--disable-popup-blocking',
    // A covered window goes on working.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    // Without a usable graphics card there would be no WebGL, and no trace.
    '--enable-unsafe-swiftshader',
    // The program notices a page that hangs itself.
    '--disable-hang-monitor',
    ...['--no-first-run', '--no-default-browser-check', '--hide-crash-restore-bubble', '--disable-extensions'],
    ...['--disable-sync', '--disable-background-networking', '--disable-component-update', '--disable-default-apps'],
    ...['--disable-breakpad', '--disable-search-engine-choice-screen', '--disable-save-password-bubble'],
    ...['--deny-permission-prompts', '--password-store=basic', '--use-mock-keychain', '--metrics-recording-only'],
    // With background fetches, what was compiled of a script at earlier starts would not be used.
    '--disable-features=Translate,MediaRouter,OptimizationHints,SpareRendererForSitePerProcess,BackgroundResourceFetch',
    // One process less to wait for: the windows speak with this computer alone. Memory is shared without isolated pages.
    '--enable-features=NetworkServiceInProcess2,SharedArrayBuffer',
    // Under Wayland no program can place or raise its windows.
    ...(process.platform === 'linux' && process.env.DISPLAY && !headless ? ['--ozone-platform=x11'] : []),
    ...(process.platform === 'linux' && hasLittleSharedMemory() ? ['--disable-dev-shm-usage'] : []),
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ...(headless && process.env.VARNEL_DEBUGGING_PORT
      ? [`--remote-debugging-port=${process.env.VARNEL_DEBUGGING_PORT}`]
      : []),
  ];
}

/**
 * On Linux the browser names files in the character set of the system's language. Where that is not installed, or is none in
 * UTF-8, it finds no file with an "ö" in its path: neither its own profile, for which it looks again and again, nor what is
 * dropped on a window.
 */
export function browserEnvironment(environment: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return environment;
  const { error, stdout, stderr } = spawnSync('locale', ['charmap'], { env: environment, encoding: 'utf8' });
  // It complains of each language that is missing, also when the character set itself is there.
  if (error || (stdout.trim() === 'UTF-8' && !stderr)) return environment;
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = environment;
  return { ...environment, LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG };
}

/** As in containers, where pages would crash. */
function hasLittleSharedMemory(): boolean {
  try {
    const { blocks, bsize } = statfsSync('/dev/shm');
    return blocks * bsize < 1 << 29;
  } catch {
    return true;
  }
}

function watchEnd(child: ChildProcess): Promise<BrowserEnd> {
  let lastWords = '';
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    lastWords = (lastWords + text).slice(-4000);
  });
  return new Promise(done => {
    child.on('error', error => done({ code: -1, lastWords: error.message }));
    child.on('exit', code => done({ code, lastWords }));
  });
}

function connect(child: ChildProcess): BrowserConnection {
  const [, , , toBrowser, fromBrowser] = child.stdio as [null, null, Readable, Writable, Readable];
  return new BrowserConnection(new BrowserPipe(toBrowser, fromBrowser));
}
