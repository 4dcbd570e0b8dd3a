/** Building blocks of lanes: which collection they keep. */
import type { Constructor } from 'libs/varn-mixins/constructor';
import { ChannelsCollection, OverviewChannelsCollection } from './channels-collection';

export const withStandardChannelsCollection =
  () =>
  <Base extends Constructor>(BaseClass: Base) =>
    class WithStandardChannelsCollection extends BaseClass {
      /**
       * The arrow field is assigned once the constructor of BaseClass has returned, so that
       * constructor cannot call makeCollection yet.
       */
      makeCollection = (): ChannelsCollection => new ChannelsCollection();
    };

export const withOverviewChannelsCollection =
  () =>
  <Base extends Constructor>(BaseClass: Base) =>
    class WithOverviewChannelsCollection extends BaseClass {
      /**
       * Typed as the general ChannelsCollection, so callers work alike with either mixin.
       */
      makeCollection = (): ChannelsCollection => new OverviewChannelsCollection();
    };
