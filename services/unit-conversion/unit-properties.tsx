/** The panel in which a signal gets another unit. */
import { focusForTyping } from 'libs/components/focus-in-layers';
import { ConfirmCancel } from 'libs/components/forms/confirm-cancel';
import { WarningPopup } from 'libs/components/indicators/warning-popup';
import { InlineWarning } from 'libs/components/inline-warning';
import { NumberInput } from 'libs/components/number-input';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { UILabel } from 'libs/components/text/label';
import { UISwitch } from 'libs/components/ui-switch';
import { kCommonTxtOK } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { DelayLoadDataPreview } from 'libs/varn-data-preview/data-preview';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect, useId, useRef } from 'react';
import { kUnitModes, type UnitMode } from './unit-conversion-interfaces';
import { UnitDropdown } from './unit-dropdown';
import type { UnitPropertiesModel } from './unit-properties-model';

/** Pixels. */
const kUnitsPreviewHeight = 240;
/** The warning finds its place once the panel has its own. */
const kWarningDelayMs = 500;
/**
 * Upper limit of the decimals field, which takes whole numbers from 0 to 9.
 */
const kMostDecimalPlaces = 9;

const kIsSampling = 'The preview will be displayed when sampling has stopped.';
const kIsOff = 'The preview will be displayed when  units conversion is enabled.';

/**
 * The components that take the whole model are observers, so each redraws by itself when a value
 * it reads changes.
 */
interface ModelProps {
  model: UnitPropertiesModel;
}

export const UnitProperties = observer(function UnitProperties({ model }: ModelProps) {
  // One value drives the warning, the disabled confirm button and its description, so they cannot
  // disagree. Undefined means that the unit can be applied.
  const { problem } = model;
  return (
    <Column>
      <Panes>
        <Settings model={model} />
        <PreviewPane>
          <Switch
            name={localise('unit-conversion.show-converted', 'Show converted values')}
            isOn={model.displayPreviewOfConversion}
            isDisabled={model.parametersDisabled}
            setIsOn={isOn => model.setDisplayPreviewOfConversion(isOn)}
          />
          <PreviewArea model={model} />
        </PreviewPane>
      </Panes>
      <Buttons>
        <InlineWarning showWarning={problem !== undefined} title="" messages={[problem ?? '']} iconSize={16} />
        <Space />
        <ConfirmCancel
          confirm={() => model.apply()}
          cancel={() => model.cancel()}
          disableConfirm={problem !== undefined}
          confirmDescription={problem}
        />
      </Buttons>
    </Column>
  );
});

/**
 * The fields hold no state of their own here: they show what unitCreator has and send changes back
 * to its setters. The preview follows through the callback that the model gave to unitCreator.
 */
const Settings = observer(function Settings({ model }: ModelProps) {
  const { unitCreator, parametersDisabled } = model;
  // Limits the search for a field to this grid.
  const fields = useRef<HTMLDivElement>(null);
  // Connects the chart to the fields: after a point is measured in the preview, the model calls
  // back with 'point1' or 'point2', and the cursor goes to the field where its new value is typed.
  useEffect(() => {
    model.setFocusCallback(point => {
      // The id must match the one PointRow builds, here 'unit-value-point1' or
      // 'unit-value-point2'. If they differ, no field is found and the focus stays where it was.
      const field = fields.current?.querySelector<HTMLElement>(`#unit-value-${point}`);
      if (field) focusForTyping(field);
    });
    // Keeps the model from calling into fields that are no longer shown.
    return () => model.setFocusCallback(undefined);
  }, [model]);
  return (
    <SettingsColumn>
      <Switch
        name={localise('unit-conversion.is-on', 'Units conversion')}
        isOn={unitCreator.isOn}
        setIsOn={isOn => unitCreator.setIsOn(isOn)}
      />
      <Points ref={fields}>
        <span />
        <BaseUnit>{unitCreator.baseUnitName || '–'}</BaseUnit>
        <span />
        <UnitDropdown model={model} value={unitCreator.userUnitName} />
        <PointRow
          name={localise('unit-conversion.point-1', 'Point 1')}
          id="point1"
          isDisabled={parametersDisabled}
          units={[unitCreator.baseUnitName, unitCreator.userUnitName]}
          base={unitCreator.baseValue1}
          unit={unitCreator.unitValue1}
          setBase={value => unitCreator.setBaseValue1(value)}
          setUnit={value => unitCreator.setUnitValue1(value)}
        />
        <PointRow
          name={localise('unit-conversion.point-2', 'Point 2')}
          id="point2"
          isDisabled={parametersDisabled}
          units={[unitCreator.baseUnitName, unitCreator.userUnitName]}
          base={unitCreator.baseValue2}
          unit={unitCreator.unitValue2}
          setBase={value => unitCreator.setBaseValue2(value)}
          setUnit={value => unitCreator.setUnitValue2(value)}
        />
      </Points>
      <Line>
        <Name>{localise('unit-conversion.decimals', 'Decimals')}</Name>
        <NumberInput
          ariaLabel={localise('unit-conversion.decimal-places', 'Decimal places')}
          initialValue={unitCreator.decimalPlaces}
          numberType="integer"
          range={{ rangeMin: 0, rangeMax: kMostDecimalPlaces }}
          isDisabled={parametersDisabled}
          commitOnUnmount={false}
          onValueChanged={places => places !== undefined && unitCreator.setDecimalPlaces(places)}
        />
      </Line>
      <ApplyTo model={model} />
    </SettingsColumn>
  );
});

