/*
 * Undoable adding and removing of a search tag in the regions view. The two actions mirror each
 * other: each does what the other undoes, through the search model that the base class looks up.
 */
import { type Tag, TagZodSchema } from 'libs/chart-dataset/tags';
import { ActionType, ProjectUserActionV2, userActionClass } from 'libs/undohistory/index';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { z } from 'zod';
import type { RegionSearchModel } from './region-search-model';
import { getRegionsViewAccess } from './regions-view-interfaces';

abstract class SearchTagAction extends ProjectUserActionV2<FullProject, { tag: Tag }> {
  static schema = z.object({ tag: TagZodSchema });
  /**
   * Holds until the action is given its real tag; the schema describes the same field.
   */
  tag: Tag = { name: '', type: 'GENERAL' };

  getActionType() {
    return ActionType.Region;
  }
  protected get search(): RegionSearchModel {
    // Looked up at each do and undo instead of being kept, so the action holds no reference to a
    // model. A project without a regions view store makes it throw.
    const store = getRegionsViewAccess(this.getProject())?.regionsViewStore;
    if (!store) throw new Error('Unable to find regionsView in regions-view-actions');
    return store.regionsSearch;
  }
}

@userActionClass('4985abac-2e74-45a7-a892-df4ca9e743ef', 'Add search tag to Regions View')
export class AddSearchTagInRegionsViewAction extends SearchTagAction {
  getDescriptions() {
    return { short: 'Add search tag to Regions View', long: this.tag.name };
  }
  do(): void {
    this.search.addTag(this.tag);
  }
  undo(): void {
    this.search.removeTag(this.tag);
  }
}

@userActionClass('97973f96-b48e-4149-8952-6e58ae4ed6bc', 'Remove search tag from Regions View')
export class RemoveSearchTagInRegionsViewAction extends SearchTagAction {
  getDescriptions() {
    return { short: 'Remove search tag from Regions View', long: this.tag.name };
  }
  do(): void {
    this.search.removeTag(this.tag);
  }
  undo(): void {
    // The tag returns at the end of the list, wherever it was before. The search results do not
    // depend on that order.
    this.search.addTag(this.tag);
  }
}
