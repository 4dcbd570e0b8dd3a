/** What happens to a project, as its models and listeners are told. */

/** `handled` is set by a receiver that has dealt with the event, for those after it. */
export type ProjectEvent = { handled?: boolean } & (
  | {
      type:
        | 'ProjectWillInitialize'
        | 'ProjectDidInitialize'
        | 'ProjectDidFullyCreate'
        | 'ProjectDidFullyLoad'
        | 'ProjectWillClose'
        | 'ProjectDidClose'
        | 'ProjectReadyToSearchForDevices';
      data?: undefined;
    }
  | { type: 'ShortcutKeyEvent'; data: ShortcutKey }
  | { type: 'ShortcutKeyEventButtonAction'; data: ShortcutKey & PresetAnnotation }
  /** The data is the closed view or item. */
  | { type: 'ActiveItemDidClose'; data: unknown }
  | { type: 'DatasetIdChanged'; data: { oldId: string; newId: string } }
);

export interface ShortcutKey {
  keyCode: string;
  modifierKey: number;
  /** The date, in milliseconds since 1970. */
  pressedAt?: number | undefined;
}

export interface PresetAnnotation {
  tags: readonly string[];
  annotationName: string;
  signalName: string;
  color: number;
  presetItemIndexNumber?: number;
}

/** A recording came into the project or left it. */
export interface RecordingAction<Recording = unknown> {
  type:
    | 'CreateRecordingDefaultSettingsAction'
    | 'ImportFileAction'
    | 'DeleteRecordingAction'
    /** These add a copy of another recording or of its settings, which has a chart view already. */
    | 'AddRecordingToProjectAction'
    | 'CreateRecordingAction'
    | 'ImportRecordingSettingsAction';
  recording: Recording;
  /** The program does it, as for a schedule. */
  isUnasked?: boolean;
}

export interface ActionPhase {
  type: 'do' | 'redo' | 'undo';
}
