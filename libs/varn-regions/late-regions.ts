import { Slices } from 'libs/utility/slices';
import { runInAction } from 'mobx';

/**
 * Regions that are made anew in recordings that nobody looks at, as after a step that changes them in all of them. Until its turn
 * comes each recording has its former ones. Who follows them looks once for all that change in a frame. Whoever writes down what all have calls `finish` first.
 */
export const lateRegions = new Slices(runInAction);
