/*
 * Turns the search results into panes and fits these into the view. One reaction updates
 * `regionPanes` when the found regions change; the other sizes the panes when the longest length,
 * the height of the view, or the width or lane count of a pane changes. Both also run once in the
 * constructor, in that order, so the sizing already sees the first panes. `dispose` ends the
 * reactions and the panes with them.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import type { Tag } from 'libs/chart-dataset/tags';
import { ViewBase } from 'libs/persistence/persistable';
import { userAction } from 'libs/undohistory/index';
import { makeDataPreviewUserActionHandler } from 'libs/varn-data-preview/data-preview-base';
import type { LayoutRules } from 'libs/varn-layout/layout-rules';
import { kRegionsViewPanelIndex } from 'libs/varn-layout/project-layout';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectView } from 'libs/varn-project/views';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, compareStructural, computed, observableRef, reaction } from 'mobx';
import { TimeAxisModel } from 'services/chart/pane/components/time-axis/models/time-axis';
import { RegionPaneImpl } from './region-pane';
import { AddSearchTagInRegionsViewAction, RemoveSearchTagInRegionsViewAction } from './region-search-actions';
import type { RegionSearchModel } from './region-search-model';
import { kRegionsViewViewId } from './regions-view-interfaces';

// In pixels.
/** Of what stands above the panes. */
export const kRegionsViewHeaderHeightPix = 70;
export const REGION_HEADER_HEIGHT_PIXELS = 24;
export const REGION_BOTTOM_MARGIN_PIXELS = 8;
const MINIMUM_LANE_HEIGHT_PIXELS = 60;

/**
 * The regions that are found, one below the other on a common time scale: the longest one fills the width. A region that stays
 * found keeps its pane.
 */
export class RegionsViewModel extends ViewBase implements ProjectView {
  readonly type = kRegionsViewViewId;
  readonly key = kRegionsViewViewId;
  /** Replaced at every change, never changed in place. */
  @observableRef accessor regionPanes: readonly RegionPaneImpl[] = [];
  private readonly userActionHandler = makeDataPreviewUserActionHandler();
  private readonly disposers: (() => void)[];

  constructor(
    private readonly project: FullProject,
    private readonly search: RegionSearchModel,
  ) {
    super();
    this.disposers = [
      reaction(
        () => this.search.regionResults,
        found => this.updateRegionPanes(found),
        { fireImmediately: true },
      ),
      reaction(
        () => [
          this.longestTickLength,
          this.layout?.dimensions.h,
          this.regionPanes.map(({ lanesModel }) => [lanesModel.widthPixels, lanesModel.lanes.length]),
        ],
        () => this.resizeRegionPanes(),
        { fireImmediately: true, equals: compareStructural },
      ),
    ];
  }
  @action dispose(): void {
    // The reactions stop before the panes go, so that emptying `regionPanes` starts neither.
    // `splice(0)` also empties the list of disposers, so a second call finds nothing left to stop.
    for (const stop of this.disposers.splice(0)) stop();
    for (const pane of this.regionPanes) pane.dispose();
    this.regionPanes = [];
  }

  getDefaultLayoutRules(): Partial<LayoutRules> {
    return { w: 'stretch', h: 'stretch', order: kRegionsViewPanelIndex, id: kRegionsViewViewId };
  }
  get layout(): ResizablePanelBase | undefined {
    return this.project.views.getLayoutById(kRegionsViewViewId);
  }

  // Panes

  @action updateRegionPanes(found: readonly ReadonlyRegion[]): void {
    // Panes are matched by the region object. Kept panes stay in their old order and new ones go
    // to the end, whatever the order of the results: with panes a, b and results c, a the list
    // becomes a, c.
    const kept = this.regionPanes.filter(({ region }) => found.includes(region));
    for (const pane of this.regionPanes) if (!kept.includes(pane)) pane.dispose();
    const added = found.filter(region => !kept.some(pane => pane.region === region));
    this.regionPanes = [...kept, ...added.map(region => new RegionPaneImpl(region, this.userActionHandler))];
  }

  @action resizeRegionPanes(): void {
    const { longestTickLength, regionPanes } = this;
    for (const { lanesModel } of regionPanes) {
      // Without lanes the height calculated below would be 0 - 24 or less, and throw. The reaction
      // watches the lane count, so the pane gets its size once its lanes are there.
      if (lanesModel.lanes.length === 0) continue;
      lanesModel.sizeToFit(longestTickLength);
      const hasBottomMargin = lanesModel !== regionPanes.at(-1)?.lanesModel;
      // The width goes in unchanged, since the reaction that calls this method watches it.
      lanesModel.resize(lanesModel.widthPixels, this.calculateLanesHeight(lanesModel.lanes, hasBottomMargin));
    }
  }
  /** Every lane of every pane has the same share of the view, from which the pane's header and margin are taken. */
  calculateLanesHeight({ length }: readonly unknown[], hasBottomMargin: boolean): number {
    const dataHeight = (this.layout?.dimensions.h ?? 0) - kRegionsViewHeaderHeightPix;
    // With a view height of 670, 600 remain below the header. 4 lanes get 150 each, so a pane of 2
    // lanes gets 300 - 24 - 8 = 268, or 276 if it is the last. With 12 lanes the share would be
    // 50, so the minimum of 60 is used and the panes together grow taller than the view.
    const share = Math.max(MINIMUM_LANE_HEIGHT_PIXELS, dataHeight / this.totalNumberOfLanes);
    const height = length * share - REGION_HEADER_HEIGHT_PIXELS - (hasBottomMargin ? REGION_BOTTOM_MARGIN_PIXELS : 0);
    if (height < 0) throw new Error('Unexpected height calculated for region displayed in Regions View');
    return height;
  }

  get totalNumberOfLanes(): number {
    return this.regionPanes.reduce((total, { dataset }) => total + dataset.signals.all.length, 0);
  }
  /** Of several the first. */
  @computed get longestRegionPane(): RegionPaneImpl | undefined {
    // Without panes this is -Infinity, and `find` on the empty list gives undefined.
    const longest = Math.max(...this.regionPanes.map(({ lengthInTicks }) => lengthInTicks));
    return this.regionPanes.find(({ lengthInTicks }) => lengthInTicks === longest);
  }
  get longestTickLength(): number {
    return this.longestRegionPane?.lengthInTicks ?? 0;
  }
  /** From the start of the regions. */
  @computed get timeAxis(): TimeAxisModel | undefined {
    const { longestRegionPane: pane } = this;
    return pane && new TimeAxisModel(pane.lanesModel, SysTimeMode.kFromStartOfBlock);
  }

  // Search

  get uiTags(): readonly (Tag & { id: string })[] {
    // The index stands in when `channelId` is missing or empty, so such an id changes if an
    // earlier tag is removed.
    return this.search.searchTags.map((tag, index) => ({ ...tag, id: tag.channelId || String(index) }));
  }
  @userAction uaAddTag(tag: Tag) {
    return new AddSearchTagInRegionsViewAction({ project: this.project, inputs: { tag } });
  }
  @userAction uaRemoveTag(tag: Tag) {
    return new RemoveSearchTagInRegionsViewAction({ project: this.project, inputs: { tag } });
  }
}
