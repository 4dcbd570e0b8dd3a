/*
 * A navigation step that can be undone. The constructor captures the search tags, the subject set
 * and the region that are active, so it must run before anything moves. Doing the step clears the
 * search and switches, and undoing it brings back what was captured.
 */
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { Tag } from 'libs/chart-dataset/tags';
import { NavigationUserAction } from 'libs/undohistory/navigation-history';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import type { RegionsProjectModel } from './regions-project-model';

/** Shows a region in the chart. What the recordings are searched for must not keep its recording from view. */
export class SwitchToRegionInChartViewAction extends NavigationUserAction {
  private readonly originalSearchTags: readonly Tag[];
  private readonly originalSubjectSet: SubjectSet | undefined;
  private readonly originalRegion: ReadonlyRegion | undefined;

  constructor(
    private readonly model: RegionsProjectModel,
    private readonly subjectSet: SubjectSet,
    private readonly regionId: string,
  ) {
    super();
    const { project } = model;
    // A copy, so that later changes to the project's list cannot alter what an undo restores.
    this.originalSearchTags = [...project.searches.searchTags];
    this.originalSubjectSet = project.activeSubjectSet;
    this.originalRegion = model.activeEditRegion;
  }
  do(): void {
    this.model.project.searches.setSearchTags([]);
    this.model.switchToSubjectRegion(this.subjectSet, this.regionId);
  }
  undo(): void {
    const { model, originalSubjectSet, originalRegion } = this;
    model.project.searches.setSearchTags(this.originalSearchTags);
    // If no region was being edited before, only the search tags come back and the chart stays
    // where it is.
    if (originalSubjectSet && originalRegion) model.switchToSubjectRegion(originalSubjectSet, originalRegion.id);
  }
}
