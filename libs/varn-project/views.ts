import { Persistable } from 'libs/persistence';
import { requireExists } from 'libs/utility/assert';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { FluidStack } from 'libs/varn-layout/flowed-panels';
import { makeLeafLayoutFromRules } from 'libs/varn-layout/layout-leaf-panel';
import type { LayoutRules } from 'libs/varn-layout/layout-rules';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import { action, observableShallow } from 'mobx';
import type { ComponentType } from 'react';
import { z } from 'zod';
import type { FullProject } from './project-interfaces';

const kViewsLayoutId = 'views-layout';

/** Stored number: never change it. */
const kViewsVersion = 3;

/** Earlier versions listed the views in a layout of their own. */
const PanelsSchema = z.object({
  state: z.object({ layout: z.object({ panels: z.array(z.object({ id: z.string() })) }) }),
});

export const ViewsSchema = z.looseObject({ version: z.number(), absentViews: z.array(z.string()).optional() });

/** What a view shows. The members that it has are called as it comes and goes. */
export interface ProjectView {
  getDefaultLayoutRules(): Partial<LayoutRules>;
  /** It leaves the window and may come back. */
  suspend?(): void;
  /** The project is closing. */
  stop?(): void;
}

/** A view that needs no model of the project. */
export interface ViewDefinition {
  name: string;
  layoutRules: Partial<LayoutRules>;
  rootComponent?: ComponentType;
}

export interface ShownView {
  /** Also the id of its place in the layout. */
  readonly key: string;
  readonly view: ProjectView;
  readonly component: ComponentType | undefined;
}

/** A project model that shows a view of its own. */
export interface ViewHost {
  readonly viewType: string;
  setViewVisible(visible: boolean, makeActive?: boolean): void;
}

/** The views that the window shows beside each other. Which ones they were is known from the layout after a read. */
export class Views {
  @observableShallow accessor items: ShownView[] = [];
  readonly wrappedViews = new Map<string, ViewDefinition>();
  private readonly hosts = new Map<string, ViewHost>();
  /** Shown when the project was stored by a program that had them. */
  private absentViews: string[] = [];
  private project: FullProject | undefined;

  static read(record: z.infer<typeof ViewsSchema>): Views {
    const views = new Views();
    const old = PanelsSchema.safeParse(record);
    views.absentViews = old.success ? old.data.state.layout.panels.map(({ id }) => id) : (record.absentViews ?? []);
    return views;
  }

  write(): z.infer<typeof ViewsSchema> {
    return { version: kViewsVersion, absentViews: this.absentViews };
  }

  onCreate(project: FullProject): void {
    this.setDependencies(project);
  }

  setDependencies(project: FullProject): void {
    this.project = project;
    const { main, viewsLayoutPanelIndex: order } = project.layout;
    if (!main.getById(kViewsLayoutId)) main.add(new FluidStack({ id: kViewsLayoutId, order }));
  }

  /** The recordings are open: the views that were shown come back. */
  @action onLoad(project: FullProject): void {
    this.setDependencies(project);
    const wanted = new Set([...this.layout.panels.map(({ id }) => id), ...this.absentViews]);
    this.absentViews = [];
    for (const key of wanted) {
      if (this.get(key)) continue;
      const host = this.hosts.get(key);
      handleError(() => host?.setViewVisible(true, false), {
        type: 'notify and log',
        id: kProjectErrorNotificationId,
        title: 'One or more views could not be displayed',
      });
      if (this.get(key)) continue;
      this.layout.removeById(key);
      if (!host) this.absentViews.push(key);
    }
  }

  @action dispose(): void {
    for (const { view } of this.items) handleError(() => view.stop?.());
    this.items = [];
  }

  /** Whether there is any view that could be shown. */
  get areOffered(): boolean {
    return this.hosts.size > 0;
  }

  addHost(host: ViewHost): void {
    this.hosts.set(host.viewType, host);
  }
  getHost(viewType: string): ViewHost {
    return requireExists(this.hosts.get(viewType), `The project has no view "${viewType}"`);
  }

  get(key: string): ProjectView | undefined {
    return this.items.find(item => item.key === key)?.view;
  }
  /** Nothing while the view is not shown. */
  getLayoutById(id: string): ResizablePanelBase | undefined {
    return this.layout.getById(id);
  }

  add(definition: ViewDefinition): void {
    this.show({ key: definition.name, view: new IViewWrapper(this, definition), component: definition.rootComponent });
  }

  /** A view of the same key gives way, and its place stays as the user has made it. */
  @action show(item: ShownView): void {
    const index = this.items.findIndex(({ key }) => key === item.key);
    if (index < 0) this.items.push(item);
    else this.items.splice(index, 1, item)[0]?.view.suspend?.();
    if (!this.layout.getById(item.key)) {
      this.layout.add(makeLeafLayoutFromRules({ ...item.view.getDefaultLayoutRules(), id: item.key }));
    }
  }

  /** With `isClosed`, another item takes over the properties in the sidebar. */
  remove(view: ProjectView, isClosed = false): void {
    const shown = this.items.find(item => item.view === view);
    if (shown) this.closeByKey(shown.key, isClosed);
  }

  @action closeByKey(key: string, isClosed = false): void {
    const view = this.get(key);
    if (!view) return;
    this.items = this.items.filter(item => item.key !== key);
    this.wrappedViews.delete(key);
    this.layout.removeById(key);
    view.suspend?.();
    if (isClosed) this.project?.onEvent({ type: 'ActiveItemDidClose', data: view });
  }

  /** One place for each shown view. */
  private get layout(): FluidStack {
    return requireExists(this.project?.layout.main.getById(kViewsLayoutId)) as FluidStack;
  }
}

/** Lets a view definition stand among the views. */
export class IViewWrapper extends Persistable implements ProjectView {
  readonly type: string;
  readonly key: string;
  readonly propertiesId = '';
  readonly propertiesTitle = '';

  constructor(
    holder: Pick<Views, 'wrappedViews'>,
    readonly view: ViewDefinition,
  ) {
    super();
    this.type = view.name;
    this.key = view.name;
    holder.wrappedViews.set(view.name, view);
  }

  getDefaultLayoutRules(): Partial<LayoutRules> {
    return this.view.layoutRules;
  }
  onCreate(): void {}
  onLoad(): void {}
  stop(): void {}
  dispose(): void {}
  suspend(): void {}
  resume(): void {}
}
