/*
 * Joins a calculation that is being edited to a preview of what it makes. The constructor creates
 * the preview, listens to the calculation, and waits for the main lane to have a size; only then
 * does the preview take over the chart's range and get its first fit. From then on, each time the
 * calculation is applied, the autoscaler decides whether the lanes are fitted again. Whoever makes
 * an editor has to dispose of it, which ends the waiting and the listening.
 */
import type { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import type { Signal } from 'libs/chart-dataset/signal';
import { Watcher } from 'libs/event-listeners/watcher';
import { localise } from 'libs/localisation/localise';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import type { CalculationDefinition } from 'libs/signal-calculation-definition/calculation-definition';
import { requireExists } from 'libs/utility/assert';
import type { ChannelDescriptorList } from 'libs/varn-channels/channel-descriptors-interfaces';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { DataPreviewBase } from 'libs/varn-data-preview/data-preview-base';
import { when } from 'mobx';
import { CalculationPreviewDependencies } from './calculation-preview-lanes';
import { PreviewAutoscaler } from './preview-autoscaler';

export interface CalculationEditorOptions {
  /**
   * Unless this is true, no autoscaler is made and the calls to it are skipped.
   */
  autoscale?: boolean;
  /** Of the recording, where the editor changes one that is there: others may be made from what it gives. */
  edited?: SignalCalculation;
}

export interface CalculationEditorParts<DefinitionView> {
  /** As a rule one in a copy of the dataset, made for the editor. */
  calculation: SignalCalculation;
  /** The diagram. */
  definitionView: DefinitionView;
  /** What the preview shows. */
  descriptors: ChannelDescriptorList;
  options?: CalculationEditorOptions;
  /** The preview begins with the range that the chart shows. */
  blocksViewFromChart?: {
    readonly scrollable?: Pick<ScrollableBlocksViewBase, 'leftTickPos' | 'rightTickPos'> | undefined;
  };
  customConfirmButtonText?: string;
}

const kPreviewOptions = {
  hasTimeAxis: true,
  includeOverview: true,
  includeScrollbar: true,
  interactive: true,
  hasCursorTrackers: true,
};

const listNames = (signals: readonly Signal[]): string => signals.map(({ displayName }) => displayName).join(', ');

/** An editor of a calculation, with a preview of what it makes. */
export class CalculationViewModelBase<DefinitionView extends { onShow(): void } = { onShow(): void }> {
  readonly preview: DataPreviewBase;
  readonly autoscaler: PreviewAutoscaler | undefined;
  protected readonly definitionWatcher: Watcher;
  protected readonly calculationWatcher: Watcher;
  private readonly stopWaitingForView: () => void;

  constructor(protected readonly parts: CalculationEditorParts<DefinitionView>) {
    const { calculation, definitionView, descriptors, options } = parts;
    // A calculation that belongs to no dataset yet fails here.
    this.preview = new DataPreviewBase(
      requireExists(calculation.dataset),
      new CalculationPreviewDependencies(),
      kPreviewOptions,
    );
    this.preview.create(descriptors);
    definitionView.onShow();
    this.definitionWatcher = new Watcher(this.definition);
    this.calculationWatcher = new Watcher(calculation);
    // The autoscaler is looked up when the event comes, as it is only made further down. An event
    // before the layout may use up the fit, but onViewReady asks for it anew.
    this.calculationWatcher.addEffect('calculation applied', () =>
      this.autoscaler?.onCalculationDataChanged(this.channels),
    );
    // Has to come before the waiting below: `when` runs its effect at once if the condition holds
    // already, and onViewReady would then find no autoscaler.
    if (options?.autoscale) this.autoscaler = new PreviewAutoscaler();
    this.stopWaitingForView = when(
      () => this.isLaidOut,
      () => this.onViewReady(),
      { onError: error => console.error('The preview of a calculation was not set up', error) },
    );
  }

  get calculation(): SignalCalculation {
    return this.parts.calculation;
  }
  get definition(): CalculationDefinition {
    return this.calculation.definition;
  }
  get definitionView(): DefinitionView {
    return this.parts.definitionView;
  }
  get displayName(): string {
    return this.definition.displayName;
  }
  /**
   * Counts only what is made directly from the outputs: if B is calculated from A and C from B,
   * editing A counts the signals of B but not those of C. It is 0 where no calculation of the
   * recording is edited.
   */
  get numberOfSourceDependentSignals(): number {
    return this.parts.options?.edited?.dependentSignals().length ?? 0;
  }
  /** Why it cannot take the place of the calculation as it is. */
  get problem(): string | undefined {
    // A problem of the graph comes first; signals that would be cut off are looked for only when
    // there is none.
    return this.definition.graph.problem ?? this.describeCutOffSignals();
  }
  private describeCutOffSignals(): string | undefined {
    const { edited } = this.parts.options ?? {};
    if (!edited) return undefined;
    // Asked for each output by itself, so that the message names only those in use. If the
    // definition lacks two outputs and others are calculated from just one, only that one is
    // listed.
    const needed = edited.outputsMissingIn(this.definition).filter(one => edited.dependentSignals([one]).length > 0);
    if (needed.length === 0) return undefined;
    // The dependent signals are asked for all outputs together, so that one made from two of them
    // is named once.
    return localise(
      'signal-calculation.update.needed',
      'This would remove ${0}, from which other signals are calculated: ${1}. Delete their calculations first.',
      listNames(needed),
      listNames(edited.dependentSignals(needed)),
    );
  }
  get mainChannel(): ChannelView | undefined {
    return this.preview.main?.lanes[0];
  }
  /**
   * The main lane, then that of the overview, as far as they are there. Both are fitted together.
   */
  get channels(): readonly ChannelView[] {
    return [this.mainChannel, this.preview.overview?.lanes[0]].filter(lane => lane !== undefined);
  }

  /**
   * A preview that is there but still has a width or a height of 0 keeps onViewReady waiting.
   */
  private get isLaidOut(): boolean {
    const { main } = this.preview;
    return main !== undefined && main.blocksView.width > 0 && (this.mainChannel?.height ?? 0) > 0;
  }
  private onViewReady(): void {
    // Looked up only now, so that the preview gets the range that the chart has at this moment,
    // not the one from when the editor was made. Without one, the preview keeps its own.
    const shown = this.parts.blocksViewFromChart?.scrollable;
    if (shown) this.preview.main?.blocksView.scrollable?.zoomAndScrollToRange(shown.leftTickPos, shown.rightTickPos, 0);
    // Fits at once unless a commit is outstanding; in that case the next 'calculation applied'
    // does it.
    this.autoscaler?.onViewReady(this.calculation, this.channels);
  }

  dispose(): void {
    // Comes first, so that onViewReady cannot run on a preview that is gone. Once it has run, this
    // does nothing.
    this.stopWaitingForView();
    this.preview.dispose();
    this.definitionWatcher.dispose();
    this.calculationWatcher.dispose();
  }
}
