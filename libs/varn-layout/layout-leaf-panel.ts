import { supplyCurrentModels } from 'libs/legacy-serialiser/current-models';
import { persistableClass } from 'libs/persistence';
import type { LayoutRules } from './layout-rules';
import { ResizablePanelBase } from './resizable-panel-base';

/** A place into which a view, a panel area or the toolbar draws itself. */
@persistableClass('LayoutLeafPanel')
export class LayoutLeafPanel extends ResizablePanelBase {}

export const makeLeafLayoutFromRules = (rules: Partial<LayoutRules>): LayoutLeafPanel => new LayoutLeafPanel(rules);

supplyCurrentModels({ makeLeafLayoutFromRules: rules => makeLeafLayoutFromRules(rules as Partial<LayoutRules>) });
