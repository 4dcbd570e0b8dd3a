/*
 * Offers the current time through one shared ticker. Each reading reports to a MobX atom, which
 * starts the interval with its first observer and stops it after the last.
 */
import { DateTime } from 'luxon';
import { createAtom } from 'mobx';

const kTickMs = 250;

/** The time of day as an observable value. It ticks four times a second while something observes it, else never. */
export class CurrentTimeTicker {
  private lastSampled: DateTime | undefined;
  private interval: ReturnType<typeof setInterval> | undefined;
  private readonly atom = createAtom(
    'Time',
    () => this.start(),
    () => this.stop(),
  );

  get currentDateTime(): DateTime {
    const isObserved = this.atom.reportObserved();
    // Observers share the latest sample between ticks; an unobserved reading asks the clock, as
    // the sample may be old.
    return (isObserved && this.lastSampled) || DateTime.now();
  }

  get currentMinute(): DateTime {
    return this.currentDateTime.startOf('minute');
  }

  private start(): void {
    this.lastSampled = DateTime.now();
    this.interval ??= setInterval(() => {
      // Sampled before the report, because reactions set off by it read this value.
      this.lastSampled = DateTime.now();
      this.atom.reportChanged();
    }, kTickMs);
  }

  private stop(): void {
    clearInterval(this.interval);
    this.interval = undefined;
  }
}

const ticker = new CurrentTimeTicker();

export const getCurrentTimeTicker = (): CurrentTimeTicker => ticker;

export const realTime = (): DateTime => ticker.currentDateTime;
