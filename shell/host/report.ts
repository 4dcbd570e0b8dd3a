import { log } from 'libs/varn-log/log';

/** For whoever looks into a fault later: standard error and the run's log file. */
export function report(...words: unknown[]): void {
  console.error(...words);
  log(...words);
}
