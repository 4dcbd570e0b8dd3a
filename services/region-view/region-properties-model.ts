import { SaveAsAspect } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { convertFromUITag, getTagsOfType, type Tag, type UITag } from 'libs/chart-dataset/tags';
import type { AddedTag } from 'libs/components/tags/ui-tag';
import {
  isPropertiesPanelsContainer,
  type PropertiesPanelsContainer,
} from 'libs/varn-properties/models/panels-container';
import type { PropertiesPanel } from 'libs/varn-properties/models/properties-plugins';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { PrototypeRegion } from 'libs/varn-regions/prototype-region';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { createRegionType } from 'libs/varn-regions/region-type-utilities';
import { kNewType, kNoType } from 'libs/varn-regions/regions-interfaces';
import { copyAsText } from 'libs/varn-selection/copy-as-text';
import { action, computedStruct, observable, observableRef } from 'mobx';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { showExportRecordingDialog } from 'services/files/export-dialogs';
import type { RegionsProjectModel } from 'services/regions-view/regions-project-model';
import { kRegionPropertiesViewId } from 'services/regions-view/regions-view-interfaces';
import { RegionDataPreviewModel } from './region-data-preview';
import { checkRegionTimes, type RegionTimesValidity } from './region-times';

interface TypedTime {
  readonly edge: 'start' | 'end';
  /** From the start of the edge's block. */
  readonly seconds: number;
}

const roundTo3DP = (seconds: number): number => Number(seconds.toFixed(3));

/**
 * Of the panels on the active region and on its type. It stays with its region: what is still being typed when another region
 * becomes active belongs to the former one.
 */
export class RegionPropertiesModel implements PropertiesPanel {
  @observableRef accessor container: PropertiesPanelsContainer | undefined;
  private readonly shown: ReadonlyRegion | undefined;
  /** Typed and refused. */
  @observable accessor typedTime: TypedTime | undefined;
  /** The region keeps its type until the new one has a name. */
  @observable private accessor isNamingType = false;
  @observableRef accessor preview: RegionDataPreviewModel | undefined;

  constructor(
    readonly regionAccess: RegionsProjectModel,
    container?: PropertiesPanelsContainer,
  ) {
    this.shown = regionAccess.activeEditRegion;
    this.container = container;
  }
  /** The sidebar does not always begin anew when it goes from region to region. */
  forActiveRegion(): RegionPropertiesModel {
    const { activeRegion, shown, regionAccess, container } = this;
    const isOwn = activeRegion?.id === shown?.id && activeRegion?.dataset === shown?.dataset;
    return isOwn ? this : new RegionPropertiesModel(regionAccess, container);
  }
  @action onDidFirstShow(container: unknown): void {
    if (!isPropertiesPanelsContainer(container))
      throw new Error('The region is shown where nothing can be navigated to');
    this.container = container;
  }

  get activeRegion(): ReadonlyRegion | undefined {
    return this.regionAccess.activeEditRegion;
  }
  /** As it is now: one that was generated anew, or deleted and brought back, is another object. */
  get region(): ReadonlyRegion | undefined {
    return this.shown && getDatasetRegions(this.shown.dataset).getRegion(this.shown.id);
  }
  get dataset(): Dataset | undefined {
    return this.region?.dataset;
  }

  // Type

  /** With "New type" the picker is a field for the name. A region may also have been made that way. */
  get shownTypeId(): string | undefined {
    return this.isNamingType ? kNewType : this.region?.typeId;
  }
  onTypeIdSelected(typeId: string): void {
    const region = this.region?.editable;
    if (!region) return;
    this.setNamingType(typeId === kNewType);
    if (typeId !== kNewType) void region.uaSetType(typeId);
  }
  onTypeNameInputCommitted(name: string): void {
    const region = this.region?.editable;
    const typeId = region && createRegionType(name, this.regionAccess.prototypes);
    if (!typeId) return;
    this.setNamingType(false);
    if (region.type !== name) void region.uaSetType(typeId);
  }
  onTypeNameInputBlur(): void {
    this.setNamingType(false);
    const region = this.region?.editable;
    if (region?.typeId === kNewType) region.setType(kNoType);
  }
  @action private setNamingType(isNaming: boolean): void {
    this.isNamingType = isNaming;
  }
  onRegionTypeColorChanged(colorIndex: number): void {
    const type = this.region?.prototype;
    if (type?.isSpecificType()) void type.uaUpdateColor(colorIndex);
  }
  onDeleteRegionType({ id }: PrototypeRegion): void {
    void this.regionAccess.prototypes.uaDelete(id);
    if (this.activeRegion) this.container?.navigateTo(this.activeRegion, kRegionPropertiesViewId);
  }

