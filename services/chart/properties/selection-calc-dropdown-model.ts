/*
 * Offers the calculations of the 'Statistics' group as a dropdown list and passes each click on to
 * the project. The list is put together from the project's chosen class names whenever it is read,
 * so what is selected and what is disabled come from one place and no choice is stored here. The
 * groups are taken once, at construction.
 */
import type { FlatListModel } from 'libs/components/list/components/list-models';
import { type DataCalculationGroup, getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { kMaxEnabledCalcs } from 'libs/varn-project/project-state';

interface OfferedCalculation {
  className: string;
  display: string;
}

const offer = ({ calculations }: DataCalculationGroup): OfferedCalculation[] =>
  calculations.map(({ className, name }) => ({ className, display: name }));

/** Chooses what is worked out of the selection. The project keeps the choice. */
export class SelectionCalcDropdownModel {
  constructor(
    private readonly project: Pick<FullProject, 'selectionCalculationClassNames' | 'setSelectionPropertiesCalc'>,
    private readonly groups = getDataCalculationsStore().calculationGroups,
  ) {}

  get availableCalcs(): OfferedCalculation[] {
    return this.getPropertiesCalculationsListForGroup('Statistics');
  }

  get list(): FlatListModel {
    // At the limit only chosen entries stay clickable, which is how room is made again: with a
    // limit of five and five chosen, a sixth is disabled.
    const isFull = this.project.selectionCalculationClassNames.length === kMaxEnabledCalcs;
    return {
      items: this.availableCalcs.map(({ className, display }) => {
        const selected = this.isCalcEnabled(className);
        return { id: className, name: display, selected, disabled: isFull && !selected };
      }),
      onItemClicked: ({ id }) => this.setEnabledItem(id),
    };
  }

  isCalcEnabled(className: string): boolean {
    return this.project.selectionCalculationClassNames.includes(className);
  }
  /** On or off, as far as the number of them allows. */
  setEnabledItem(className: string): void {
    // The same call turns a calculation on and off, and the limit is not checked here.
    this.project.setSelectionPropertiesCalc(className);
  }

  getAllGroupedCalculations(): { name: string; items: OfferedCalculation[] }[] {
    return this.groups.map(group => ({ name: group.name, items: offer(group) }));
  }
  getCalculationsForGroup(groupName: string): DataCalculationGroup | undefined {
    return this.groups.find(({ name }) => name === groupName);
  }
  /**
   * Empty for a name that no group has, where getCalculationsForGroup gives undefined.
   */
  getPropertiesCalculationsListForGroup(groupName: string): OfferedCalculation[] {
    const group = this.getCalculationsForGroup(groupName);
    return group ? offer(group) : [];
  }
}
