/** A small document with an action of each kind, for tests and benchmarks. */
import { serializable } from 'libs/serialiser/serializable';
import { z } from 'zod';
import {
  ActionType,
  ProjectUserActionV2,
  persistableUserAction,
  RecordingUserAction,
  RecordingUserActionV2,
  recordingAction,
  userAction,
  userActionClass,
} from '..';
import { UserActionV2 } from '../user-action';

/**
 * The ua methods build actions and leave the contents alone; the do and undo of those actions make
 * the changes. The same object is handed over as a recording to some actions and as a project to
 * others, so both kinds can be tried on one document.
 */
export class Notebook {
  id = 'notes';
  title = '';
  pinned: number | undefined;
  notes: string[] = [];

  /**
   * The default index is worked out when the action is made and kept in its inputs, so a redo
   * inserts at the same place.
   */
  @userAction uaAdd(text: string, index = this.notes.length) {
    return new AddNoteAction({ recording: this, inputs: { text, index } });
  }
  @userAction uaEdit(index: number, text: string) {
    return new EditNoteAction({ recording: this, inputs: { index, text } });
  }
  @userAction uaRemove(index: number) {
    return new RemoveNoteAction({ project: this, inputs: { index } });
  }
  @userAction uaSetTitle(title: string) {
    return new SetTitleAction(this, { title });
  }
  /** As dialogs do. */
  @userAction uaDraftTitle(title: string) {
    return new DraftTitleStep(this, title);
  }
  /** Takes a moment. */
  @userAction uaFetchTitle(title: string) {
    return new FetchTitleAction({ project: this, inputs: { title } });
  }

  /**
   * The method below is empty: what pinning does is given here. Being inside the class, these
   * functions can call the private pin.
   */
  @recordingAction({
    actionUuid: '0d7f9a54-5a0b-4c4e-8f0e-0f0b3c1f6b11',
    actionName: 'Pin note',
    actionType: ActionType.View,
    schema: z.object({ before: z.number().optional(), index: z.number().optional() }),
    // Keeps the number pinned so far, which undo puts back. If it is undefined, undo unpins.
    store(this: Notebook, index?: number) {
      return { recording: this, inputs: { before: this.pinned, index } };
    },
    getTarget: ({ recording }) => recording,
    do: ({ target, index }) => target.pin(index),
    undo: ({ target, before }) => target.pin(before),
    getDescriptions: ({ index }) => ({ short: 'Pin note', long: `number ${index}` }),
  })
  uaPin(_index?: number): void {}

  private pin(index: number | undefined): void {
    this.pinned = index;
  }

  /** All that is in it, to compare. */
  get contents(): string {
    // In an array JSON writes undefined as null, so an unpinned notebook still has three entries.
    return JSON.stringify([this.title, this.pinned, this.notes]);
  }
  copy(): Notebook {
    // Object.assign copies the notes array by reference. Without a new one, a note added to the
    // copy would appear in the original too.
    return Object.assign(new Notebook(), this, { notes: [...this.notes] });
  }
}

@userActionClass('Test-AddNote')
export class AddNoteAction extends RecordingUserActionV2<Notebook, { text: string; index: number }> {
  static schema = z.object({ text: z.string(), index: z.number() });
  text = '';
  index = 0;

  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Add note', long: this.text };
  }
  do() {
    this.getRecording().notes.splice(this.index, 0, this.text);
  }
  undo() {
    this.getRecording().notes.splice(this.index, 1);
  }
}

@userActionClass('a9a8ee4e-9d0e-4ff4-a0a5-0c5b5f5c1f0e', 'Edit note')
export class EditNoteAction extends RecordingUserActionV2<Notebook, { index: number; text: string }> {
  /**
   * The original is not an input but is part of the record, since an undo after reading needs it.
   */
  static schema = z.object({ index: z.number(), text: z.string(), original: z.string() });
  index = 0;
  text = '';
  original = '';

  override storeInputs(inputs: { index: number; text: string }) {
    super.storeInputs(inputs);
    // Comes after the call to super, because it needs the index and the recording, and before do
    // overwrites the note.
    this.original = this.getRecording().notes[this.index] ?? '';
  }
  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Edit note', long: `${this.original} to ${this.text}` };
  }
  do() {
    // Thrown before anything is changed, so a refused edit leaves the notes as they were.
    if (this.text === 'refused') throw new Error('This text is refused');
    this.getRecording().notes[this.index] = this.text;
  }
  undo() {
    this.getRecording().notes[this.index] = this.original;
  }
  override get collapseRepeatedActions() {
    // Takes over the newer text but keeps its own original. "a" to "b" followed by "b" to "c" at
    // the same index becomes "a" to "c", and one undo leads back to "a".
    return {
      actionCanBeCollapsed: (newer: EditNoteAction) => newer.index === this.index,
      updateToLatestState: (newer: EditNoteAction) => {
        this.text = newer.text;
      },
    };
  }
}

@userActionClass('Test-RemoveNote')
class RemoveNoteAction extends ProjectUserActionV2<Notebook, { index: number }> {
  static schema = z.object({ index: z.number(), text: z.string() });
  index = 0;
  text = '';

  override storeInputs(inputs: { index: number }) {
    super.storeInputs(inputs);
    // Once do has run the note is gone from the notebook, so undo relies on this text.
    this.text = this.getProject().notes[this.index] ?? '';
  }
  getActionType() {
    return ActionType.Data;
  }
  getDescriptions() {
    return { short: 'Remove note', long: this.text };
  }
  do() {
    this.getProject().notes.splice(this.index, 1);
  }
  undo() {
    this.getProject().notes.splice(this.index, 0, this.text);
  }
}

@userActionClass('Test-FetchTitle')
class FetchTitleAction extends ProjectUserActionV2<Notebook, { title: string }> {
  static schema = z.object({ title: z.string(), original: z.string() });
  override isAsync = true;
  title = '';
  original = '';

  override storeInputs(inputs: { title: string }) {
    super.storeInputs(inputs);
    this.original = this.getProject().title;
  }
  getActionType() {
    return ActionType.Metadata;
  }
  getDescriptions() {
    return { short: 'Fetch title', long: this.title };
  }
  async do() {
    // Even a resolved promise continues later, so a caller that does not wait still sees the old
    // title.
    await Promise.resolve();
    this.getProject().title = this.title;
  }
  async undo() {
    await Promise.resolve();
    this.getProject().title = this.original;
  }
}

/** A dialog's own step is of no kind, and never stored. */
class DraftTitleStep extends UserActionV2 {
  private readonly original: string;

  constructor(
    readonly target: Notebook,
    private readonly title: string,
  ) {
    super();
    // Read when the step is made, so undo returns to the title of that moment, not of the time of
    // do.
    this.original = target.title;
  }
  getDescriptions() {
    return { short: 'Draft title' };
  }
  do() {
    this.target.title = this.title;
  }
  undo() {
    this.target.title = this.original;
  }
}

/** Stored by the object-graph serialiser. */
@persistableUserAction('Test-SetTitle')
export class SetTitleAction extends RecordingUserAction<Notebook, { title: string }> {
  /**
   * There is no schema here: the serializable marks tell which fields belong to the record.
   */
  @serializable accessor title = '';
  @serializable accessor original = '';

  override storeInputs(inputs: { title: string }) {
    super.storeInputs(inputs);
    this.original = this.getRecording().title;
  }
  getActionType() {
    return ActionType.Metadata;
  }
  getDescriptions() {
    return { short: 'Set title', long: `to ${this.title}` };
  }
  do() {
    this.getRecording().title = this.title;
  }
  undo() {
    this.getRecording().title = this.original;
  }
}
