/*
 * Turns two measured points into a unit for a signal and shows the outcome on dataset copies
 * before it is applied. UnitCreator holds the values being edited, and its callback leads to
 * updateCloneWithUnit, which writes the resulting unit into the converted copy. The chart's
 * selection and unitMode decide the block range, for the copy as for the real signal. The copies
 * follow sampling and the range only from onDidFirstShow on, and dispose ends that. Applying
 * builds an action from the same unit and range, then closes the tab.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { Unit } from 'libs/chart-dataset/unit';
import { type MeasuredValue, UnitCreator } from 'libs/chart-dataset/unit-creator';
import { userAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import type { PropertiesPanelsContainer } from 'libs/varn-properties/models/panels-container';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import type { Selection } from 'libs/varn-selection/selection';
import { UnitSysImpl } from 'libs/zorbel/index';
import type { ZorbelProjectImpl } from 'libs/zorbel/zorbel-project';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { action, compareStructural, observable, observableRef, reaction } from 'mobx';
import { ApplyUnitsConversionAction } from './apply-units-conversion-action';
import { DefineUnitPopupModel } from './define-unit-popup-model';
import { kNewUnit, kNoUnitText, type UnitMode } from './unit-conversion-interfaces';
import { UnitPropertiesPreview } from './unit-properties-preview';

/**
 * The project may be undefined here, but reading its units then throws, and the constructor
 * already does so.
 */
interface ProjectWithUnits {
  readonly zorbelProject?: Pick<ZorbelProjectImpl, 'getAllUnits' | 'addNewUnit'> | undefined;
}

/**
 * Both ends are inclusive. The end may be kPrototypeBlock, which stands for data still to come.
 */
interface BlockRange {
  start: number;
  end: number;
}

interface Clone {
  dataset: Dataset;
  signal: Signal;
  /** Of the blocks with the edited unit. */
  range?: BlockRange | undefined;
}

/**
 * Edits the unit of one signal by two points: values of the base unit, and what they stand for. It is tried in copies of the
 * dataset, which are made when they are first needed, anew after each recording, and go with the panel.
 */
export class UnitPropertiesModel {
  @observable accessor unitMode: UnitMode = 'All and new data';
  /**
   * Replaced as a whole on each refresh, because observableRef tracks the reference and not
   * changes inside the array.
   */
  @observableRef accessor allProjectUnits: readonly { id: string; value: string }[] = [];
  readonly unitCreator: UnitCreator;
  /**
   * Runs before the constructor body, when unitCreator is not set yet. That works because the
   * popup's callbacks read it only once a unit is added.
   */
  @observableRef accessor defineUnitPopup = this.makePopupModel();
  @observable accessor newUnitPopupOpen = false;
  @observable accessor displayPreviewOfConversion = false;
  @observable accessor showAllBlocksWarning = false;
  @observableRef accessor preview: UnitPropertiesPreview | undefined;
  readonly desiredWidth = 750;
  readonly desiredHeight = 340;
  /**
   * This copy carries the unit being edited, the other one has conversion switched off. They are
   * made and dropped together.
   */
  private converted: Clone | undefined;
  private unconverted: Clone | undefined;
  private previewDescriptors: DatasetChannelDescriptors | undefined;
  private focusCallback: ((point: 'point1' | 'point2') => void) | undefined;
  private container: PropertiesPanelsContainer | undefined;
  private stopFollowing: (() => void) | undefined;

  constructor(
    private readonly project: ProjectWithUnits,
    readonly channelSignal: ChannelSignal,
  ) {
    this.refreshUnitListFromZorbel();
    // With a selection in this channel only the selected blocks count, otherwise the whole channel
    // does.
    const hasSeveralUnits = this.isSelectionInChannel ? this.selectionHasMultipleUnits : this.channelHasMultipleUnits;
    // Without any data the prototype block is asked, so a signal can get its unit before its first
    // recording.
    const unit = this.signal.getUnit(this.blockIndexWithUnits ?? kPrototypeBlock).unwrapOrUndefined();
    const unitSys = unit?.createUnitSys() ?? new UnitSysImpl();
    this.unitCreator = new UnitCreator(
      // The points' values come in the base unit, whatever they are to be converted to.
      hasSeveralUnits && unit ? UnitSysImpl.ofBase(unit.unprefixedBaseUnitName, unit.baseUnitPrefix) : unitSys,
      () => this.updateCloneWithUnit(),
    );
    // Should this call the callback, it returns at once, as there is no copy to update yet.
    this.unitCreator.setIsOn(true);
  }

