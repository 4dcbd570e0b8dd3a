import { list, objectOrRef, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { HorizontalStack, VerticalStack } from './flowed-panels';
import type { SizeRule } from './layout-rules';
import type { ResizablePanelBase } from './resizable-panel-base';
import type { SplitterPanel } from './splitter-panel';

export const kProjectLayoutId = 'project-layout';
const kMainId = 'project-main';
const kStatusBarId = 'project-status';

export const kStatusBarHeight = 22;

/** The order of the views beside each other. */
export const kChartViewPanelIndex = 0;
export const kStimulatorViewPanelIndex = 1;
export const kTableViewPanelIndex = 2;
export const kRegionsViewPanelIndex = 3;

export enum ProjectLayoutVersions {
  First = 1,
  AddIds = 2,
  RemoveObjectOrRef = 3,
}

class ProjectLayoutV1 extends Persistable {
  @varnSerializable(list(objectOrRef())) accessor panels: ResizablePanelBase[] = [];
  @varnSerializable() accessor childPadW = 0;
  @varnSerializable() accessor childPadH = 0;
  @varnSerializable() accessor id = '';
  @varnSerializable() accessor x = 0;
  @varnSerializable() accessor y = 0;
  @varnSerializable() accessor w: SizeRule = 'stretch';
  @varnSerializable() accessor h: SizeRule = 'stretch';
  @varnSerializable() accessor flexRatio = 1;
  @varnSerializable() accessor insetW = 0;
  @varnSerializable() accessor insetH = 0;
  @varnSerializable() accessor lastActualWidth = 0;
  @varnSerializable() accessor lastActualHeight = 0;
  @varnSerializable() accessor order = 0;
  @varnSerializable() accessor minimumWidth: number | undefined;
  @varnSerializable() accessor minimumHeight: number | undefined;
}

/**
 * The main window: the main area with the status bar below it. The main area holds the toolbar, the views, a splitter and
 * the sidebar, each made by its own part of the program.
 */
@persistableClass(
  'ProjectLayout',
  [],
  [
    { version: ProjectLayoutVersions.First, schema: ProjectLayoutV1 },
    { version: ProjectLayoutVersions.AddIds, schema: ProjectLayoutV1, upgrade: nameAreas },
    { version: ProjectLayoutVersions.RemoveObjectOrRef, upgrade: () => {} },
  ],
)
export class ProjectLayout extends VerticalStack {
  /** The orders of the slots of the main area. */
  readonly toolbarLayoutPanelIndex = 0;
  readonly viewsLayoutPanelIndex = 1;
  readonly splitterPanelIndex = 2;
  readonly sidebarLayoutPanelIndex = 3;

  constructor() {
    super({ id: kProjectLayoutId });
  }

  /** For a new project. The size holds until that of the window is known. */
  init(): void {
    this.add(new HorizontalStack({ w: 'stretch', h: 'stretch', id: kMainId }));
    this.add(new HorizontalStack({ w: 'stretch', h: kStatusBarHeight, order: 1, id: kStatusBarId }));
    this.resize(1366, 768);
  }

  get main(): HorizontalStack {
    return this.area(kMainId);
  }
  get statusBar(): HorizontalStack {
    return this.area(kStatusBarId);
  }

  /** This and the next go by position: use them only when all four slots are filled. */
  get viewsLayoutPanel(): ResizablePanelBase | undefined {
    return this.main.panels[1];
  }
  get splitterPanel(): SplitterPanel | undefined {
    return this.main.panels[2] as SplitterPanel | undefined;
  }

  private area(id: string): HorizontalStack {
    const area = this.getById(id);
    if (area) return area as HorizontalStack;
    throw new Error(`The layout of the project has no area "${id}"`);
  }
}

function nameAreas(layout: Persistable): void {
  const [main, statusBar] = (layout as ProjectLayout).panels;
  if (main) main.id = kMainId;
  if (statusBar) statusBar.id = kStatusBarId;
}
