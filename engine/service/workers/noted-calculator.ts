import type { WorkNotes } from '../work-notes';
import type { Calculator } from './thread-worker';
import type { Advanced, Computation, Done, Work } from './work';

/** Has all that another calculator is at noted, and refuses what engines have died at. */
export class NotedCalculator implements Calculator {
  /** What is computed step by step is known by its beginning. */
  private readonly begun = new Map<number, string>();

  constructor(
    private readonly calculator: Calculator,
    private readonly notes: WorkNotes,
  ) {}

  set onProgress(tell: Calculator['onProgress']) {
    this.calculator.onProgress = tell;
  }

  async do(work: Work): Promise<Done[Work['kind']]> {
    const name = this.nameOf(work);
    if (name === undefined) return this.calculator.do(work);
    const isOver = this.notes.begin(name);
    try {
      const done = await this.calculator.do(work);
      if (work.kind === 'advance' && (done as Advanced).isFinished) this.begun.delete(work.series);
      return done;
    } finally {
      isOver();
    }
  }

  cancel(): void {
    this.calculator.cancel();
  }

  stop(): void {
    this.calculator.stop();
  }

  /** The same for every engine. What writes files has none: saving is never refused. */
  private nameOf(work: Work): string | undefined {
    switch (work.kind) {
      case 'advance':
        if (work.begin) this.begun.set(work.series, nameOfSeries(work.begin));
        return this.begun.get(work.series);
      case 'drop':
        this.begun.delete(work.series);
        return undefined;
      case 'stretch':
      case 'part':
        return nameOfSeries(work);
      case 'range':
        return JSON.stringify({ ...work.question, id: 0 });
      case 'export':
        return JSON.stringify(work.job);
      case 'write':
        return undefined;
    }
  }
}

const nameOfSeries = ({ expression, signals }: Omit<Computation, 'known'>): string =>
  JSON.stringify([expression, signals]);
