/** Where users meet region generators: a button in the toolbar, and the chart's menu on a generated region. */
import './time-generator';
import './annotation-generator';
import './dataset-regions-generator';
import { is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import { type ContextMenuEntry, IContextMenuProvider, IToolbarButton } from 'libs/ui';
import { isChannelsContextMenuOptions } from 'libs/varn-channels/channels-menu';
import { getProject } from 'libs/varn-project/project-access';
import { type FullProject, IProjectPlugin } from 'libs/varn-project/project-interfaces';
import type { ViewHost, Views } from 'libs/varn-project/views';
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

/** By which the view comes back with its project. */
@is(IProjectPlugin)
export class RegionGeneratorHost implements ViewHost {
  static readonly uuid = 'f03aa7bf-4857-4516-9262-b52e8c6e1af5';
  /**
   * Nothing is read back, as the host has no state to store beyond whether its view is there.
   */
  static read(): RegionGeneratorHost {
    return new RegionGeneratorHost();
  }

  /**
   * The same key finds the view, its host and the view to close, so these places must agree.
   */
  readonly viewType = kRegionGeneratorKey;
  /**
   * Unset until the project initializes the host. Showing or hiding before that does nothing.
   */
  private views: Views | undefined;

  initialize({ views }: FullProject): void {
    this.views = views;
    views.addHost(this);
  }
  setViewVisible(visible: boolean): void {
    if (visible) this.views?.add(new RegionGeneratorView());
    else this.views?.closeByKey(kRegionGeneratorKey, true);
  }
}

/**
 * Used through its static members alone, so it holds no state between calls.
 */
@is(IToolbarButton, IContextMenuProvider)
export class RegionGeneratorEntry {
  static readonly order = 400;
  static readonly icon = 'vki-region';

  /**
   * Asks the project's views each time instead of remembering clicks, so the button stays right
   * when the view is closed in another way or the project changes.
   */
  static get isOn(): boolean {
    return getProject()?.views.get(kRegionGeneratorKey) !== undefined;
  }
  static get tooltip(): string {
    const verb = RegionGeneratorEntry.isOn ? 'Hide' : 'Show';
    return localise('region-generator.toolbar.tooltip', '${0} ${1}', verb, kRegionGeneratorTitle);
  }
  /**
   * Goes through the host that was registered in initialize, so the button opens and closes the
   * view just as the host does.
   */
  static onClick(): void {
    getProject()?.views.getHost(kRegionGeneratorKey).setViewVisible(!RegionGeneratorEntry.isOn);
  }

  /**
   * Offers entries only for a region whose id leads to a generator that is in the list now. A
   * missing list, another kind of menu or no region under the cursor gives an empty array.
   */
  static contextMenuItems(options: object): ContextMenuEntry[] {
    const list = RegionGeneratorList.instance;
    if (!list || !isChannelsContextMenuOptions(options)) return [];
    const region = options.regionUnderCursor as ReadonlyRegion | undefined;
    const generatorName = region && getGeneratorName(region.id);
    // Without a region the name is undefined, which equals no generator's name, so the index is
    // -1.
    const index = list.generators.findIndex(({ name }) => name === generatorName);
    if (!region || index < 0) return [];
    // The callbacks keep the index and region found when the menu was built and do not look them
    // up again on a click.
    const entry = (label: string, callback: () => void) => ({ label, ariaLabel: label, enabled: true, callback });
    return [
      entry(kEditRegionGenerator, () => {
        // A view that is open already is switched to the generator. Otherwise a new view is added
        // that starts with it.
        if (RegionGeneratorEntry.isOn) switchRegionGenerator(index);
        else getProject()?.views.add(new RegionGeneratorView(index));
      }),
      entry(kRemoveGeneratedRegion, () => void list.uaDeleteGeneratedRegion(index, region)),
      entry(kModifyGeneratedRegion, () => void list.uaModifyGeneratedRegion(index, region)),
    ];
  }
}
