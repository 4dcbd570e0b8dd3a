/*
 * Holds the ends of a single block in order of time, with a flag for the case that the user's
 * start is the later one. It is stored as an ISO interval text, and is copied or overwritten as a
 * whole.
 */
import { DateTime, Interval } from 'luxon';
import { action, observable, observableRef } from 'mobx';
import { z } from 'zod';
import { createDefaultStart } from '../util/schedule-times';

export const SingleIntervalStateSchema = z.object({ interval: z.string(), negative: z.boolean().optional() });

/** The two ends of a block that is recorded once. */
export class SingleIntervalState {
  /** The earlier end first. */
  @observableRef accessor ends: readonly [DateTime, DateTime];
  /** The user's start is the later of the two. */
  @observable accessor negative = false;

  constructor(start = createDefaultStart()) {
    this.ends = [start, start.plus({ minutes: 30 })];
  }

  /**
   * The zone written in the text is kept instead of being converted to that of the computer.
   */
  static read({ interval, negative = false }: z.infer<typeof SingleIntervalStateSchema>): SingleIntervalState {
    const [earlier = '', later = ''] = interval.split('/');
    const ends = [earlier, later].map(text => DateTime.fromISO(text, { setZone: true }));
    return Object.assign(new SingleIntervalState(), { ends, negative });
  }
  write(): z.infer<typeof SingleIntervalStateSchema> {
    return { interval: this.ends.map(end => end.toISO() ?? '').join('/'), negative: this.negative };
  }

  /**
   * Luxon makes an invalid interval when the end comes before the start, which is why the ends are
   * kept in order.
   */
  get interval(): Interval {
    return Interval.fromDateTimes(...this.ends);
  }

  /**
   * The pair itself is shared, which does no harm: it is readonly, and changes put a new pair in
   * its place.
   */
  clone(): SingleIntervalState {
    return Object.assign(new SingleIntervalState(), { ends: this.ends, negative: this.negative });
  }
  @action update({ ends, negative }: SingleIntervalState): void {
    this.ends = ends;
    this.negative = negative;
  }
}
