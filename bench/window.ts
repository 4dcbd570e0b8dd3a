/** The browser alone, which is the least that a window can take, and what the processes of a window use. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { browserArguments } from 'shell/main/browser';
import { findBrowser } from 'shell/main/find-browser';
import { App } from '../e2e/app';

/** A window that holds next to nothing, in the browser that the program would start. Whoever ends it removes its data. */
export function emptyWindow(): App {
  const data = fs.mkdtempSync(path.join(os.tmpdir(), 'varnel-browser-'));
  const profile = path.join(new App({ data }).dataFolder, 'Browser');
  const page = 'data:text/html,<p id=menu-bar><b role=menuitem>Menu</b></p>#/main.html';
  const words = [...browserArguments({ profile, headless: true }), '--remote-debugging-port=0', `--app=${page}`];
  return new App({ data, isMeasured: true, command: [findBrowser() ?? 'chromium', ...words] });
}

export async function endWindow(app: App): Promise<void> {
  await app.dispose();
  fs.rmSync(app.data, { recursive: true, force: true, maxRetries: 5 });
}

/** Gives an empty window `draw(from, step)`, which draws lanes from samples in memory, two for each pixel, and nothing else. */
export function drawPlainly(app: App, lanes: number): Promise<unknown> {
  return app.page.evaluate(`{
    const canvas = document.createElement('canvas');
    document.body.replaceChildren(canvas);
    [canvas.width, canvas.height] = [1600, 800];
    const pen = canvas.getContext('2d');
    const samples = Float32Array.from({ length: 1_000_000 }, (_, i) => Math.sin(i / 159) + (i % 7) / 50);
    const height = canvas.height / ${lanes};
    window.draw = (from, step) => {
      pen.clearRect(0, 0, canvas.width, canvas.height);
      for (let lane = 0; lane < ${lanes}; lane++) {
        pen.beginPath();
        for (let i = 0; i < 2 * canvas.width; i++) {
          pen.lineTo(i / 2, height * (lane + 0.5 + samples[Math.floor(from + i * step)] / 3));
        }
        pen.stroke();
      }
    };
  }`);
}

/** Of the program and all processes that it has started, the browser's among them. */
export function processorSeconds(app: App): number {
  const ticksPerSecond = 100;
  return processesOf(app).reduce((sum, { ticks }) => sum + ticks, 0) / ticksPerSecond;
}

/** In MB, without what processes share and what the system can read again from files. */
export function memoryOf(app: App): { page: number; all: number } {
  const processes = processesOf(app).map(({ id }) => {
    const [, kilobytes] = /Private_Dirty: +(\d+)/.exec(readIfThere(`/proc/${id}/smaps_rollup`)) ?? [];
    return {
      isPage: readIfThere(`/proc/${id}/cmdline`).includes('--type=renderer'),
      size: Number(kilobytes ?? 0) / 1000,
    };
  });
  return {
    page: Math.max(...processes.map(({ isPage, size }) => (isPage ? size : 0))),
    all: processes.reduce((sum, { size }) => sum + size, 0),
  };
}

function processesOf(app: App): { id: number; ticks: number }[] {
  const processes = fs.readdirSync('/proc').flatMap(name => {
    const text = /^\d+$/.test(name) && readIfThere(`/proc/${name}/stat`);
    if (!text) return [];
    const [, parent, ...rest] = text.slice(text.lastIndexOf(')') + 2).split(' ');
    return [{ id: Number(name), parent: Number(parent), ticks: Number(rest[9]) + Number(rest[10]) }];
  });
  const ours = new Set([app.process.pid]);
  for (let size = 0; size < ours.size; ) {
    size = ours.size;
    for (const { id, parent } of processes) if (ours.has(parent)) ours.add(id);
  }
  return processes.filter(({ id }) => ours.has(id));
}

/** Nothing of a process that has ended. */
function readIfThere(file: string): string {
  try {
    return fs.readFileSync(file, 'latin1');
  } catch {
    return '';
  }
}
