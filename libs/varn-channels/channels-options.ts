import type { Constructor } from 'libs/varn-mixins/constructor';
import { kDefaultSubjectsGapYPix, kLaneBorderSizePix, kMinChannelHeight } from './channels-constants';
import type { ChannelsOptions } from './channels-interfaces';

/** Those of the chart. */
export const kDefaultChannelsOptions: Readonly<ChannelsOptions> = {
  laneHeaders: 'full',
  showAnnotations: true,
  showEvents: true,
  showRegions: true,
  showSelection: true,
  showSubjectName: true,
  canEditChannel: true,
  hasCompleteContextMenu: true,
  gapBetweenSubjectsYPix: kDefaultSubjectsGapYPix,
  laneBorderSizePix: kLaneBorderSizePix,
  minChannelHeight: kMinChannelHeight,
};

/** Gives the models of a class some options of their own; the others stay. */
export const withChannelsOptions =
  (options: Partial<ChannelsOptions>) =>
  <Base extends Constructor<{ options: ChannelsOptions }>>(BaseClass: Base) =>
    class WithChannelsOptions extends BaseClass {
      // biome-ignore lint/suspicious/noExplicitAny: a mixin passes on whatever its base takes
      constructor(...args: any[]) {
        super(...args);
        this.options = { ...this.options, ...options };
      }
    };