  // Tags

  get tagSuggestions(): readonly Tag[] {
    return getTagsOfType(this.regionAccess.recordings.getAllTags(true), 'REGION').filter(
      ({ name }) => name !== kNoType,
    );
  }
  onAddTag(tag: AddedTag): void {
    const region = this.region?.editable;
    const { name } = convertFromUITag(tag as UITag);
    if (region && !region.tags.some(other => other.name === name)) void region.uaAddTag(name);
  }
  onDeleteTag(index: number): void {
    const tag = this.region?.tags[index];
    if (tag) void this.region?.editable?.uaDeleteTag(tag);
  }

  // Times, in seconds from the start of a block. A refused one stays until another is accepted.

  get startSecs(): number {
    const { typedTime, region } = this;
    return typedTime?.edge === 'start' ? typedTime.seconds : (region?.leftSecondsFromStartOfBlock ?? 0);
  }
  get endSecs(): number {
    const { typedTime, region } = this;
    return typedTime?.edge === 'end' ? typedTime.seconds : (region?.rightSecondsFromStartOfBlock ?? 0);
  }
  @computedStruct get timeInputsValidity(): RegionTimesValidity {
    const { region, startSecs, endSecs } = this;
    return checkRegionTimes(region, startSecs, endSecs);
  }

  setStartTime(seconds: number): void {
    const region = this.region?.editable;
    if (!region) return;
    const { blockIndex } = region.leftTickPos;
    if (this.tryTime({ edge: 'start', seconds })) void region.uaSetLeftSeconds(blockIndex, seconds);
  }
  setEndTime(seconds: number): void {
    const region = this.region?.editable;
    if (!region) return;
    const { blockIndex } = region.rightTickPos;
    if (this.tryTime({ edge: 'end', seconds })) void region.uaSetRightSeconds(blockIndex, seconds);
  }
  /** Moves the end. */
  setLength(seconds: number): void {
    const { region } = this;
    if (region && seconds !== region.lengthSecs) {
      this.setEndTime(roundTo3DP(region.leftSecondsFromStartOfBlock + seconds));
    }
  }

  /**
   * Whether the region is to be changed. The other edge counts as it is, not as it was typed in vain: only this one is set, and
   * the region must not end before it starts.
   */
  @action private tryTime(typed: TypedTime): boolean {
    const { region, dataset } = this;
    const edge = typed.edge === 'start' ? region?.leftTickPos : region?.rightTickPos;
    if (!edge || !dataset) return false;
    const tick = dataset.blockSecondsToQelPosition(edge.blockIndex, typed.seconds).offsetInBlock;
    // Fields report their time whenever they are left.
    const changesNothing = Math.round(tick) === Math.round(edge.offsetInBlock);
    this.typedTime = changesNothing ? undefined : typed;
    const { start, end } = this.timeInputsValidity;
    if (changesNothing || !start.valid || !end.valid) return false;
    this.typedTime = undefined;
    return true;
  }

  // The region as a whole

  createPreview(): void {
    const { region: first } = this;
    if (!first) return;
    const current = () => this.region ?? first;
    const ends = {
      get leftTickPos() {
        return current().leftTickPos;
      },
      get rightTickPos() {
        return current().rightTickPos;
      },
    };
    this.setPreview(RegionDataPreviewModel.make(first.dataset, ends, first.signalSet.signals));
  }
  disposePreview(): void {
    this.setPreview(undefined);
  }
  @action private setPreview(preview: RegionDataPreviewModel | undefined): void {
    this.preview?.dispose();
    this.preview = preview;
  }

  onCopyRegion(): void {
    if (this.region && this.dataset) void copyAsText(this.dataset, this.region);
  }
  /** As text, which is what its data are copied as. */
  onExportRegion(): void {
    const { region } = this;
    if (!region) return;
    const { leftTickPos: start, rightTickPos: end, signalSet, type: regionName, recording } = region;
    void showExportRecordingDialog(this.regionAccess.project, ['txt'], {
      range: { start, end },
      signalIds: signalSet.ids,
      exportingOptions: { aspect: SaveAsAspect.kRegionSelection, regionName },
      recording,
    });
  }
  onJumpToRegion(): void {
    if (this.region) getChartViewAccess(this.regionAccess.project)?.uaNavigateToRegion(this.region);
  }
  onDeleteRegion(): void {
    const region = this.region?.editable;
    if (region) void getDatasetRegions(region.dataset).uaDeleteRegion(region);
  }
}
