/*
 * Draws the values of the selected signals as a table, or a prompt while there is no selection.
 * The model gives the columns and, for each signal, a map of calculations; each cell then reads
 * its own calculation, so a result that arrives redraws that cell and not the table. The widths
 * are worked out from the number of columns, once as CSS for the column of names and once as the
 * number of digits that fit into a cell. Both rest on the same constants and have to change
 * together.
 */
import type { Signal } from 'libs/chart-dataset/signal';
import type { Unit } from 'libs/chart-dataset/unit';
import { EmptyPrompt } from 'libs/components/empty-prompt';
import { MultiSelectDropdown } from 'libs/components/multi-select-dropdown/multi-select-dropdown';
import { SignalBadge } from 'libs/components/signal-badge';
import { Spinner } from 'libs/components/spinner-new';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { fitNumber } from 'libs/utility/fit-number';
import { withMinusSign } from 'libs/utility/format';
import { kDeltaUISymbol } from 'libs/utility/time';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { SelectionCalculation } from './selection-calculation';
import type { SelectionPropertiesConfigurableModel } from './selection-table-model';

const kSpinnerSize = 12;
/** The same in all rows, so that the numbers stand below each other. */
const kUnitsWidth = 45;
/**
 * Taken off the room for digits together with kUnitsWidth, 53 pixels in all, when the units stand
 * beside the value.
 */
const kUnitsIndent = 8;
/** As in other dense rows; at the usual size a value such as -0.003528 has no room beside its units. */
const kRelativeSize = -1;
/** Of the panel, in percent. */
const kWidthOfValue = 40;
/**
 * Takes effect from two columns on, where 100 - 2 * 40 would leave only 20.
 */
const kLeastWidthOfName = 25;
/** Pixels: of the panel with a scroll bar, what is left free in a cell, and at most a digit or sign of a value. */
const kLeastPanelWidth = 340;
/**
 * Equals the right padding of ValueCell, which has none on the left; a change there belongs here
 * too.
 */
const kCellPadding = 4;
const kDigitWidth = 7.7;
/** For the sign of a relative value and its blank. */
const kDigitsOfDelta = 1.6;

/** Of the panel, in percent. Names take what the values leave. */
const widthOfName = (columns: number): number => Math.max(kLeastWidthOfName, 100 - columns * kWidthOfValue);

/** In a narrower panel than usual the numbers keep their room. */
function nameWidthCss(columns: number): string {
  // The second term wins below kLeastPanelWidth. One column gives min(60cqw, 100cqw - 136px): at
  // 340 pixels both are 204, at 300 the name gets 164 instead of 180 and the values keep their
  // 136.
  const width = widthOfName(columns);
  return `min(${width}cqw, 100cqw - ${(kLeastPanelWidth * (100 - width)) / 100}px)`;
}

/**
 * Reckoned for the least panel width, so a wider panel has room to spare. Two columns with units
 * beside them: 255 / 2 - 4 = 123.5 pixels, less 53 is 70.5, or about 9.2 digits. Three without:
 * 255 / 3 - 4 = 81 pixels, or about 10.5.
 */
function digitsInCell(columns: number, hasUnitsBeside: boolean): number {
  const width = (kLeastPanelWidth * (100 - widthOfName(columns))) / 100 / columns - kCellPadding;
  return (hasUnitsBeside ? width - kUnitsIndent - kUnitsWidth : width) / kDigitWidth;
}

/** A row for each signal of the selection, and a column for each value that the user has chosen. */
export const SelectionProperties = observer(function SelectionProperties({
  model,
}: {
  model?: SelectionPropertiesConfigurableModel;
}) {
  // The empty object lets a missing model take the same way to the prompt as a missing selection.
  const { selection, displayNames, dropdown } = model ?? {};
  if (!model || !selection || !displayNames || !dropdown) {
    return (
      <EmptyPrompt>
        {localise('selection-properties.none', 'Drag over the chart to select a range and see its values.')}
      </EmptyPrompt>
    );
  }
  // An id that the dataset does not find gives no row.
  const signals = selection.signalSet.ids.flatMap(id => selection.dataset?.signals.get(id) ?? []);
  return (
    <Column>
      <ChoiceRow>
        <MultiSelectDropdown
          name={localise('selection-properties.calculations', 'Calculations')}
          title={localise('selection-properties.calculations.title', 'Choose what is calculated')}
          model={dropdown}
        />
      </ChoiceRow>
      <Table aria-label="Selection Properties">
        <thead>
          <tr>
            <HeadCell scope="col" style={{ width: nameWidthCss(displayNames.length) }}>
              {localise('selection-properties.signal', 'Signal')}
            </HeadCell>
            {displayNames.map(({ name, tooltip }) => (
              <HeadCell key={name} scope="col" title={tooltip}>
                {name}
              </HeadCell>
            ))}
          </tr>
        </thead>
        <tbody>
          {signals.map(signal => (
            <SignalRow key={signal.id.toString()} signal={signal} signals={signals} model={model} />
          ))}
        </tbody>
      </Table>
    </Column>
  );
});

interface SignalRowProps {
  signal: Signal;
  /**
   * All the selected signals, among which the name shown in the row has to be unique.
   */
  signals: readonly Signal[];
  model: SelectionPropertiesConfigurableModel;
}

