import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { isRecordingUserAction } from 'libs/undohistory/persistent-action-queries';
import type { UndoHistory } from 'libs/undohistory/undo-history';
import { UndoHistoryCAFEventIds as EventIds } from 'libs/undohistory/undohistory-interfaces';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { when } from 'mobx';
import type { ChartProjectModel } from './chart-project-model';

const { kActionPreDo, kActionPostUndo, kActionPreRedo, kActionPostRedo } = EventIds;

/** Whichever recording it is. */
const describePart = ({ subject, channels, regions }: Partial<SubjectSet> = {}): string =>
  JSON.stringify([subject?.name, channels, regions]);
const kWholeRecording = describePart();

/**
 * Nobody sees a change in a recording that is not shown, or in a part of it, so the chart goes there when a step is undone or done
 * again; in a walk, when that has ended. Steps that bring a recording or take it away do this themselves, and others of the project
 * name what they change.
 */
export class StepsInSight {
  /** The parts of recordings that were shown before a step was done: steps do not say which signals they change. */
  private readonly shownBefore = new WeakMap<AnyUserAction, Set<string>>();
  private isInSight = false;
  private last: AnyUserAction | undefined;

  constructor(private readonly chart: ChartProjectModel) {
    const events = [kActionPreDo, kActionPostUndo, kActionPreRedo, kActionPostRedo];
    getCAFEventMap().subscribeToCAFEvents(undefined, this, events);
  }

  dispose(): void {
    getCAFEventMap().unsubscribeCAF(undefined, this);
  }

  onCAFEvent(history: object, event: string, data: unknown): void {
    const step = data as AnyUserAction;
    const part = describePart(this.chart.activeSubjectSet);
    if (event === kActionPreDo) {
      this.shownBefore.set(step, (this.shownBefore.get(step) ?? new Set()).add(part));
      return;
    }
    // The chart follows when what it shows gets another name, so it is compared where the step is not done.
    if (event !== kActionPostRedo) {
      this.isInSight = part === kWholeRecording || this.shownBefore.get(step)?.has(part) === true;
    }
    if (event === kActionPreRedo) return;
    const { isInSight } = this;
    this.last = step;
    when(
      () => !(history as UndoHistory).performingDoTo,
      () => this.last === step && this.show(step, isInSight),
    );
  }

  private show(step: AnyUserAction, isPartInSight: boolean): void {
    const recordingId = isRecordingUserAction(step) ? step.recording?.id : undefined;
    const { activeSubjectSet: shown, project } = this.chart;
    if (!recordingId || !project.anyActiveChartView || !project.recordings.get(recordingId)) return;
    if (shown?.recordingId === recordingId && isPartInSight) return;
    this.chart.navigateToSubjectSet(new SubjectSet({ recordingId }));
  }
}