/**
 * The caller owns the state; setIsOn receives the wanted value and not a click event.
 */
interface SwitchProps {
  name: string;
  isOn: boolean;
  isDisabled?: boolean;
  setIsOn: (isOn: boolean) => void;
}

function Switch({ name, isOn, isDisabled, setIsOn }: SwitchProps) {
  // The panel shows two of these, and an id of its own ties each label to its switch.
  const id = useId();
  return (
    <SwitchLine>
      <UISwitch
        elementId={id}
        size="small"
        ariaIdentifier={name}
        isOn={isOn}
        disabled={isDisabled}
        onClick={() => setIsOn(!isOn)}
      />
      <UILabel htmlFor={id} disabled={isDisabled}>
        {name}
      </UILabel>
    </SwitchLine>
  );
}

/**
 * Values may be text as well as numbers, because an emptied field is stored as an empty string.
 */
interface PointRowProps {
  name: string;
  id: 'point1' | 'point2';
  isDisabled: boolean;
  /** That of the recorded value, and the new one. */
  units: [string, string];
  base: string | number;
  unit: string | number;
  setBase: (value: number | string) => void;
  setUnit: (value: number | string) => void;
}

/**
 * Returns its four parts without a wrapper, so that they fill one row of the Points grid. An
 * element around them would take up a single cell and break the columns.
 */
function PointRow({ name, id, isDisabled, units: [baseUnit, newUnit], base, unit, setBase, setUnit }: PointRowProps) {
  // With commitOnUnmount off, an entry still being typed when the panel closes is not sent to the
  // model.
  const common = { isDisabled, commitOnUnmount: false };
  return (
    <>
      <Name>{name}</Name>
      <NumberInput
        {...common}
        ariaLabel={`${name}: ${localise('unit-conversion.base-value', 'recorded value')}`}
        initialValue={base}
        unit={baseUnit}
        onValueChanged={value => setBase(value ?? '')}
      />
      <Arrow aria-hidden>=</Arrow>
      <NumberInput
        {...common}
        id={`unit-value-${id}`}
        ariaLabel={`${name}: ${localise('unit-conversion.unit-value', 'value in the new unit')}`}
        initialValue={unit}
        unit={newUnit}
        onValueChanged={value => setUnit(value ?? '')}
      />
    </>
  );
}

/**
 * 'Selected blocks' can be chosen only while there is a selection. If the selection goes away
 * afterwards the mode stays, and the model's problem then blocks applying.
 */
