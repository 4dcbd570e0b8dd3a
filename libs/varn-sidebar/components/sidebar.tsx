/*
 * Lays out the sidebar as a column with the help, the properties, the splitter and the main area.
 * The model computes the bounds; the components just read them and, being observers, follow when
 * they change.
 */
import { getHelpPanelModel } from 'libs/varn-help/help-panel-model';
import { PanelArea } from 'libs/varn-properties/components/panel-area';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { SidebarModel } from '../sidebar-model';

interface SidebarProps {
  model: SidebarModel;
  /** Draws itself at the bounds of `model.splitter`. */
  splitter?: ReactNode;
}

/** At its place in the main area of the project's layout. */
export const Sidebar = observer(function Sidebar({ model, splitter }: SidebarProps) {
  const { x, y, w, h } = model.sidebarLayout.bounds;
  return (
    <Column aria-label="Sidebar" style={{ left: x, top: y, width: w, height: h }}>
      {model.helpIsVisible && <HelpPanel model={model} />}
      <Area model={model.propertiesArea.panel} />
      {splitter}
      <Area model={model.mainArea} />
    </Column>
  );
});

/** Explains whatever the pointer is over. */
const HelpPanel = observer(function HelpPanel({ model }: { model: SidebarModel }) {
  // The model can be without bounds for the help; it then gets no size instead of failing.
  const { x, y, w, h } = model.helpPanelBounds ?? { x: 0, y: 0, w: 0, h: 0 };
  // The content is read here and not in Sidebar, so new help redraws this panel alone.
  return <Help style={{ left: x, top: y, width: w, height: h }}>{getHelpPanelModel().content}</Help>;
});

/**
 * Being positioned itself, it is the origin for the help, whose coordinates count from the corner
 * of the sidebar.
 */
const Column = styled.aside`
  position: absolute;
  overflow: hidden;
  background: ${({ theme }) => theme.chromeColor};
`;

const Help = styled.div`
  position: absolute;
  display: flex;
  flex-direction: column;
  justify-content: center;
  box-sizing: border-box;
  padding: 6px 8px 4px;
  overflow: hidden;
`;

const Area = styled(PanelArea)`
  padding: 0 6px 6px;
`;
