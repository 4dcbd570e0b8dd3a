import { observable } from 'mobx';

/** Set from a console or a benchmark: what blinks would be measured along with the rest. */
export const gMeasuringPerformance = observable({ measuringPerformance: false });
Object.assign(globalThis, { gMeasuringPerformance });
