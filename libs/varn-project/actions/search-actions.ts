import { type Tag, TagSchema } from 'libs/chart-dataset/tags';
import { list, object } from 'libs/persistence';
import { serializable } from 'libs/serialiser/serializable';
import { ActionType, ProjectUserAction, persistableUserAction } from 'libs/undohistory';
import type { SearchesModel } from '../searches-model';

interface ProjectWithSearches {
  readonly searches: SearchesModel;
}

interface Inputs {
  tags: readonly Tag[];
}

const describe = (tags: readonly Tag[]): string => `With tags: ${tags.map(({ name }) => `'${name}'`).join(',')}`;

@persistableUserAction('SaveSearchAction')
export class SaveSearchAction extends ProjectUserAction<ProjectWithSearches, Inputs> {
  @serializable(list(object(TagSchema))) accessor tags: readonly Tag[] = [];
  /** Not when the search was there before: then undoing must leave it. */
  @serializable accessor isNew = true;

  override storeInputs({ tags }: Inputs): void {
    this.tags = [...tags];
    this.isNew = !this.getProject().searches.isSaved(tags);
  }
  getActionType() {
    return ActionType.Metadata;
  }
  getDescriptions() {
    return { short: 'Save search', long: describe(this.tags) };
  }
  do(): void {
    this.getProject().searches.save(this.tags);
  }
  undo(): void {
    if (this.isNew) this.getProject().searches.delete(this.tags);
  }
}

@persistableUserAction('DeleteSearchAction')
export class DeleteSearchAction extends ProjectUserAction<ProjectWithSearches, Inputs> {
  @serializable(list(object(TagSchema))) accessor tags: readonly Tag[] = [];

  getActionType() {
    return ActionType.Metadata;
  }
  getDescriptions() {
    return { short: 'Delete saved search', long: describe(this.tags) };
  }
  do(): void {
    this.getProject().searches.delete(this.tags);
  }
  undo(): void {
    this.getProject().searches.save(this.tags);
  }
}
