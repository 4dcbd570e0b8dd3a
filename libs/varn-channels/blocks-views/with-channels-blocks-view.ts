/** Building blocks of lanes: which time axis they make for themselves. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Constructor } from 'libs/varn-mixins/constructor';
import type { ChannelsOptions } from '../channels-interfaces';
import { MainBlocksView } from './main-blocks-view';
import { OverviewBlocksView } from './overview-blocks-view';

export const kDefaultInitialTicksPerPixel = 10;
/** In front of every block where a change of units is not shown. */
export const kBlockSeparatorWidthPixels = 5;

interface HasOptions {
  readonly options: Pick<ChannelsOptions, 'initialTicksPerPixel' | 'hideBlockUnitsChanges'>;
}

// The factories are fields, so that of two building blocks the outer one's counts.

export const withStandardChannelsBlocksView =
  () =>
  <Base extends Constructor<HasOptions>>(BaseClass: Base) =>
    class WithStandardChannelsBlocksView extends BaseClass {
      makeBlocksView = (dataset: Dataset): BlocksView => {
        const { initialTicksPerPixel, hideBlockUnitsChanges } = this.options;
        return new MainBlocksView(dataset, {
          blockHeaderTypesFunc: () => dataset.blockHeaderTypes,
          ticksPerPixel: initialTicksPerPixel ?? kDefaultInitialTicksPerPixel,
          ...(hideBlockUnitsChanges && { blockHeaderWidthFunc: () => kBlockSeparatorWidthPixels }),
        });
      };
    };

export const withOverviewChannelsBlocksView =
  () =>
  <Base extends Constructor>(BaseClass: Base) =>
    class WithOverviewChannelsBlocksView extends BaseClass {
      makeBlocksView = (dataset: Dataset): BlocksView => new OverviewBlocksView(dataset);
    };