  get signal(): Signal {
    return this.channelSignal.signal;
  }
  private get zorbelProject() {
    return requireExists(this.project.zorbelProject, 'The units of a project are known once it is open');
  }

  // Units

  @action refreshUnitListFromZorbel(): void {
    const units = this.zorbelProject.getAllUnits().map(fullNameOf);
    // A unit with an empty name keeps it as its id and is only displayed as kNoUnitText, so
    // selectUnitFromDropdown can still match it. The last entry is a choice and not a unit: its id
    // makes selectUnitFromDropdown throw, unless a unit has that very name.
    this.allProjectUnits = [
      ...units.map(name => ({ id: name, value: name || kNoUnitText })),
      { id: kNewUnit, value: kNewUnit },
    ];
  }
  selectUnitFromDropdown(unitName: string): void {
    // Names are compared in full, so they must come from the same fullNameOf as the ids of the
    // list. If two units share one, the first is taken.
    const unit = this.zorbelProject.getAllUnits().find(one => fullNameOf(one) === unitName);
    if (!unit) throw new Error('Could not find unit');
    this.unitCreator.setUnprefixedUnitName(unit.name);
    this.unitCreator.setPrefix(unit.prefix);
  }

  @action showNewUnitPopup(): void {
    this.defineUnitPopup = this.makePopupModel();
    this.newUnitPopupOpen = true;
  }
  private makePopupModel(): DefineUnitPopupModel {
    const onClosed = action(() => {
      this.newUnitPopupOpen = false;
    });
    return new DefineUnitPopupModel({
      onClosed,
      onUnitAdded: (prefixName, unitName) => {
        const prefix = kUnitPrefixes.getEnumForPrefixName(prefixName);
        // The unit is added before the refresh, or the list would lack it, and selected last.
        this.zorbelProject.addNewUnit(prefix, unitName);
        onClosed();
        this.refreshUnitListFromZorbel();
        this.unitCreator.setUnprefixedUnitName(unitName);
        this.unitCreator.setPrefix(prefix);
      },
    });
  }

  // The chart

  get selection(): Selection | undefined {
    return this.channelSignal.channelView.channelsRef.shownSelection;
  }
  get isSelectionInChannel(): boolean {
    return this.selection?.signalSet.has(this.signal.id) ?? false;
  }
  get isSingleClickSelection(): boolean {
    const { selection } = this;
    // A click leaves both ticks equal. Without a selection the result is false.
    return selection?.leftTickPos.isEqualTo(selection.rightTickPos) ?? false;
  }
  get selectedBlockRangeInChartView(): BlockRange {
    const { selection } = this;
    // Callers must check for a selection first, as rangeToConvert does.
    if (!selection) throw new Error('Unable to obtain block range when there is no selection');
    const { first, last } = this.signal.dataset.blocksBetween(selection.leftTickPos, selection.rightTickPos);
    return { start: first, end: last };
  }
  get selectionHasMultipleUnits(): boolean {
    if (!this.selection) return false;
    const { start, end } = this.selectedBlockRangeInChartView;
    return this.signal.hasMultipleUnitsInRange(start, end);
  }
  get channelHasMultipleUnits(): boolean {
    return this.signal.hasMultipleUnitsInRange();
  }
  /**
   * The block whose unit the editing starts from. It is undefined if nothing is selected in this
   * channel and there is no data.
   */
  get blockIndexWithUnits(): number | undefined {
    return this.isSelectionInChannel
      ? this.selectedBlockRangeInChartView.start
      : this.signal.findFirstBlockIndexWithData();
  }
  get allBlocksHaveMultipleUnits(): boolean {
    return this.unitMode === 'All and new data' && this.channelHasMultipleUnits;
  }

  // State of the panel

