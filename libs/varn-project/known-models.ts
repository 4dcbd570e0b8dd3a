/**
 * The models of services that libraries know as well, and what they ask of them. The texts of the ids are stored with projects:
 * never change them.
 */
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { IdOf } from 'libs/utility/id-of';
import type { ProjectModel } from './project-model';
import type { ProjectRecording, ProjectRecordings } from './recording-interfaces';

export interface ChartAccess extends ProjectModel {
  /** The view that is shown. */
  readonly chartView?: ProjectChartView;
  /** What the chart shows, or would show. */
  readonly activeSubjectSet?: SubjectSet;
  navigateToSubjectSet(subjectSet?: SubjectSet): void;
  setViewVisible(isVisible: boolean): void;
  uaNavigateToSubjectSet(subjectSet: SubjectSet): unknown;
}

export interface ProjectChartView {
  readonly recording?: ProjectRecording;
  readonly subjectSetRef?: SubjectSet;
  readonly main: { autoscaleAll(): void };
}

export const kChartViewId = 'Chart' as IdOf<ChartAccess>;

export interface DeviceRecordingAccess extends ProjectModel {
  readonly recordings?: ProjectRecordings;
  readonly devices?: unknown;
}

export const kDeviceRecordingId = 'DeviceRecording' as IdOf<DeviceRecordingAccess>;

/** The outputs of units come and go with these. */
export interface StimulatorAccess extends ProjectModel {
  /** Why a step that changes which units a recording has can be neither undone nor redone at present. */
  whyUnitsMustStay(recording: object, step: object): string | undefined;
}

export const kStimulatorViewId = 'Stimulator View' as IdOf<StimulatorAccess>;

/** The schedule that makes recordings by itself. */
export interface ScheduledRecordings extends ProjectModel {
  readonly state: {
    /** Its recordings get the settings of this one. */
    readonly sourceRecordingId: string;
    toggleSleepWarning(isShown: boolean): void;
  };
  readonly sampler: {
    readonly state: { readonly enabled: boolean };
    readonly sourceRecording?: { readonly id: string };
    /** False: the user would rather leave it. */
    presentSamplingWarnings(isRecording: boolean, recording: ProjectRecording): Promise<boolean>;
    /** Whatever interrupts it, the schedule goes on with it until its block ends. */
    isCarriedOn(recording: ProjectRecording): boolean;
    /** True: the schedule has done what the click asks for. */
    onSamplingButtonClicked(isSampling: boolean, recording: ProjectRecording): Promise<boolean>;
  };
  setSourceRecordingId(recordingId: string): void;
}

export const kScheduledRecordingsModelId = 'Scheduled Recordings Model' as IdOf<ScheduledRecordings>;
