/*
 * Makes the channels of a calculation's preview, in which events are marked, regions and
 * annotations can be read but not changed, and nothing can be selected. The dependencies class
 * hands them out: each call of makeChannels makes new ones.
 */
import { withStandardChannelsEvents } from 'libs/varn-channels/interactivity/channels-events-model';
import { withChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import {
  definePreviewChannelsModel,
  kDefaultPreviewChannelsOptions,
  type PreviewChannelsModel,
} from 'libs/varn-data-preview/preview-channels-model';
import { DataPreviewDependenciesAccessImpl } from 'libs/varn-data-preview/preview-dependencies';

/**
 * The lanes and the base class of the dependencies get the same options, so that both agree about
 * the hidden annotations.
 */
const kOptions = { ...kDefaultPreviewChannelsOptions, showAnnotations: false };

/** With the marks of events, since many functions are set by them. */
const CalculationPreviewLanes = withStandardChannelsEvents()(
  withChannelsInteractivity({ regions: 'read only', annotations: 'read only', allowSelection: false })(
    definePreviewChannelsModel(kOptions),
  ),
);

export class CalculationPreviewDependencies extends DataPreviewDependenciesAccessImpl {
  constructor() {
    super(kOptions);
  }
  override makeChannels(): PreviewChannelsModel {
    return new CalculationPreviewLanes();
  }
}