  get isSampling(): boolean {
    // A signal that belongs to no recording counts as not sampling.
    return lookupRecordingFromDataset(this.signal.dataset)?.isSampling ?? false;
  }
  get parametersDisabled(): boolean {
    return !this.unitCreator.isOn;
  }
  /** Why it cannot be applied. */
  get problem(): string | undefined {
    // The missing selection is reported before faulty points. When conversion is off the points
    // are not checked, so switching it off can be applied whatever they hold.
    if (this.unitMode === 'Selected blocks' && !this.selection) return 'Select the blocks in the chart first.';
    return this.unitCreator.isOn ? this.unitCreator.errorMessage : undefined;
  }

  @action setUnitMode(mode: UnitMode): void {
    this.unitMode = mode;
  }
  @action setDisplayPreviewOfConversion(isConverted: boolean): void {
    this.displayPreviewOfConversion = isConverted;
    this.createPreview();
  }
  @action setShowAllBlocksWarning(isShown: boolean): void {
    this.showAllBlocksWarning = isShown;
  }
  setFocusCallback(callback: ((point: 'point1' | 'point2') => void) | undefined): void {
    this.focusCallback = callback;
  }

  // Applying

  get blockRange(): BlockRange {
    if (this.unitMode === 'Selected blocks') return this.selectedBlockRangeInChartView;
    // With data, 'All and new data' gives 0 to kPrototypeBlock. 'New data only', or a signal
    // without data, gives kPrototypeBlock for both ends.
    const hasFormerData = this.unitMode !== 'New data only' && this.signal.hasData();
    return { start: hasFormerData ? 0 : kPrototypeBlock, end: kPrototypeBlock };
  }

  @userAction uaApplyUnitsConversion() {
    const { signal } = this;
    const recording = requireExists(lookupRecordingFromDataset(signal.dataset), 'The signal belongs to no recording');
    const { start: blockStart, end: blockEndInclusive } = this.blockRange;
    // Read before the action is made. Blocks without a unit add undefined, so that the entries
    // keep the order and number of the blocks visited.
    const originalUnits: (Unit | undefined)[] = [];
    signal.iterateOverBlockRange(blockStart, blockEndInclusive, block =>
      originalUnits.push(signal.getUnit(block).unwrapOrUndefined()),
    );
    const unit = this.unitCreator.createUnit();
    const inputs = { signalId: signal.id, unit, blockStart, blockEndInclusive, originalUnits };
    return new ApplyUnitsConversionAction({ recording, inputs });
  }

  apply(): void {
    if (this.problem) return;
    this.uaApplyUnitsConversion();
    this.cancel();
  }
  cancel(): void {
    // Does nothing until onDidFirstShow has been given a container.
    this.container?.closeActiveTab(true);
  }

  // The preview

  onDidFirstShow(container?: PropertiesPanelsContainer): void {
    this.container = container;
    this.createPreview();
    // Fires when sampling starts and when it stops. At the start createPreview returns early and
    // leaves no preview; at the stop it copies the dataset again, with the new data in it.
    const stopFollowingData = reaction(
      () => this.isSampling,
      () => {
        this.dropClones();
        this.createPreview();
      },
    );
    // blockRange builds a new object each time, so a comparison by identity would rewrite the
    // units even when both ends stayed the same.
    const stopFollowingRange = reaction(
      () => this.rangeToConvert,
      () => this.updateCloneWithUnit(),
      { equals: compareStructural },
    );
    this.stopFollowing = () => {
      stopFollowingData();
      stopFollowingRange();
    };
  }

  get unconvertedChannelClone(): Signal {
    return requireExists(this.unconverted, 'No recording clone exists').signal;
  }

  /** Nothing while the blocks are still to be selected. */
  private get rangeToConvert(): BlockRange | undefined {
    return this.unitMode === 'Selected blocks' && !this.selection ? undefined : this.blockRange;
  }

  updateCloneWithUnit(): void {
    const { converted, rangeToConvert: range } = this;
    if (!converted) return;
    const { dataset, signal, range: former } = converted;
    // Remembered so that the next call knows which blocks to give back their own unit.
    converted.range = range;
    if (former) {
      // Blocks that left the range get the unit of the real signal again. With a former range of 2
      // to 5 and a new one of 4 to 6, blocks 2 and 3 are restored, 4 and 5 skipped, and then 4 to
      // 6 are set below.
      signal.iterateOverBlockRange(former.start, former.end, block => {
        if (range && block >= range.start && block <= range.end) return;
        const unit = this.signal.getUnit(block).unwrapOrUndefined();
        if (unit) dataset.setUnit(signal.id, block, block, unit);
      });
    }
    if (range) dataset.setUnit(signal.id, range.start, range.end, this.unitCreator.createUnit());
    this.preview?.autoscaleLanes();
  }

