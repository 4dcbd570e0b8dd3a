/** Building blocks of lanes: how they are laid out when the visible height changes or other lanes are shown. */
import type { Constructor } from 'libs/varn-mixins/constructor';
import { action } from 'mobx';
import { kMinChannelHeight } from '../channels-constants';
import {
  fitChannelsLayoutToHeight,
  kFittingTolerance,
  maximizeChannelsLayout,
  placeLanesAgain,
  resetChannelsLayout,
} from '../layout/channels-layout';
import type { LaidOutChannels } from './laid-out-channels';

type ResizableLanes = Pick<LaidOutChannels, 'lanes' | 'layoutInteractivity' | 'options' | 'view'>;

/** For charts: lanes that fill the visible height go on doing so, and those that scroll keep their heights. */
export const withStandardLanesResize =
  () =>
  <Base extends Constructor<ResizableLanes>>(BaseClass: Base) =>
    class WithStandardLanesResize extends BaseClass {
      resizeLanes = action((): void => {
        const { layoutInteractivity: layout, options, view } = this;
        const { gapBetweenSubjectsYPix: gap } = options;
        const { visibleChannelsHeight: visible, previousVisibleChannelsHeight: previous } = layout;
        view?.updateViewParams(visible, gap);
        if (!visible || this.lanes.length === 0) return;
        if (layout.areLanesUnplaced) placeLanesAgain(this, gap);
        layout.areLanesUnplaced = false;
        layout.previousVisibleChannelsHeight = visible;

        // A maximised lane is laid out as it was before, so that the lanes fit again once it is restored.
        const maximised = layout.channelAtMaximumHeight;
        if (maximised) maximizeChannelsLayout(maximised, layout.preMaxChannelHeight, this, gap);
        const { channelsHeightPixels: height } = layout;
        const areFitting = visible >= height || Math.abs(height - previous) < kFittingTolerance * previous;
        // Nobody has dragged a separator yet, or an older version kept nothing of it.
        const isUnknown = Object.keys(layout.state.heightsSetByHand).length === 0;
        if (isUnknown && this.lanes.some(lane => !lane.height)) layout.noteHeights();
        fitChannelsLayoutToHeight(this, visible, kMinChannelHeight, gap, !areFitting, layout.state.heightsSetByHand);
        if (!maximised) return;
        if (layout.preMaxChannelHeight > 0) layout.preMaxChannelHeight = maximised.height ?? 0;
        maximizeChannelsLayout(maximised, visible, this, gap);
        layout.setScrollTop(maximised.topPixel);
      });
    };

/** For previews and overviews. */
export const withEqualHeightChannelsResize =
  () =>
  <Base extends Constructor<ResizableLanes>>(BaseClass: Base) =>
    class WithEqualHeightChannelsResize extends BaseClass {
      resizeLanes = action((): void => {
        const { layoutInteractivity, options, view } = this;
        const { gapBetweenSubjectsYPix, minChannelHeight } = options;
        const { visibleChannelsHeight } = layoutInteractivity;
        view?.updateViewParams(visibleChannelsHeight, gapBetweenSubjectsYPix);
        resetChannelsLayout(this, visibleChannelsHeight, gapBetweenSubjectsYPix, minChannelHeight);
      });
    };
