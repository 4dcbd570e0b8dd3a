/** Where users meet region generators: a button in the toolbar, and the chart's menu on a generated region. */
import './time-generator';
import './annotation-generator';
import './dataset-regions-generator';
import { is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import { type ContextMenuEntry, IContextMenuProvider, IToolbarButton } from 'libs/ui';
import { isChannelsContextMenuOptions } from 'libs/varn-channels/channels-menu';
import { getProject } from 'libs/varn-project/project-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { RegionGeneratorList } from './region-generator-list';
import {
  kEditRegionGenerator,
  kModifyGeneratedRegion,
  kRegionGeneratorKey,
  kRegionGeneratorTitle,
  kRemoveGeneratedRegion,
} from './region-generator-texts';
import { RegionGeneratorView, switchRegionGenerator } from './region-generator-view';
import { getGeneratorName } from './synthetic-region-id';

@is(IToolbarButton, IContextMenuProvider)
export class RegionGeneratorEntry {
  static readonly order = 400;
  static readonly icon = 'vki-region';

  static get isOn(): boolean {
    return getProject()?.views.get(kRegionGeneratorKey) !== undefined;
  }
  static get tooltip(): string {
    const verb = RegionGeneratorEntry.isOn ? 'Hide' : 'Show';
    return localise('region-generator.toolbar.tooltip', '${0} ${1}', verb, kRegionGeneratorTitle);
  }
  static onClick(): void {
    const views = getProject()?.views;
    if (RegionGeneratorEntry.isOn) views?.closeByKey(kRegionGeneratorKey, true);
    else views?.add(new RegionGeneratorView());
  }

  static contextMenuItems(options: object): ContextMenuEntry[] {
    const list = RegionGeneratorList.instance;
    if (!list || !isChannelsContextMenuOptions(options)) return [];
    const region = options.regionUnderCursor as ReadonlyRegion | undefined;
    const generatorName = region && getGeneratorName(region.id);
    const index = list.generators.findIndex(({ name }) => name === generatorName);
    if (!region || index < 0) return [];
    const entry = (label: string, callback: () => void) => ({ label, ariaLabel: label, enabled: true, callback });
    return [
      entry(kEditRegionGenerator, () => {
        if (RegionGeneratorEntry.isOn) switchRegionGenerator(index);
        else getProject()?.views.add(new RegionGeneratorView(index));
      }),
      entry(kRemoveGeneratedRegion, () => void list.uaDeleteGeneratedRegion(index, region)),
      entry(kModifyGeneratedRegion, () => void list.uaModifyGeneratedRegion(index, region)),
    ];
  }
}