  @action createPreview(): void {
    // Read before dropPreview, so that switching between converted and recorded values keeps the
    // zoom and position.
    const before = this.preview?.main?.scrollable;
    const place = before && { ticksPerPixel: before.blockPixelMap.ticksPerPixel, left: before.leftEdgeVirtualPixel };
    this.dropPreview();
    // The old preview is gone by now, so a calculated signal or a running recording shows none.
    if (this.signal.isCalculated || this.isSampling) return;
    this.makeClones();
    const { dataset, signal } = requireExists(this.displayPreviewOfConversion ? this.converted : this.unconverted);
    this.previewDescriptors = new DatasetChannelDescriptors(dataset, [signal]);
    this.previewDescriptors.onCreate();
    // Takes the point first and the value later. A value measured for point 1 is stored as its
    // base value, then the focus moves to 'point1' for typing what it stands for.
    const setPoint = (point: 1 | 2) => (value: MeasuredValue) => {
      this.unitCreator.setMeasuredPoint(point, value);
      this.focusCallback?.(`point${point}`);
    };
    // A single click marks no region to centre on, so it is passed as no selection.
    const preview = new UnitPropertiesPreview(dataset, {
      callbacks: this.displayPreviewOfConversion
        ? undefined
        : {
            onSetPoint1: setPoint(1),
            onSetPoint2: setPoint(2),
          },
      selection: this.isSelectionInChannel && !this.isSingleClickSelection ? this.selection : undefined,
    });
    preview.create(this.previewDescriptors);
    this.preview = preview;
    if (!place) return;
    // Zoom comes first, because the left edge is counted in pixels and means another place at
    // another zoom.
    preview.main?.scrollable?.zoomTo(place.ticksPerPixel);
    preview.main?.scrollable?.setLeftEdge(place.left);
  }

  private makeClones(): void {
    this.converted ??= this.cloneDataset();
    if (this.unconverted) return;
    // The new copy still has the old units, so the edited one is written to it at once.
    this.updateCloneWithUnit();
    this.unconverted = this.cloneDataset();
    const { dataset, signal } = this.unconverted;
    signal.iterateOverBlockRange(0, dataset.getNumberOfBlocks() - 1, block => {
      const unit = signal.getUnit(block).unwrapOrUndefined();
      if (!unit) return;
      // Each block keeps its own unit system with conversion switched off, so blocks with
      // different units are not forced into one.
      const base = new UnitCreator(unit.createUnitSys());
      base.setIsOn(false);
      dataset.setUnit(signal.id, block, block, base.createUnit());
    });
  }
  private cloneDataset(): Clone {
    const dataset = this.signal.dataset.clone({ copyData: true });
    const signal = findClone(dataset, this.signal.id);
    return { dataset, signal };
  }

  private dropPreview(): void {
    // The preview goes before the descriptors it was created with.
    this.preview?.dispose();
    this.preview = undefined;
    this.previewDescriptors?.dispose();
    this.previewDescriptors = undefined;
  }

  dispose(): void {
    // The reactions stop first, so that none of them builds a new preview while the copies go.
    this.stopFollowing?.();
    this.dropClones();
  }
  @action private dropClones(): void {
    // The preview draws from one of the copies and must be gone before they are disposed of. Their
    // disposal is not waited for.
    this.dropPreview();
    for (const clone of [this.converted, this.unconverted]) void clone?.dataset.dispose();
    this.converted = undefined;
    this.unconverted = undefined;
  }
}

/**
 * A prefix without a name adds nothing, so the result is then the bare unit name.
 */
const fullNameOf = ({ prefix, name }: { prefix: number; name: string }): string =>
  `${kUnitPrefixes.getPrefixNameForEnum(prefix) ?? ''}${name}`;

/**
 * The copy's signal is found by the id it shares with the original, and a missing one throws.
 */
const findClone = (dataset: Dataset, { zorbelId = '' }: SignalId): Signal =>
  requireExists(dataset.signals.findByZorbelId(zorbelId), 'Unable to find channel in dataset clone');
