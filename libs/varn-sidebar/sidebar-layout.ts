/** The places of the sidebar's parts, which are stored with the project's layout. */
import { type FlowedPanels, VerticalStack } from 'libs/varn-layout/flowed-panels';
import { LayoutLeafPanel } from 'libs/varn-layout/layout-leaf-panel';
import type { ProjectLayout } from 'libs/varn-layout/project-layout';

export const kStandardSidebarWidth = 375;
export const kMinimumSidebarWidth = 220;
export const kMinimumSidebarPanelHeight = 200;
/** For content that reaches under the scroll bar of its panel. */
export const kNegativeScrollbarMargin = 6;

const kSidebarId = 'sidebar';
export const kHelpPanelId = 'help-panel';
export const kPropertiesAreaId = 'panel-area';
export const kSplitterId = 'splitter';
export const kMainPanelLayoutId = 'main-panel-area';

/** A picture with three lines below it, in three columns. */
const kHelpPanelHeight = 128;

/** All but the help panel, which comes first; they keep the order in which they were added. */
export const kSidebarPartOrder = 1;

export const createHelpPanelLayout = (): LayoutLeafPanel =>
  new LayoutLeafPanel({ w: 'stretch', h: kHelpPanelHeight, order: 0, id: kHelpPanelId });

export const createSidebarStack = (order: number): VerticalStack =>
  new VerticalStack({ w: kStandardSidebarWidth, h: 'stretch', order, id: kSidebarId });

export const createPanelAreaLayout = (id: string): LayoutLeafPanel =>
  new LayoutLeafPanel({ order: kSidebarPartOrder, id });

/** Absent in projects of earlier versions. */
export const findSidebarStack = ({ main }: ProjectLayout): FlowedPanels | undefined =>
  main.getById(kSidebarId) as FlowedPanels | undefined;
