import { kTableViewPropertiesTitle } from 'libs/localisation/common-text-constants';
import type { Deserialize } from 'libs/persistence/load';
import { ViewBase } from 'libs/persistence/persistable';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import type { Serialize } from 'libs/persistence/save';
import { getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
import { registerNameKeeper } from 'libs/undohistory/name-keepers';
import type { LayoutRules } from 'libs/varn-layout/layout-rules';
import { kTableViewPanelIndex } from 'libs/varn-layout/project-layout';
import { getProject } from 'libs/varn-project/project-access';
import type { ProjectEvent } from 'libs/varn-project/project-events';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import { SingleViewHost } from 'libs/varn-project/single-view-host';
import type { ProjectView } from 'libs/varn-project/views';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import type { ComponentType } from 'react';
import { z } from 'zod';
import { makeNameKeeper } from './table/follow-names';
import { TableDataAccess } from './table/table-data-access';
import { TableModel } from './table/table-model';
import { kTableViewId, kTableViewProperties } from './table-view-interfaces';
import { getTableViewParts, type TablePropertiesModels } from './table-view-parts';

/** Stored: never change it. */
const kTypeId = 'TableProjectModel';
/** Stored number: never change it. */
const kVersion = 1;

const TableProjectModelSchema = z.object({ table: z.unknown(), dataAccess: z.unknown() });

/** Has nothing of its own: the table is kept while it is not shown. */
export class TableViewModel extends ViewBase implements ProjectView {
  readonly type = kTableViewId;
  readonly key = kTableViewId;
  readonly propertiesId = kTableViewProperties;
  readonly propertiesTitle = kTableViewPropertiesTitle;

  getDefaultLayoutRules(): Partial<LayoutRules> {
    return { w: 'stretch', h: 'stretch', order: kTableViewPanelIndex, id: kTableViewId };
  }
  onCreate(_project: FullProject): void {}
  onLoad(_project: FullProject): void {}
  close(): void {}
  dispose(): void {}
  stop(): void {}
  suspend(): void {}
  resume(): void {}
}

const kNoView: ComponentType = () => null;

/** The table of a project. Its data are stored with the project, whether the view is shown or not. */
export class TableProjectModel extends SingleViewHost {
  readonly _typeId_ = kTypeId;
  readonly name = 'Table View';
  readonly viewType = kTableViewId;
  readonly canToggleViewVisible = true;
  inCleanup = false;
  dataAccess: TableDataAccess | undefined;
  private model: TableModel | undefined;
  private _project: FullProject | undefined;
  private isShowing = false;
  private stopFollowingNames: (() => void) | undefined;
  /** Absent where there is no window. */
  properties: TablePropertiesModels | undefined;

  constructor(readonly uiStore = getUIStore()) {
    super();
  }

  static read(_project: FullProject, record: unknown, deserialize: Deserialize): TableProjectModel {
    const { table, dataAccess } = TableProjectModelSchema.parse(record);
    const projectModel = new TableProjectModel();
    projectModel.model = deserialize<TableModel>(table);
    if (dataAccess) projectModel.dataAccess = TableDataAccess.read(dataAccess, deserialize);
    return projectModel;
  }
  write(serialize: Serialize): object {
    return {
      table: serialize(this.table),
      dataAccess: this.dataAccess?.write(serialize),
      _typeId_: kTypeId,
      version: kVersion,
    };
  }

  get project(): FullProject {
    if (!this._project) throw new Error();
    return this._project;
  }
  get table(): TableModel {
    if (!this.model) throw new Error('The table is used before its project has made it');
    return this.model;
  }
  get tableView(): TableViewModel | undefined {
    return this.view as TableViewModel | undefined;
  }

  get cellProperties() {
    return this.properties?.cellProperties;
  }
  get channelProperties() {
    return this.properties?.channelProperties;
  }
  get regionProperties() {
    return this.properties?.regionProperties;
  }
  get rectangularSelectionProperties() {
    return this.properties?.rectangularSelectionProperties;
  }
  get viewProperties() {
    return this.properties?.viewProperties;
  }
  get calculatedColumnProperties() {
    return this.properties?.calculatedColumnProperties;
  }

  // Life

  override onCreate(project: FullProject): void {
    super.onCreate(project);
    this._project = requireFullProject(project);
    this.dataAccess = new TableDataAccess(project);
    this.model = new TableModel(this.dataAccess);
    this.followNames(this.dataAccess);
    this.makeProperties();
  }
  onZorbelLoadComplete(project: FullProject): void {
    this._project = requireFullProject(project);
    this.requireDataAccess().setDependencies(project);
    this.table.onLoadDataAccess(this.requireDataAccess());
    this.followNames(this.requireDataAccess());
    this.makeProperties();
  }
  private followNames(dataAccess: TableDataAccess): void {
    this.stopFollowingNames?.();
    this.stopFollowingNames = registerNameKeeper(makeNameKeeper(dataAccess));
  }
  private makeProperties(): void {
    this.disposeProperties();
    this.properties = getTableViewParts()?.createProperties(this);
    this.table.onLoadChannelProperties(this.properties?.channelProperties);
  }
  private requireDataAccess(): TableDataAccess {
    if (this.dataAccess) return this.dataAccess;
    throw new Error('Missing data access in TableProjectModel');
  }

  onEvent(event: ProjectEvent): void {
    if (event.type === 'ProjectWillClose') {
      this.inCleanup = true;
      this.stopFollowingNames?.();
    } else if (event.type === 'ProjectDidFullyLoad') this.dataAccess?.forgetGoneRecordings();
    else if (event.type === 'ActiveItemDidClose') {
      if (this.viewVisible && !event.handled && !this.inCleanup) this.showTableProperties();
    } else if (event.type === 'DatasetIdChanged') {
      if (event.data) this.dataAccess?.onDatasetIdChanged(event.data);
    }
  }
  private showTableProperties(): void {
    this.uiStore?.persistentStore?.activeProperties.set(kTableViewProperties);
  }

  // The view

  /** The one that is shown, if it is. */
  createViewModel(): TableViewModel {
    if (this.tableView) return this.tableView;
    const view = new TableViewModel();
    view.onCreate(this.project);
    return view;
  }
  createViewComponent(): ComponentType {
    return getTableViewParts()?.createViewComponent(this) ?? kNoView;
  }
  /** Each showing begins with fresh calculations. The model may hear of a view that is shown already. */
  override onViewBecameVisible(makeActive = true): void {
    const dataAccess = this.requireDataAccess();
    if (!this.isShowing) {
      dataAccess.setDependencies(this.project);
      if (!this.properties) this.makeProperties();
    }
    this.isShowing = true;
    if (makeActive) this.showTableProperties();
  }
  override closeView(): void {
    super.closeView();
    this.dispose();
  }
  dispose(): void {
    this.isShowing = false;
    this.tableView?.dispose();
    this.model?.dispose();
    this.disposeProperties();
  }
  private disposeProperties(): void {
    const { cellProperties, channelProperties, viewProperties, calculatedColumnProperties } = this;
    for (const model of [cellProperties, channelProperties, viewProperties, calculatedColumnProperties]) {
      model?.dispose();
    }
    this.properties = undefined;
  }
}

getDataCalculationsStore().getMetadataKeys = () => getProject()?.getMetadataKeys('region') ?? [];

registerProjectPlugin<FullProject, TableProjectModel>(kTypeId, {
  read: TableProjectModel.read,
  write: (model, serialize) => model.write(serialize),
});
