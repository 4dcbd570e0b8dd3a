/*
 * Stacks the sidebar's parts in one column. The column takes its rectangle from the layout, while
 * the parts take only top and height from their models and stretch across the column's width.
 * Models are read during rendering by separate observers, so a change in one part need not render
 * the others. The splitter between the two areas passes its drags on to the model it is given.
 */
import { getHelpPanelModel } from 'libs/varn-help/help-panel-model';
import type { ResizablePanelBase } from 'libs/varn-layout/resizable-panel-base';
import { PanelArea } from 'libs/varn-properties/components/panel-area';
import type { PanelAreaModel } from 'libs/varn-properties/models/panel-area-model';
import type { SidebarModel } from 'libs/varn-sidebar/sidebar-model';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { PartBoundary } from './part-boundary';
import { Splitter } from './splitter';

/** The column at the right: help for what is under the pointer, the active properties, and the panels of the services. */
export const Sidebar = observer(function Sidebar({ model }: { model: SidebarModel }) {
  // Tops of the parts count from the column's corner, not from the window, since the column is
  // absolutely positioned.
  const { x, y, w, h } = model.sidebarLayout.bounds;
  return (
    // The layout holds on to its least width, also where the window has less.
    <Column aria-label="Sidebar" style={{ left: x, top: y, width: w, height: h, maxWidth: `calc(100% - ${x}px)` }}>
      {model.helpIsVisible && model.helpPanelBounds && <HelpPanel bounds={model.helpPanelBounds} />}
      <Area model={model.propertiesArea.panel} />
      <Splitter model={model.splitter} />
      <Area model={model.mainArea} isLast />
    </Column>
  );
});

/**
 * Reads the content here and not in Sidebar, so that new help, if observable, renders this small
 * part alone.
 */
const HelpPanel = observer(function HelpPanel({ bounds }: { bounds: ResizablePanelBase['bounds'] }) {
  return <Help style={{ top: bounds.y, height: bounds.h }}>{getHelpPanelModel().content}</Help>;
});

const Area = observer(function Area({ model, isLast = false }: { model: PanelAreaModel; isLast?: boolean }) {
  // An area may have no layout or bounds yet; it then gets height 0 at the top instead of failing.
  const { y, h } = (model.layout as ResizablePanelBase | undefined)?.bounds ?? { y: 0, h: 0 };
  // The last area keeps 6px free at its end. The inline value wins over the 0 in the padding of
  // Place, and with border-box sizing it is taken from the given height, not added to it.
  return (
    <Place style={{ top: y, height: h, paddingBottom: isLast ? 6 : 0 }}>
      <PartBoundary isView>
        <PanelArea model={model} sizedExplicitly={false} />
      </PartBoundary>
    </Place>
  );
});

const Column = styled.aside`
  position: absolute;
  overflow: hidden auto; /* its panels hold on to their least heights, also where the window has less */
  background: ${({ theme }) => theme.chromeColor};
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;

/**
 * Left and right at 0 make the width follow the column, so a narrower column needs no new numbers
 * here.
 */
const Place = styled.div`
  position: absolute;
  right: 0;
  left: 0;
  display: flex;
  box-sizing: border-box;
  padding: 0 6px 0 1px;
`;

/**
 * Extends Place, so its padding and direction replace those of Place while the position stays.
 */
const Help = styled(Place)`
  flex-direction: column;
  justify-content: center;
  padding: 12px 14px 2px 9px; /* titles stand beside those of the views */
  overflow: hidden;
`;