const SignalRow = observer(function SignalRow({ signal, signals, model }: SignalRowProps) {
  const name = signal.getUniqueDisplayName(signals);
  const { zorbelId } = signal.id;
  // A signal that has no engine id yet keeps its row, with the name alone.
  const calculations = zorbelId === undefined ? undefined : model.getCalcValue(zorbelId);
  const { selection } = model;
  // The unit is that of the first block in the range. If the engine answers in units of another
  // name, textFor falls back to the calculation's own text.
  const firstBlock = selection && signal.dataset.blocksBetween(selection.leftTickPos, selection.rightTickPos).first;
  const unit = signal.getUnit(firstBlock ?? 0).unwrapOrUndefined();
  return (
    <tr>
      <NameCell title={name}>
        <SignalBadge signalColor={signal.color} isCalculated={signal.isCalculated} componentSize="small" />
        {name}
      </NameCell>
      {[...(calculations ?? [])].map(([className, calculation]) => (
        <ValueCell key={className}>
          <CellContent
            calculation={calculation}
            unit={unit}
            isCompact={model.isCompactMode}
            digits={digitsInCell(calculations?.size ?? 1, !model.isCompactMode)}
          />
        </ValueCell>
      ))}
    </tr>
  );
});

interface CellContentProps {
  calculation: SelectionCalculation;
  /** Of the signal. */
  unit: Unit | undefined;
  /** The units stand below the value. */
  isCompact: boolean;
  /** That have room. */
  digits: number;
}

const CellContent = observer(function CellContent({ calculation, unit, isCompact, digits }: CellContentProps) {
  const { isCalculating, isDelta, absoluteUnits } = calculation;
  // Takes the place of an older value too, but only once the calculation has been marked as late.
  if (isCalculating) return <Spinner sizeInPixels={kSpinnerSize} />;
  const text = calculation.textFor(unit);
  // Puts the signs on after fitting, so fitNumber gets the plain text of the number.
  const write = (number: string) => (isDelta ? `${kDeltaUISymbol} ` : '') + withMinusSign(number);
  const Content = isCompact ? MultiLineContent : SingeLineContent;
  // The delta symbol needs its room beforehand: with two columns about 9.2 - 1.6 = 7.6 digits are
  // left for the number.
  const value = write(fitNumber(text, isDelta ? digits - kDigitsOfDelta : digits));
  return <Content value={value} units={absoluteUnits} isDelta={isDelta} title={write(text)} />;
});

interface ContentProps {
  /**
   * Shortened to the digits that have room, signs included.
   */
  value: string;
  /** With all its digits. */
  title: string;
  /**
   * Without the delta mark, which the value carries instead.
   */
  units: string;
  /** The value is relative to the delta reference. */
  isDelta: boolean;
}

/**
 * The units have a fixed width even when they are short or empty, so the numbers end at the same
 * place in every row.
 */
const SingeLineContent = ({ value, title, units, isDelta }: ContentProps) => (
  <OneLine>
    <Text title={title} forceSingleLine intent={isDelta ? 'info' : 'standard'} relativeSize={kRelativeSize}>
      {value}
    </Text>
    <Text
      title={units}
      forceSingleLine
      intent="muted"
      leftIndent={kUnitsIndent}
      elementWidth={`${kUnitsWidth}px`}
      relativeSize={kRelativeSize}
    >
      {units}
    </Text>
  </OneLine>
);

/**
 * For more columns than have room for units at the side. Both lines take the full width and align
 * right, which keeps numbers and units flush below each other.
 */
const MultiLineContent = ({ value, title, units, isDelta }: ContentProps) => (
  <>
    <Text
      title={title}
      forceSingleLine
      alignment="right"
      elementWidth="100%"
      intent={isDelta ? 'info' : 'standard'}
      relativeSize={kRelativeSize}
    >
      {value}
    </Text>
    <Text title={units} forceSingleLine alignment="right" elementWidth="100%" intent="muted" relativeSize={-2}>
      {units}
    </Text>
  </>
);

/**
 * The container that the cqw units of nameWidthCss refer to; without it they would be measured
 * against another container or the viewport.
 */
const Column = styled.div`
  container-type: inline-size;
  display: flex;
  flex-direction: column;
  gap: 8px;
`;

const ChoiceRow = styled.div`
  display: flex;
  justify-content: flex-end;
`;

/**
 * With the fixed layout the first row alone sets the widths: the name column takes its style, the
 * others share the rest equally, and long contents cannot widen a column.
 */
const Table = styled.table`
  width: 100%;
  border: 1px solid ${({ theme }) => theme.panelBorder};
  border-spacing: 0;
  background: ${({ theme }) => theme.listItemBackgroundColor};
  font-size: 12px;
  table-layout: fixed;
`;

/**
 * Right padding and alignment as in ValueCell, so a heading ends where its numbers end.
 */
const HeadCell = styled.th`
  padding: 4px 4px 4px 0;
  overflow: hidden;
  border-bottom: 1px solid ${({ theme }) => theme.panelBorder};
  color: ${({ theme }) => theme.textColor(2)};
  font: 11px UIFontnarrow, sans-serif;
  text-align: right;
  text-overflow: ellipsis;
  vertical-align: bottom;

  &:first-child {
    padding-left: 4px;
    text-align: left;
  }
`;

/**
 * A name that is too long is cut with an ellipsis; the cell's title still has all of it.
 */
const NameCell = styled.td`
  padding: 4px;
  overflow: hidden;
  color: ${({ theme }) => theme.textColor(4)};
  text-overflow: ellipsis;
  white-space: nowrap;

  & > * {
    display: inline-block;
    vertical-align: -2px;
  }
`;

const ValueCell = styled.td`
  padding: 2px 4px 2px 0;
  text-align: right;
`;

/**
 * Pushes value and units to the right edge, so spare room falls to the left of the number.
 */
const OneLine = styled.div`
  display: flex;
  align-items: center;
  justify-content: flex-end;
`;
