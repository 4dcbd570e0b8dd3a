/*
 * Builds the items of the menu from which a signal gets its calculation. The entry for no
 * calculation comes first, then the categories, then the saved functions if there are some.
 * Whatever the user picks ends in the same select callback, with a name to show and the name of a
 * function.
 */
import { type ContextMenuItem, menuSeparator } from 'libs/components/context-menu/context-menu-item';
import { kNoCalculation } from 'libs/signal-calculation-definition/calculation-definition-interfaces';
import {
  kSimpleCalculationCategories,
  normalizeCalculation,
  type SimpleCalculation,
  type SimpleCalculationCategory,
} from './simple-calculation-table';

type Select = (displayName: string, functionName: string) => void;

/** What a signal can be made into, with the calculations that the project's users have saved. */
export function calculationMenu(
  select: Select,
  savedFunctions: readonly { name: string }[] = [],
  categories = kSimpleCalculationCategories,
): ContextMenuItem[] {
  // A saved function has just one name, which serves as label and as function name. When the list
  // is empty, its separator and submenu are left out as well.
  const saved = savedFunctions.map(({ name }) => entryItem({ label: name, value: name }, select));
  return [
    {
      label: kNoCalculation,
      ariaLabel: `${kNoCalculation}...`,
      enabled: true,
      callback: () => select(kNoCalculation, kNoCalculation),
    },
    menuSeparator('categories'),
    ...categories.map(category => categoryItem(category, select)),
    ...(saved.length > 0
      ? [
          menuSeparator('saved calculations'),
          {
            label: 'Saved calculations',
            ariaLabel: 'saved calculations',
            enabled: true,
            childrenItems: saved,
            expandChildren: true,
          },
        ]
      : []),
  ];
}

/**
 * A category with calculations opens them as a submenu, each brought into the label and value form
 * first. One without is itself the choice, and its name goes to select twice.
 */
const categoryItem = ({ name, calcs }: SimpleCalculationCategory, select: Select): ContextMenuItem => ({
  label: name,
  ariaLabel: name,
  enabled: true,
  ...(calcs
    ? { childrenItems: calcs.map(calc => entryItem(normalizeCalculation(calc), select)), expandChildren: true }
    : { callback: () => select(name, name) }),
});

const entryItem = ({ label, value }: SimpleCalculation, select: Select): ContextMenuItem => ({
  label,
  ariaLabel: label,
  enabled: value !== '',
  callback: () => select(label, value),
});
