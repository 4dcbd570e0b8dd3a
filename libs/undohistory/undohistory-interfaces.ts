/** What the program's modules know of actions without running any. Stored histories hold these values: never change one. */

/** What an action changes. */
export enum ActionType {
  Setting = 1,
  Data = 2,
  Metadata = 3,
  View = 4,
  History = 5,
  Region = 6,
  Annotation = 7,
  Table = 8,
  Group = 9,
  Recording = 10,
  SetRecordingName = 11,
  AnnotationPreset = 12,
  CreateRecording = 13,
  DeleteRecording = 14,
  Stimulator = 15,
}

/** What an action belongs to, and so which files record it. */
export enum UserActionKind {
  unknown = 'unknown',
  recording = 'recording',
  project = 'project',
}

/** Marks for those who examine a history; no behaviour depends on them. */
export enum UserActionFlags {
  /** Resets nothing when given to `setFlag`. */
  kNil = -1,
  kDefault = 0,
  /** An undo record named this action while another was the last one done. */
  kMismatchWithDone = 1,
  /** The same for a redo record and the next undone action. */
  kMismatchWithUndone = 2,
  kMismatchWithProject = 4,
  kDoneOutsideProject = 8,
  kUndoneOutsideProject = 16,
  kFailedToExecuteOnRecovery = 32,
  kFailedToUndoOnRecovery = 64,
}

/** Sent by the project's history through the window's event map, the history being the subject and the action the data. */
export enum UndoHistoryCAFEventIds {
  kActionPreDoUndoRedo = 'ActionPreDoUndoRedo',
  kActionPostDoUndoRedo = 'ActionPostDoUndoRedo',
  kActionPreDo = 'ActionPreDo',
  kActionPostDo = 'ActionPostDo',
  kActionPreUndo = 'ActionPreUndo',
  kActionPostUndo = 'ActionPostUndo',
  kActionPreRedo = 'ActionPreRedo',
  kActionPostRedo = 'ActionPostRedo',
}

export interface ActionDescriptions {
  short: string;
  long?: string;
}
