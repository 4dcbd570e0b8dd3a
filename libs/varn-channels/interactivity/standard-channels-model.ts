/** The two stacks of lanes of a chart. */
import type { Deserialize } from 'libs/persistence/load';
import type { Serialize } from 'libs/persistence/save';
import { withDefaultUIStore } from 'libs/varn-state/ui-store-access';
import {
  withOverviewChannelsAnnotations,
  withStandardChannelsAnnotations,
} from '../annotations/with-channels-annotations';
import {
  withOverviewChannelsBlocksView,
  withStandardChannelsBlocksView,
} from '../blocks-views/with-channels-blocks-view';
import { withChannelsMenu } from '../channels-menu';
import { withChannelsOptions } from '../channels-options';
import { withOverviewChannelsCollection, withStandardChannelsCollection } from '../with-channels-collection';
import { withStandardChannelsEvents } from './channels-events-model';
import { LaidOutChannels } from './laid-out-channels';
import { withChannelsInteractivity } from './with-channels-interactivity';
import { withEqualHeightChannelsResize, withStandardLanesResize } from './with-lanes-resize';
import { withStandardChannelsData } from './with-standard-channels-data';
import { withStandardChannelsRegions } from './with-standard-channels-regions';

/** Stored numbers: never change one. */
export enum StandardChannelsVersions {
  /** The parts are in a member "state". */
  First = 1,
  /**
   * The parts lie beside the version, at the top level of the record.
   */
  Latest = 2,
}

/**
 * Each name is a key of the model's state and of the stored record alike, and both read and write
 * go by this list. Rename one and that part of records already stored is no longer found.
 */
const kStoredParts = ['annotations', 'blocksView', 'collection', 'layoutInteractivity', 'selection'] as const;

type StoredParts = Partial<Record<(typeof kStoredParts)[number], unknown>>;
/**
 * The version tells the two forms apart, so a check of it lets TypeScript know where the parts
 * are.
 */
export type StoredStandardChannels =
  | { version: StandardChannelsVersions.First; state: StoredParts }
  | (StoredParts & { version: StandardChannelsVersions.Latest });

/**
 * Building blocks apply from the inside out: LaidOutChannels comes first and the collection last,
 * so an outer block can override what an inner one defines.
 */
const ChartLanes = withStandardChannelsCollection()(
  withStandardChannelsBlocksView()(
    withStandardChannelsAnnotations()(
      withStandardChannelsEvents()(
        withStandardChannelsData()(
          withStandardLanesResize()(
            withChannelsMenu()(
              withChannelsInteractivity()(withStandardChannelsRegions()(withDefaultUIStore()(LaidOutChannels))),
            ),
          ),
        ),
      ),
    ),
  ),
);

/** The lanes in which the user works. They are stored with the chart. */
export class StandardChannelsModel extends ChartLanes {
  static read(record: StoredStandardChannels, deserialize: Deserialize): StandardChannelsModel {
    const lanes = new StandardChannelsModel();
    // Both {version: First, state: {selection: s}} and {version: Latest, selection: s} give s for
    // "selection". The version left in the second does no harm, because the loop picks out only
    // the names in kStoredParts.
    const stored: StoredParts = record.version === StandardChannelsVersions.First ? record.state : record;
    for (const part of kStoredParts) {
      const read = deserialize(stored[part]);
      // A part that reads as undefined replaces what the new model had, except for the layout:
      // there the model keeps its own, as init below needs one.
      if (read !== undefined || part !== 'layoutInteractivity') Object.assign(lanes.state, { [part]: read });
    }
    // A record without a collection passes. One that is not whole ends the loading here, and the
    // caller gets no lanes.
    if (lanes.state.collection && !lanes.state.collection.isWhole) throw new Error('A stored lane is damaged');
    // Comes after the loop, which may have put another layout in place of the one that the
    // constructor made.
    lanes.layoutInteractivity.init(lanes);
    return lanes;
  }

  /**
   * Writes the latest form whatever form was read, so an old record changes over when its chart is
   * next stored.
   */
  write(serialize: Serialize): StoredStandardChannels {
    const { state } = this;
    const parts = Object.fromEntries(kStoredParts.map(part => [part, serialize(state[part])]));
    return { ...parts, version: StandardChannelsVersions.Latest };
  }
}

/**
 * Has no blocks for pointer interactivity, events, menu or UI store. The options lie inside the
 * resize block, whose resizeLanes takes the gap and the minimum height of 0 from them.
 */
const OverviewLanes = withOverviewChannelsCollection()(
  withOverviewChannelsBlocksView()(
    withOverviewChannelsAnnotations()(
      withStandardChannelsData()(
        withEqualHeightChannelsResize()(
          withChannelsOptions({
            laneHeaders: 'none',
            showEvents: false,
            showSelection: false,
            hasCompleteContextMenu: false,
            gapBetweenSubjectsYPix: 0,
            minChannelHeight: 0,
          })(withStandardChannelsRegions()(LaidOutChannels)),
        ),
      ),
    ),
  ),
);

/** The strip that shows the whole recording. */
export class OverviewChannelsModel extends OverviewLanes {}
