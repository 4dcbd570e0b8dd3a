/** The open project: tools, views and sidebar beside each other, and the status bar below, each where the layout puts it. */
import type { Service } from 'libs/service-api/service-api-interfaces';
import type { Dimensions } from 'libs/varn-layout/layout-rules';
import { getProject } from 'libs/varn-project/project-access';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import type { SidebarModel } from 'libs/varn-sidebar/sidebar-model';
import styled from 'libs/varn-styled-components';
import { getToolbarLayout } from 'libs/varn-toolbar/toolbar-model';
import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { PartBoundary } from './part-boundary';
import { ProjectToolbar } from './project-toolbar';
import { ProjectViews } from './project-views';
import { Sidebar } from './sidebar';
import { Splitter } from './splitter';
import { StatusBar } from './status-bar';

/**
 * Layout bounds are read while rendering, inside an observer, so a change of an observable one
 * renders this again. Toolbar, views, splitter and sidebar lie within Ground and are placed from
 * its corner; the status bar stands outside it and shares the origin Ground itself is placed from.
 */
export const ProjectView = observer(function ProjectView({ allServices }: { allServices: readonly Service[] }) {
  const project = queryFullProject(getProject());
  // Without a project there is no layout to read, so nothing is rendered at all.
  if (!project) return null;
  const { layout, views } = project;
  const toolbarLayout = getToolbarLayout(layout);
  // The cast keeps undefined in the type, so the check further down stays necessary: a project
  // without a sidebar renders none.
  const sidebar = project.sidebar as SidebarModel | undefined;
  return (
    <>
      <Ground style={placeOf(layout.main.bounds)}>
        {toolbarLayout && (
          <PartBoundary>
            <ProjectToolbar allServices={allServices} project={project} layout={toolbarLayout} />
          </PartBoundary>
        )}
        <ProjectViews views={views} layout={layout} hasRecordings={project.recordings.recordingHolders.length > 0} />
        {layout.splitterPanel && <Splitter model={layout.splitterPanel} splitsHorizontally />}
        {sidebar && <Sidebar model={sidebar} />}
      </Ground>
      <Place style={placeOf(layout.statusBar.bounds)}>
        <StatusBar allServices={allServices} tools={project.statusBarTools} />
      </Place>
    </>
  );
});

/**
 * React turns the plain numbers into pixels: x 0, y 40, w 800, h 600 gives top 40px and width
 * 800px. Left and top take effect only on a positioned element, as Place is.
 */
export const placeOf = ({ x, y, w, h }: Dimensions & { x: number; y: number }): CSSProperties => ({
  left: x,
  top: y,
  width: w,
  height: h,
});

const Place = styled.div`
  position: absolute;
`;

/**
 * Inherits the absolute position, which also makes it the box that its absolute children are
 * measured from.
 */
const Ground = styled(Place)`
  background: ${({ theme }) => theme.chromeColor};
`;
