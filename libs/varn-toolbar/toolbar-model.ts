/** The strip at the left edge of the main area, into which the tools of the services are drawn. */
import { objectOrRef, Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { LayoutLeafPanel } from 'libs/varn-layout/layout-leaf-panel';
import type { ProjectLayout } from 'libs/varn-layout/project-layout';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import { supplyProjectParts } from 'libs/varn-project/project-parts';

export const kToolbarTypeId = 'toolbar';
export const kToolbarWidth = 37;

/** Every project gets the strip; one that has it keeps it as it is. */
export function addToolbarLayout(projectLayout: ProjectLayout): void {
  if (getToolbarLayout(projectLayout)) return;
  const order = projectLayout.toolbarLayoutPanelIndex;
  projectLayout.main.add(new LayoutLeafPanel({ w: kToolbarWidth, h: 'stretch', order, id: kToolbarTypeId }));
}

export const getToolbarLayout = (projectLayout: ProjectLayout): ResizablePanelBase | undefined =>
  projectLayout.main.getById(kToolbarTypeId);

supplyProjectParts({ addToolbarLayout });

/** Stored numbers: never change one. */
export enum ToolbarModelVersions {
  First = 1,
  RemovePersistence = 2,
  Latest = 2,
}

class ToolbarModelV1 extends Persistable {
  @varnSerializable(objectOrRef()) accessor layout: ResizablePanelBase | undefined;
}

/** Only read: projects of earlier versions hold one, whose leaf may be the strip of their layout. */
@persistableClass(
  'ToolbarModel',
  [],
  [
    { version: ToolbarModelVersions.First, schema: ToolbarModelV1 },
    {
      version: ToolbarModelVersions.RemovePersistence,
      upgrade: ({ layout }: ToolbarModel) => {
        if (layout) layout.id = kToolbarTypeId;
      },
    },
  ],
)
export class ToolbarModel extends Persistable {
  @varnSerializable(objectOrRef()) accessor layout: ResizablePanelBase | undefined;
}
