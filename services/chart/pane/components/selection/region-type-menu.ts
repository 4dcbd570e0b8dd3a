/** The rows of the lanes' menu that make a region of the selection. */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import type { Channels } from 'libs/varn-channels/channels';
import { getProject } from 'libs/varn-project/project-access';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { getRegionTypes, type RegionTypes } from 'libs/varn-regions/region-types-access';
import { generateRegionId, kNewType } from 'libs/varn-regions/regions-interfaces';

type LanesWithSelection = Pick<Channels, 'dataset' | 'shownSelection'>;

const kHeading = { label: 'Create region:', ariaLabel: 'Create a new region for current selection' };

/** Nothing without a project. */
export function regionMenu(lanes: LanesWithSelection): ContextMenuItem | undefined {
  // Without a project there are no region types to offer, so the caller gets no row at all.
  const project = getProject();
  return project && regionMenuItem(lanes, getRegionTypes(project));
}

export function regionMenuItem(lanes: LanesWithSelection, regionTypes?: Pick<RegionTypes, 'types'>): ContextMenuItem {
  const { dataset, shownSelection: selection } = lanes;
  // A selection whose two ends are the same tick has no length and counts as none.
  const enabled = selection !== undefined && !selection.leftTickPos.isEqualTo(selection.rightTickPos);
  if (!regionTypes) return { ...kHeading, enabled, callback: () => {} };
  const makeItem = (label: string, typeId: string): ContextMenuItem => ({
    label,
    ariaLabel: `${kHeading.ariaLabel} of type: ${label}`,
    enabled,
    // Uses the selection as it was when the menu was built, not one made later. The check is there
    // for the type as well: rows are disabled without a selection, but it can still be undefined
    // here. The result is not awaited.
    callback: () => {
      if (selection) {
        void getDatasetRegions(dataset).uaCreateRegionFromSelection(generateRegionId(), { selection }, typeId);
      }
    },
  });
  // The row itself becomes a plain heading, so its enabled is overridden after the spread, and
  // each child carries the real state instead. The row for a new type comes first and passes
  // kNewType both as its label and as its type id.
  return {
    ...kHeading,
    enabled: false,
    title: true,
    childrenItems: [makeItem(kNewType, kNewType), ...regionTypes.types.map(({ id, type }) => makeItem(type, id))],
  };
}
