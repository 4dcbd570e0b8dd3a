/*
 * Lays out the menus for trying and testing: a dropdown menu with nested submenus, selects with a
 * hierarchy, and a context menu opened by button, by right click, or drawn open in the page. Most
 * choices end in the title of the document, where a test can read them after the menu is gone; the
 * unit select keeps its choice in state instead. The context menus and the drawn one are built
 * from the same function of rows, so they offer the same entries.
 */
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { type ContextMenuItem, menuSeparator } from 'libs/components/context-menu/context-menu-item';
import { ContextMenuModel } from 'libs/components/context-menu/context-menu-model';
import { ContextMenuPanel } from 'libs/components/context-menu/context-menu-rows';
import { DropdownMenu, DropdownRootMenu, DropdownTrigger } from 'libs/components/dropdown-menu/dropdown-menu';
import { DropdownCheckboxMenuItem, DropdownMenuItem } from 'libs/components/dropdown-menu/menu-item';
import { SubMenu } from 'libs/components/dropdown-menu/sub-menu';
import {
  HierarchicalSelectItem,
  HierarchicalSelectMenu,
  HierarchicalSelectRootMenu,
  HierarchicalSelectSubMenu,
  HierarchicalSelectTrigger,
} from 'libs/components/hierarchical-select';
import { DropdownButton } from 'libs/components/standard-buttons';
import { PointerAim } from 'libs/varn-dom/pointer-aim';
import { useState } from 'react';
import { Row } from '../parts';

export const title = 'Menus';

/**
 * The title outlives the menu that was closed by the choice: after a click on Bruno the test finds
 * page.title() to be 'Bruno'.
 */
const chosen = (label: string) => {
  document.title = label;
};

/**
 * The extra fields are spread last, so they win over the defaults. A row given enabled: false
 * still has its callback; only the flag says it is not to be chosen.
 */
const row = (label: string, more: Partial<ContextMenuItem> = {}): ContextMenuItem => ({
  label,
  ariaLabel: label,
  enabled: true,
  callback: () => chosen(label),
  ...more,
});

/**
 * Builds new items on each call, so no two menus share item objects. The order matters to the test
 * by keys: ArrowUp in a newly opened menu goes to the last row, 'Add calculation', ArrowRight
 * enters it at 'Mean', and two ArrowDowns pass 'Integral' and the separator to reach 'Custom...'.
 * A row added at the end or among those children changes that path.
 */
const rows = (): ContextMenuItem[] => [
  row('Copy selection as text'),
  row('Delete data in selection', { enabled: false }),
  menuSeparator('1'),
  row('Create region:', {
    title: true,
    enabled: false,
    childrenItems: [row('New type'), row('Handgrip'), row('No type')],
  }),
  menuSeparator('2'),
  row('Show regions', { checked: true }),
  row('Add calculation', {
    expandChildren: true,
    childrenItems: [row('Mean'), row('Integral'), menuSeparator('3'), row('Custom...')],
  }),
];

/** Its rows alone, as an open menu has them. */
function DrawnMenu() {
  // The initializer runs when the component mounts, so later renders keep the same model. It is
  // filled before it is returned, which lets the first drawing already have rows.
  const [model] = useState(() => {
    const made = new ContextMenuModel();
    made.reset(rows());
    return made;
  });
  return (
    <ContextMenuPanel model={model} aim={new PointerAim()} isCompact={false} choose={item => chosen(item.label)} />
  );
}

/**
 * The order of entries in the dropdown is part of the keyboard test: 'Disabled' stands between the
 * first entry and 'Subjects', so that typing d and then s has something to pass over. 'Subjects'
 * also comes before the stages, which begin with the same letter. The checkboxes have fixed values
 * and do not change when chosen.
 */
export default function Menus() {
  // Undefined until a unit is chosen, so the trigger starts with a placeholder and no value.
  const [unit, setUnit] = useState<string>();
  return (
    <>
      <Row>
        <DropdownMenu>
          <DropdownTrigger asChild>
            <DropdownButton text="Menu" />
          </DropdownTrigger>
          <DropdownRootMenu>
            <DropdownMenuItem label="All recordings" onClick={() => chosen('All recordings')} />
            <DropdownMenuItem label="Disabled" disabled />
            <SubMenu label="Subjects">
              <DropdownMenuItem label="Amara" onClick={() => chosen('Amara')} />
              <SubMenu label="More">
                <DropdownMenuItem label="Bruno" onClick={() => chosen('Bruno')} />
              </SubMenu>
            </SubMenu>
            <SubMenu label="Groups">
              <DropdownMenuItem label="Strength" />
            </SubMenu>
            <DropdownCheckboxMenuItem checked label="Stage 1" />
            <DropdownCheckboxMenuItem checked={false} label="Stage 2" />
          </DropdownRootMenu>
        </DropdownMenu>
        <HierarchicalSelectMenu>
          <HierarchicalSelectTrigger displayValue={unit} placeholder="Unit" ariaLabel="Unit" />
          <HierarchicalSelectRootMenu>
            <HierarchicalSelectItem label="%" onClick={() => setUnit('%')} />
            <HierarchicalSelectSubMenu label="V">
              {['mV', 'V', 'kV'].map(label => (
                <HierarchicalSelectItem key={label} label={label} onClick={() => setUnit(label)} />
              ))}
            </HierarchicalSelectSubMenu>
          </HierarchicalSelectRootMenu>
        </HierarchicalSelectMenu>
        <HierarchicalSelectMenu>
          <HierarchicalSelectTrigger
            displayValue="Stage 1"
            ariaLabel="Select Stage"
            warningTooltip={{ show: true, titleText: 'Errors', messageContent: 'The waveform is missing.' }}
          />
        </HierarchicalSelectMenu>
        <ContextMenu items={rows} buttonMode>
          <DropdownButton text="Context menu" />
        </ContextMenu>
        <ContextMenu items={rows}>
          <div data-testid="context-area" style={{ padding: '4px 20px', border: '1px dashed' }}>
            Right-click here
          </div>
        </ContextMenu>
      </Row>
      <Row style={{ alignItems: 'flex-start' }}>
        <DrawnMenu />
      </Row>
    </>
  );
}