const ApplyTo = observer(function ApplyTo({ model }: ModelProps) {
  const { allBlocksHaveMultipleUnits, unitMode, selection } = model;
  // Depends on the condition and not on the warning, so a dismissed warning stays away until the
  // condition has become false and true again, for instance by choosing another mode and
  // returning.
  useEffect(() => {
    if (!allBlocksHaveMultipleUnits) return;
    const timer = setTimeout(() => model.setShowAllBlocksWarning(true), kWarningDelayMs);
    // Leaving the mode or the panel within the 500 ms cancels the warning before it appears.
    return () => clearTimeout(timer);
  }, [model, allBlocksHaveMultipleUnits]);
  const label = localise('unit-conversion.apply-to', 'Apply to');
  return (
    <Line>
      <Name>{label}</Name>
      <Anchor>
        <SelectDropdown
          ariaLabel={label}
          value={unitMode}
          options={kUnitModes.map(mode => ({
            id: mode,
            value: mode,
            disabled: mode === 'Selected blocks' && !selection,
          }))}
          onChange={({ target }) => model.setUnitMode(target.value as UnitMode)}
        />
        <WarningPopup
          showMessage={model.showAllBlocksWarning}
          intent="info"
          appearFrom="bottom"
          passthroughMouseEvents
          messages={[
            {
              message: {
                details: localise(
                  'unit-conversion.blocks-differ',
                  'The blocks of this signal have different units. Applying replaces them all.',
                ),
              },
            },
          ]}
          dismissText={kCommonTxtOK}
          onMessageDismissed={() => model.setShowAllBlocksWarning(false)}
        />
      </Anchor>
    </Line>
  );
});

/**
 * Picks between a message, nothing and the chart.
 */
const PreviewArea = observer(function PreviewArea({ model }: ModelProps) {
  const { isSampling, unitCreator, preview } = model;
  // Sampling is named first, since switching conversion on would not bring the preview back while
  // it lasts.
  if (isSampling || !unitCreator.isOn) return <Placeholder>{isSampling ? kIsSampling : kIsOff}</Placeholder>;
  // The model has no preview for a calculated signal, nor before createPreview has run.
  if (!preview) return null;
  return (
    <PreviewPlace>
      <DelayLoadDataPreview model={preview} height={kUnitsPreviewHeight} expectedHeight={kUnitsPreviewHeight} border />
    </PreviewPlace>
  );
});

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 12px;
  padding: 8px;
`;

const Panes = styled.div`
  display: flex;
  flex: 1;
  gap: 16px;
`;

/**
 * The fixed width leaves all spare room to the preview beside it.
 */
const SettingsColumn = styled.div`
  display: flex;
  flex: none;
  flex-direction: column;
  gap: 12px;
  width: 290px;
`;

/**
 * Four columns: label, recorded value, equals sign, new value. The heading row fills the first and
 * third with empty spans to keep the units above their values. minmax(0, 1fr) keeps both value
 * columns equally wide even if the content of one is wider.
 */
const Points = styled.div`
  display: grid;
  grid-template-columns: 88px minmax(0, 1fr) auto minmax(0, 1fr);
  align-items: center;
  gap: 8px;
`;

/**
 * The first column is as wide as in Points, so that the labels line up.
 */
const Line = styled.div`
  display: grid;
  grid-template-columns: 88px 1fr;
  align-items: center;
  gap: 8px;
`;

const SwitchLine = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;
`;

const Name = styled.span`
  color: ${({ theme }) => theme.textColor(2)};
`;

const BaseUnit = styled.span`
  padding-left: 8px;
  color: ${({ theme }) => theme.textColor(3)};
`;

const Arrow = styled.span`
  color: ${({ theme }) => theme.textColor(1)};
`;

/**
 * Shrinks to the dropdown and serves as the reference for anything positioned absolutely inside
 * it.
 */
const Anchor = styled.span`
  position: relative;
  display: inline-flex;
  width: fit-content;
`;

/**
 * Without min-width 0 a flex item does not get narrower than its content, and a wide chart could
 * push the pane out of the panel.
 */
const PreviewPane = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  gap: 8px;
  min-width: 0;
`;

/**
 * Reserves the full height while the chart is still loading, so that nothing below it jumps.
 */
const PreviewPlace = styled.div`
  display: flex;
  height: ${kUnitsPreviewHeight}px;
`;

const Placeholder = styled.div`
  display: flex;
  align-items: center;
  justify-content: center;
  height: ${kUnitsPreviewHeight}px;
  padding: 16px;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-radius: 3px;
  color: ${({ theme }) => theme.textColor(2)};
  text-align: center;
`;

const Buttons = styled.div`
  display: flex;
  flex: none;
  align-items: center;
`;

/**
 * Takes the width left over and so pushes the buttons to the far end.
 */
const Space = styled.span`
  flex: 1;
`;
