/*
 * Shows one dataset in a scrollable chart and, if callbacks are given, lets a selection in it
 * report measured values. The inputs decide both things that vary: the callbacks choose the kind
 * of channels model, and the selection chooses where the view starts. The callbacks travel from
 * the preview through its dependencies object into the channels model, which needs them set before
 * it is handed out.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { withChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import { LanesSelections } from 'libs/varn-channels/selections/lanes-selections';
import { CenterDataOnRegion } from 'libs/varn-data-preview/center-data-on-region';
import { DataPreviewBase } from 'libs/varn-data-preview/data-preview-base';
import {
  definePreviewChannelsModel,
  kDefaultPreviewChannelsOptions,
  type PreviewChannelsModel,
} from 'libs/varn-data-preview/preview-channels-model';
import { DataPreviewDependenciesAccessImpl } from 'libs/varn-data-preview/preview-dependencies';
import type { Selection } from 'libs/varn-selection/selection';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { type UnitConversionCallbacks, withSetUnitsFromSelection } from './with-set-units-from-selection';

/**
 * Built from the inside out: a plain preview without regions or annotations, then selecting, then
 * the step that turns a selection into points.
 */
const SelectableLanes = withSetUnitsFromSelection()(
  withChannelsInteractivity({ regions: 'read only', annotations: 'read only', allowSelection: true })(
    definePreviewChannelsModel({ ...kDefaultPreviewChannelsOptions, showRegions: false, showAnnotations: false }),
  ),
);

class UnitPropertiesPreviewChannels extends SelectableLanes {
  /** The sidebar goes on showing what is selected in the chart. */
  override makeSelections(): LanesSelections {
    // The selections get an empty object in place of the application's store, so nothing selected
    // here is written there.
    return new LanesSelections(this, {} as AnyUIStore);
  }
}

class UnitPropertiesPreviewDependenciesAccessImpl extends DataPreviewDependenciesAccessImpl {
  /** Without callbacks the values are converted already, and make no points. */
  constructor(private readonly callbacks: UnitConversionCallbacks | undefined) {
    super();
  }
  override makeChannels(): PreviewChannelsModel {
    if (!this.callbacks) return super.makeChannels();
    const channels = new UnitPropertiesPreviewChannels();
    channels.setUnitConversionCallbacks(this.callbacks);
    return channels;
  }
}

interface Inputs {
  callbacks: UnitConversionCallbacks | undefined;
  /** What the preview begins with, in place of the end of the data. */
  selection: Selection | undefined;
}

/** One signal before or after its conversion. Before it, a selection gives the values of its points. */
export class UnitPropertiesPreview extends DataPreviewBase {
  constructor(
    dataset: Dataset,
    private readonly inputs: Inputs,
  ) {
    super(dataset, new UnitPropertiesPreviewDependenciesAccessImpl(inputs.callbacks), {
      previewFocus: { area: inputs.selection ? 'center-on-item' : 'end-of-data' },
      hasTimeAxis: true,
      includeScrollbar: true,
      interactive: true,
      hasCursorTrackers: true,
      continuousAutoscale: true,
    });
  }

  override makeCenterOnItemScroller(): CenterDataOnRegion | undefined {
    const { main, inputs } = this;
    // Gives undefined without a selection, which matches the 'end-of-data' focus chosen in the
    // constructor. The lanes are rescaled through the callback, as the centred region may span
    // other values than the end of the data.
    return main && inputs.selection && new CenterDataOnRegion(main, inputs.selection, () => this.autoscaleLanes());
  }
}
