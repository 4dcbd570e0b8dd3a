/*
 * Renders the sidebar on its own, fed by a hand-built model instead of a real project. On import
 * the layout is initialised and sized, the store gets its active properties, and the model is
 * built from one service and then told of a project that has just that layout. The component takes
 * the sidebar's bounds from the model and moves the sidebar into the corner of a clipped frame.
 */
import { Sidebar } from 'app/window/sidebar';
import { StyledText } from 'libs/components/text/styled-text';
import { HelpContent } from 'libs/varn-help';
import { setHelpContent } from 'libs/varn-help/help-panel-model';
import { ProjectLayout } from 'libs/varn-layout/project-layout';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { SidebarModel } from 'libs/varn-sidebar/sidebar-model';
import { UIPersistentStoreImpl } from 'libs/varn-state/ui-persistent-store';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { observable } from 'mobx';

export const title = 'Sidebar';

const Content = () => <StyledText styleName="Paragraph">Content</StyledText>;
const panel = (name: string, priority: number) => ({ id: name, title: name, component: Content, priority });

const layout = new ProjectLayout();
layout.init();
layout.resize(375, 560);
const persistentStore = new UIPersistentStoreImpl();
persistentStore.activeProperties.set('Selection');
const model = new SidebarModel(
  {
    services: observable.array([
      {
        name: 'test',
        sidebarPanels: [
          panel('Recordings', 150),
          panel('Groups', 130),
          panel('Annotations', 110),
          panel('History', 70),
        ],
        propertiesPanels: [
          { id: 'Selection', title: 'Selection Properties', component: Content, modelProvider: () => ({}) },
        ],
      },
    ]),
  },
  { persistentStore } as unknown as AnyUIStore,
);
// The cast hides that a FullProject has more fields: code of the model that reads another one here
// gets undefined.
model.onCreate({ layout, models: [] } as unknown as FullProject);
setHelpContent(
  <HelpContent
    title="Chart"
    content={[
      { icon: 'drag-horizontal', content: 'Drag left and right to select.' },
      { icon: 'scrollwheel-5', content: 'Mouse wheel to zoom around the pointer.' },
      { icon: 'drag-horizontal', shortcut: 'ctrl', content: 'Drag with control to scroll.' },
    ]}
  />,
);

export default function SidebarSection() {
  // The bounds count from the corner of the whole layout. With x = 300 and y = 20 the inner box
  // starts at -300 and -20, which brings the sidebar's corner to that of the frame.
  const { x, y, w, h } = model.sidebarLayout.bounds;
  return (
    <div style={{ position: 'relative', height: 540, overflow: 'hidden' }}>
      <div style={{ position: 'absolute', left: -x, top: -y, width: x + w, height: y + h }}>
        <Sidebar model={model} />
      </div>
    </div>
  );
}
