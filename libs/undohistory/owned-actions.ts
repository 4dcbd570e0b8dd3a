/** The bases of all undoable actions: each belongs to one recording or to the project, which is its subject. */
import { createDeserialize, type Deserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { serializable } from 'libs/serialiser/serializable';
import { z } from 'zod';
import { whenMade } from './action-class';
import { hasSameRecordingId } from './persistent-action-queries';
import { type ActionType, UserActionKind } from './undohistory-interfaces';
import { type AnyUserAction, UserAction, UserActionV2 } from './user-action';

export interface ActionRecording {
  readonly id: string;
}

/** How an action is made from its record. */
export interface ReadInput {
  type: 'read';
  data: JsonObject;
  deserialize?: Deserialize;
}

const RecordingIdSchema = z.looseObject({ recordingId: z.string() });

export abstract class RecordingUserActionV2<
  Recording extends ActionRecording = ActionRecording,
  Inputs extends object = object,
> extends UserActionV2 {
  /** The recording's id when the action was made. A rename of the recording changes its id, not this one. */
  recordingId = '';
  /** Absent in an action that was read, until the history is about to use it. */
  recording: Recording | undefined;
  /** The recording's storage that the action was read from or written to. */
  storage: object | undefined;

  constructor(input: { recording: Recording; inputs: Inputs } | ReadInput) {
    super();
    this.userActionKind = UserActionKind.recording;
    whenMade(this, new.target, () => {
      if ('data' in input) return this.read(input.data, input.deserialize ?? deserializeAlone());
      this.recording = input.recording;
      this.recordingId = input.recording.id;
      takeInputs(this, input.inputs);
    });
  }

  abstract getActionType(): ActionType;

  /** Called once, when the action is made. Unless overridden, the inputs become the members of the same names. */
  storeInputs(inputs: Inputs): void {
    Object.assign(this, inputs);
  }

  /** For `do` and `undo`, which run only when the recording is known. */
  getRecording(): Recording {
    return existing(this.recording, this);
  }
  get target(): object {
    return this.getRecording();
  }

  /** An action never moves to another recording. */
  setActionSubject(recording: Recording): void {
    this.recording ??= recording;
  }

  override baseWrite(): JsonObject {
    return { ...super.baseWrite(), recordingId: this.recordingId };
  }
  override read(data: JsonObject, deserialize: Deserialize): void {
    this.recordingId = RecordingIdSchema.parse(data).recordingId;
    super.read(data, deserialize);
  }

  isAMatch(other: unknown): boolean {
    return isSameAction(this, other) && hasSameRecordingId(this, other as object);
  }
}

export abstract class ProjectUserActionV2<
  Project extends object = object,
  Inputs extends object = object,
> extends UserActionV2 {
  /** Absent in an action that was read, until the history is about to use it. */
  project: Project | undefined;

  constructor(input: { project: Project; inputs: Inputs } | ReadInput) {
    super();
    this.userActionKind = UserActionKind.project;
    whenMade(this, new.target, () => {
      if ('data' in input) return this.read(input.data, input.deserialize ?? deserializeAlone());
      this.project = input.project;
      takeInputs(this, input.inputs);
    });
  }

  abstract getActionType(): ActionType;

  /** Called once, when the action is made. Unless overridden, the inputs become the members of the same names. */
  storeInputs(inputs: Inputs): void {
    Object.assign(this, inputs);
  }

  /** For `do` and `undo`, which run only when the project is known. */
  getProject(): Project {
    return existing(this.project, this);
  }
  get target(): object {
    return this.getProject();
  }

  setActionSubject(project: Project): void {
    this.project = project;
  }

  isAMatch(other: unknown): boolean {
    return isSameAction(this, other);
  }
}

/** An action on a recording that the object-graph serialiser writes: stored members are declared with `@serializable`. */
export abstract class RecordingUserAction<
  Recording extends ActionRecording = ActionRecording,
  Inputs extends object = object,
> extends UserAction {
  @serializable accessor recordingId = '';
  recording: Recording | undefined;
  storage: object | undefined;

  /** Without arguments, the action is about to be read. */
  constructor(recording?: Recording, inputs?: Inputs) {
    super();
    this.userActionKind = UserActionKind.recording;
    whenMade(this, new.target, () => {
      if (!recording) return;
      this.recording = recording;
      this.recordingId = recording.id;
      takeInputs(this, inputs ?? ({} as Inputs));
    });
  }

  abstract getActionType(): ActionType;

  storeInputs(inputs: Inputs): void {
    Object.assign(this, inputs);
  }
  getRecording(): Recording {
    return existing(this.recording, this);
  }
  setActionSubject(recording: Recording): void {
    this.recording ??= recording;
  }
  isAMatch(other: unknown): boolean {
    return isSameAction(this, other) && hasSameRecordingId(this, other as object);
  }
}

/** The same on the project. */
export abstract class ProjectUserAction<
  Project extends object = object,
  Inputs extends object = object,
> extends UserAction {
  project: Project | undefined;

  constructor(project?: Project, inputs?: Inputs) {
    super();
    this.userActionKind = UserActionKind.project;
    whenMade(this, new.target, () => {
      if (!project) return;
      this.project = project;
      takeInputs(this, inputs ?? ({} as Inputs));
    });
  }

  abstract getActionType(): ActionType;

  storeInputs(inputs: Inputs): void {
    Object.assign(this, inputs);
  }
  getProject(): Project {
    return existing(this.project, this);
  }
  setActionSubject(project: Project): void {
    this.project = project;
  }
  isAMatch(other: unknown): boolean {
    return isSameAction(this, other);
  }
}

/** Whether both stand for the same stored action; false for anything that cannot be compared. */
export function isSameAction(action: AnyUserAction, other: unknown): boolean {
  if (!action.isAMatchBase(other)) return false;
  const { actionType, userActionKind, shortDescription, longDescription } = other as AnyUserAction;
  return (
    action.actionType === actionType &&
    action.userActionKind === userActionKind &&
    action.shortDescription === shortDescription &&
    action.longDescription === longDescription
  );
}

interface TakesInputs<Inputs> {
  actionType: ActionType | undefined;
  storeInputs(inputs: Inputs): void;
  getActionType(): ActionType;
  updateDescriptions(): void;
}

function takeInputs<Inputs>(action: TakesInputs<Inputs>, inputs: Inputs): void {
  action.storeInputs(inputs);
  action.actionType = action.getActionType();
  action.updateDescriptions();
}

function existing<Subject>(subject: Subject | undefined, action: AnyUserAction): Subject {
  if (subject) return subject;
  throw new Error(`The action "${action.shortDescription ?? action._typeId_}" has no ${action.userActionKind} yet`);
}

const deserializeAlone = (): Deserialize => createDeserialize(new PersistenceContextImpl());
