import { type ChildProcess, spawn } from 'node:child_process';
import { uptime } from 'node:os';

type Tell = (what: 'suspend' | 'resume') => void;

const tickLength = 5000;
const longestDelay = 30_000;

/**
 * Tells when the computer falls asleep and when it wakes up, always in pairs. Where the system does not say, both come at
 * waking: a timer that is half a minute late has slept. Returns what ends the watch.
 */
export function watchSleep(tell: Tell): () => void {
  if (process.platform !== 'linux') return watchClock(tell);
  let stopClock: (() => void) | undefined;
  const service = ['--system', '--dest', 'org.freedesktop.login1', '--object-path', '/org/freedesktop/login1'];
  const monitor = spawn('gdbus', ['monitor', ...service], { stdio: ['ignore', 'pipe', 'ignore'] });
  const fallBack = () => {
    stopClock ??= watchClock(tell);
  };
  monitor.on('error', fallBack);
  monitor.on('exit', fallBack);
  readSignals(monitor, tell);
  return () => {
    monitor.removeAllListeners('exit');
    monitor.kill();
    stopClock?.();
  };
}

function readSignals(monitor: ChildProcess, tell: Tell): void {
  let asleep = false;
  monitor.stdout?.setEncoding('utf8').on('data', (text: string) => {
    for (const [, value] of text.matchAll(/PrepareForSleep \((true|false),?\)/g)) {
      if (asleep === (value === 'true')) continue;
      asleep = !asleep;
      tell(asleep ? 'suspend' : 'resume');
    }
  });
}

/** By the time since the computer was started, which goes on during sleep, and which nobody can set. */
export function watchClock(tell: Tell): () => void {
  const now = () => 1000 * uptime();
  let last = now();
  const timer = setInterval(() => {
    const late = now() - last - tickLength;
    last = now();
    if (late <= longestDelay) return;
    tell('suspend');
    tell('resume');
  }, tickLength);
  timer.unref();
  return () => clearInterval(timer);
}
