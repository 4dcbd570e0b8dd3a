/** The steps by which users move through the recordings of a project in its chart. */
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import { TickPosition } from 'libs/chart-dataset/types';
import { NavigationUserAction } from 'libs/undohistory/navigation-history';
import { UntrackedUserAction } from 'libs/undohistory/untracked-user-action';
import { getAnnotationStore } from 'libs/varn-channels/annotations/annotation-store';
import type { DisplayConfig } from 'libs/varn-channels/display-config';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ChartAnnotation, ChartProjectModel, ChartRegion } from './chart-project-model';

export class SwitchToSubjectAction extends NavigationUserAction {
  private readonly originalSubjectSet: SubjectSet | undefined;

  constructor(
    readonly chartProjectModel: ChartProjectModel,
    readonly recordings: FullProject['recordings'],
    readonly subjectSet: SubjectSet | undefined,
  ) {
    super();
    this.originalSubjectSet = chartProjectModel.activeSubjectSet;
  }
  do(): void {
    this.chartProjectModel.navigateToSubjectSet(this.subjectSet);
  }
  undo(): void {
    this.chartProjectModel.navigateToSubjectSet(this.originalSubjectSet);
  }
}

export class NavigateToAnnotationAction extends NavigationUserAction {
  private readonly originalActiveAnnotation: ChartAnnotation | undefined;
  private readonly originalActiveSubjectSet: SubjectSet | undefined;
  private readonly originalTickPosition: TickPosition | undefined;

  constructor(
    readonly chartViewModel: ChartProjectModel,
    readonly activeAnnotation: ChartAnnotation | undefined,
  ) {
    super();
    const store = activeAnnotation && getAnnotationStore(activeAnnotation.dataset);
    this.originalActiveAnnotation = store?.active as ChartAnnotation | undefined;
    this.originalActiveSubjectSet = chartViewModel.activeSubjectSet;
    const scrollable = chartViewModel.chartView?.main.scrollable;
    if (scrollable) this.originalTickPosition = TickPosition.from(scrollable.leftTickPos);
  }

  getDescriptions(): { short: string; long: string } {
    const { activeAnnotation: annotation } = this;
    if (!annotation) return { short: 'Clear annotation', long: '' };
    return {
      short: 'Navigate to annotation',
      long: `${annotation.displayName} in ${annotation.dataset.metadata.name}`,
    };
  }

  do(): void {
    this.chartViewModel.navigateToAnnotation(this.activeAnnotation);
  }
  undo(): void {
    const { chartViewModel, originalActiveSubjectSet, originalActiveAnnotation, originalTickPosition } = this;
    if (!originalActiveSubjectSet) return;
    if (originalActiveAnnotation) {
      chartViewModel.navigateToSubjectSet(originalActiveSubjectSet);
      chartViewModel.navigateToAnnotation(originalActiveAnnotation);
    } else if (originalTickPosition) {
      chartViewModel.navigateToTickPositionInSubjectSet(originalActiveSubjectSet, originalTickPosition);
    }
  }
}

export class NavigateToRegionAction extends NavigationUserAction {
  private readonly originalActiveSubjectSet: SubjectSet | undefined;
  private readonly originalRange: { left: TickPosition; right: TickPosition } | undefined;

  constructor(
    readonly chartViewModel: ChartProjectModel,
    readonly activeRegion: ChartRegion | undefined,
  ) {
    super();
    const { chartView, activeSubjectSet } = chartViewModel;
    if (!chartView) return;
    this.originalActiveSubjectSet = activeSubjectSet;
    const { scrollable } = chartView.main;
    if (!scrollable) return;
    const { leftTickPos, rightTickPos } = scrollable;
    this.originalRange = { left: TickPosition.from(leftTickPos), right: TickPosition.from(rightTickPos) };
  }

  do(): void {
    this.chartViewModel.navigateToRegion(this.activeRegion);
  }
  undo(): void {
    const { chartViewModel, originalActiveSubjectSet, originalRange } = this;
    if (!originalActiveSubjectSet) chartViewModel.setViewVisible(false);
    else if (originalRange) {
      const { left, right } = originalRange;
      chartViewModel.chartView?.main.scrollable?.zoomAndScrollToRange(left, right, 0);
    }
  }
}

export class SetDisplayConfigAction<Option extends keyof DisplayConfig> extends UntrackedUserAction {
  constructor(
    readonly chartProjectModel: ChartProjectModel,
    readonly option: Option,
    readonly value: DisplayConfig[Option],
  ) {
    super();
  }
  do(): void {
    this.chartProjectModel.setDisplayConfig({ [this.option]: this.value });
  }
}
