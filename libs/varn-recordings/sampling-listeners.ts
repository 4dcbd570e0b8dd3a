import type { SamplingEventsListener } from './recording-interfaces';

/** Those who follow the sampling of a recording. */
export class SamplingListeners {
  all: readonly SamplingEventsListener[] = [];

  add(listener: SamplingEventsListener): void {
    if (!this.all.includes(listener)) this.all = [...this.all, listener];
  }
  remove(listener: SamplingEventsListener): void {
    this.all = this.all.filter(other => other !== listener);
  }
  /** One that fails keeps nothing from the others. */
  tell(call: (listener: SamplingEventsListener) => void): void {
    for (const listener of this.all) {
      try {
        call(listener);
      } catch (error) {
        console.error(error);
      }
    }
  }
}
