/*
 * Adds a tag to a recording's metadata, or removes one, as undoable actions. The shared base keeps
 * the tag list from before the change, and each subclass supplies only the change itself and its
 * descriptions. Inputs must be stored before do runs, or undo would have no earlier list to put
 * back.
 */
import { ActionType, RecordingUserActionV2, userActionClass } from 'libs/undohistory/index';
import { z } from 'zod';
import type { RecordingOfDataset } from './dataset-types';
import { makeTag, type Tag, TagZodSchema } from './tags';

abstract class RecordingTagAction extends RecordingUserActionV2<RecordingOfDataset, { tag: Tag }> {
  static schema = z.object({ tag: TagZodSchema, originalTags: z.array(TagZodSchema) });
  /**
   * A placeholder that gives the field a valid Tag until there is a real one.
   */
  tag: Tag = makeTag('');
  originalTags: readonly Tag[] = [];

  override storeInputs(inputs: { tag: Tag }): void {
    super.storeInputs(inputs);
    this.originalTags = this.metadata.tags;
  }
  getActionType(): ActionType {
    return ActionType.Metadata;
  }
  undo(): void {
    // Puts back the whole earlier list instead of reversing the single change, so one undo serves
    // both adding and removing.
    this.metadata.tags = this.originalTags;
  }

  protected get metadata() {
    return this.getRecording().dataset.metadata;
  }
}

@userActionClass('2d9a1f0e-5c7b-4b55-8a19-0a4e6f5b7c11', 'Add recording tag')
export class AddRecordingTagAction extends RecordingTagAction {
  override getDescriptions() {
    return { short: 'Add recording tag', long: `'${this.tag.name}' added to ${this.getRecording().name}` };
  }
  do(): void {
    this.metadata.addTag(this.tag);
  }
}

@userActionClass('91c6b1f4-0f0b-4a86-9a0f-7d9b3f0c2e62', 'Remove recording tag')
export class RemoveRecordingTagAction extends RecordingTagAction {
  override getDescriptions() {
    return { short: 'Remove recording tag', long: `'${this.tag.name}' removed from ${this.getRecording().name}` };
  }
  do(): void {
    this.metadata.removeTag(this.tag);
  }
}
