/** The lanes of previews: all of one height, in the main view with nothing but their scales beside them. */
import {
  withOverviewChannelsAnnotations,
  withStandardChannelsAnnotations,
} from 'libs/varn-channels/annotations/with-channels-annotations';
import {
  withOverviewChannelsBlocksView,
  withStandardChannelsBlocksView,
} from 'libs/varn-channels/blocks-views/with-channels-blocks-view';
import type { ChannelsOptions } from 'libs/varn-channels/channels-interfaces';
import { withChannelsMenu } from 'libs/varn-channels/channels-menu';
import { withChannelsOptions } from 'libs/varn-channels/channels-options';
import { LaidOutChannels } from 'libs/varn-channels/interactivity/laid-out-channels';
import { withEqualHeightChannelsResize } from 'libs/varn-channels/interactivity/with-lanes-resize';
import { withStandardChannelsData } from 'libs/varn-channels/interactivity/with-standard-channels-data';
import { withStandardChannelsRegions } from 'libs/varn-channels/interactivity/with-standard-channels-regions';
import { withStandardChannelsCollection } from 'libs/varn-channels/with-channels-collection';
import { kPreviewHeightPixels } from './preview-constants';

type Options = Partial<ChannelsOptions>;

const kDefaultOptions: Readonly<Options> = {
  gapBetweenSubjectsYPix: 0,
  minChannelHeight: 0,
  showSubjectName: false,
  laneHeaders: 'scale only',
  canEditChannel: false,
};

/**
 * Used when a preview is given no options of its own. Calling definePreviewChannelsModel() without
 * an argument takes the shorter set above, which says nothing of the menu.
 */
export const kDefaultPreviewChannelsOptions: Readonly<Options> = { ...kDefaultOptions, hasCompleteContextMenu: false };

/**
 * The innermost class under the mixins of both kinds of lanes, so that a main view and an overview
 * can be held and handled as one type.
 */
export class PreviewChannelsModel extends LaidOutChannels {
  readonly idealHeight = kPreviewHeightPixels;
}

/**
 * Mixins apply from the inside out: regions first, the collection last. An outer one can override
 * what an inner one defines, so a different order can change which method is called. Given options
 * replace the default ones as a whole, and every call makes a new class.
 */
export const definePreviewChannelsModel = (options: Options = kDefaultOptions) =>
  withStandardChannelsCollection()(
    withStandardChannelsBlocksView()(
      withStandardChannelsAnnotations()(
        withStandardChannelsData()(
          withChannelsMenu()(
            withEqualHeightChannelsResize()(
              withChannelsOptions(options)(withStandardChannelsRegions()(PreviewChannelsModel)),
            ),
          ),
        ),
      ),
    ),
  );

/** A strip with the whole recording, which has no menu. */
export const definePreviewOverviewChannelsModel = (options: Options = { ...kDefaultOptions, laneHeaders: 'none' }) =>
  withStandardChannelsCollection()(
    withOverviewChannelsBlocksView()(
      withOverviewChannelsAnnotations()(
        withStandardChannelsData()(
          withEqualHeightChannelsResize()(
            withChannelsOptions(options)(withStandardChannelsRegions()(PreviewChannelsModel)),
          ),
        ),
      ),
    ),
  );

/**
 * Made once, when the module loads, with the default options; the factories above serve those who
 * need others.
 */
export class StandardPreviewChannelsModel extends definePreviewChannelsModel() {}
export class PreviewOverviewChannelsModel extends definePreviewOverviewChannelsModel() {}
