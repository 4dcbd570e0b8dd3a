/*
 * Lets the user pick a unit of the project or define a new one in a popup. The list reports a
 * choice to the properties model by the id of the unit, while one special entry opens the popup
 * instead. The popup edits its own model, and both its button and the Enter key end in
 * saveNewUnit. As observers, the two components draw again when the model fields that they read
 * change.
 */
import { Row, RowLabel } from 'libs/components/forms/form-rows';
import { withPopup } from 'libs/components/hoc/with-popup';
import { PopupContent } from 'libs/components/popup-content';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StandardButton } from 'libs/components/standard-buttons';
import { StringInput } from 'libs/components/string-input';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { DefineUnitPopupModel } from './define-unit-popup-model';
import { kNewUnit, kNoUnitText } from './unit-conversion-interfaces';
import type { UnitPropertiesModel } from './unit-properties-model';

const kSelectUnit = 'Select the unit to use in this units conversion';
const kHeadingId = 'Units conversion';

/** The units of the project, and the way to further ones. */
export const UnitDropdown = observer(function UnitDropdown({
  model,
  value,
}: {
  model: UnitPropertiesModel;
  /**
   * The id of the current unit, empty where there is none.
   */
  value: string;
}) {
  const { allProjectUnits, defineUnitPopup, newUnitPopupOpen, parametersDisabled } = model;
  // One that the project does not list, as from an imported recording, is shown all the same.
  const isListed = allProjectUnits.some(({ id }) => id === value);
  // The extra entry comes first and moves the others down by one. With an empty value it reads as
  // the text for no unit.
  const options = isListed ? allProjectUnits : [{ id: value, value: value || kNoUnitText }, ...allProjectUnits];
  return (
    <Anchor>
      <UnitSelect
        title={kSelectUnit}
        ariaLabel={kSelectUnit}
        options={options}
        value={value || kNoUnitText}
        disabled={parametersDisabled}
        onChange={({ target }) => {
          // Looked up in the same array that was rendered, since an index into allProjectUnits
          // would be off by one when the extra entry is there.
          const chosen = options[target.selectedIndex];
          // The entry for a new unit is an action and no unit, so the value stays as it is.
          // Picking the current unit again does nothing either.
          if (chosen?.id === kNewUnit) model.showNewUnitPopup();
          else if (chosen && chosen.id !== value) model.selectUnitFromDropdown(chosen.id);
        }}
      />
      <NewUnitPopup
        show={newUnitPopupOpen}
        popupId="unit-conversion"
        headingId={kHeadingId}
        appearFrom="bottom right"
        hasSmallArrow
        expectedWidth={300}
        expectedHeight={60}
        close={{ onClose: () => defineUnitPopup.close() }}
        model={defineUnitPopup}
      />
    </Anchor>
  );
});

/**
 * Used further up, which works because the component is drawn only after the whole module has run.
 */
const NewUnitPopup = withPopup()(
  observer(function NewUnit({ model }: { model: DefineUnitPopupModel }) {
    const { newUnitName, newUnitPrefix, unitPrefixOptions, canBeAdded } = model;
    return (
      <Column>
        <div id={kHeadingId}>New Unit: Type a name and optionally select a prefix to create a new Unit.</div>
        <Row>
          <RowLabel as="span">Prefix:</RowLabel>
          <SelectDropdown
            ariaLabel="unit prefix"
            options={unitPrefixOptions.map(prefix => ({ id: prefix || 'none', value: prefix || 'None' }))}
            value={newUnitPrefix || 'None'}
            onChange={({ target }) => model.prefixChanged(unitPrefixOptions[target.selectedIndex] ?? '')}
          />
        </Row>
        <Row>
          <RowLabel as="span">Name:</RowLabel>
          <StringInput
            ariaLabel="new unit name"
            placeholder="New unit name"
            initialValue={newUnitName}
            autoFocus
            onValueChanged={name => model.setNewUnitName(name)}
            onKeyDown={event => {
              if (event.key !== 'Enter') return;
              event.preventDefault(); // the focus goes back to the list, which would open
              // Takes what the field holds at this moment, so that saving does not depend on
              // onValueChanged having reported the last letters.
              model.setNewUnitName(event.currentTarget.value);
              // With a prefix but no name this adds nothing, just as the button is disabled then.
              model.saveNewUnit();
            }}
          />
          <StandardButton
            text="Add"
            icon="vki-add"
            aria-label="add new unit"
            disabled={!canBeAdded}
            title={
              canBeAdded
                ? 'Define this new unit.'
                : 'To enable the add button, type a name for the new unit, or set the prefix to none.'
            }
            onClick={() => model.saveNewUnit()}
          />
        </Row>
      </Column>
    );
  }),
);

/** A long name does not widen the panel. */
const UnitSelect = styled(SelectDropdown)`
  width: 100%;
`;

/**
 * The popup sits in here beside the list. A minimum width of 0 lets both shrink within a narrow
 * flex row.
 */
const Anchor = styled.span`
  position: relative;
  display: inline-flex;
  min-width: 0;
`;

/**
 * The width is the same 300 that the popup is given as expectedWidth; the two have to change
 * together.
 */
const Column = styled(PopupContent)`
  display: flex;
  flex-direction: column;
  gap: 8px;
  width: 300px;
  padding: 12px;
  line-height: 1.4;
`;
