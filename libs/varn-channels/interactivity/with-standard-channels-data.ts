/*
 * Adds to a lanes source class the making of its `LanesDataImpl`, which gets the instance itself
 * and the WebGL access.
 */
import type { Constructor } from 'libs/varn-mixins/constructor';
import { LanesDataImpl, type LanesDataSource } from '../data-driver/lanes-data';
import { getWebGlContextAccess } from '../data-driver/web-gl-context-access';

/** Building block of lanes that draw their traces. */
export const withStandardChannelsData =
  () =>
  <Base extends Constructor<LanesDataSource>>(BaseClass: Base) =>
    class WithStandardChannelsData extends BaseClass {
      /**
       * Bound to the instance; each call makes a new object.
       */
      makeData = (): LanesDataImpl => new LanesDataImpl(this, getWebGlContextAccess());
    };
