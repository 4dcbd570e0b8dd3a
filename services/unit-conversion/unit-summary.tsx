/*
 * Sums up the unit of a signal in one line, with a button that opens the panel for editing it. The
 * component passes the signal through describe to unitConversionSummary, which works out a name
 * and whether conversion is on. It reads the signal on each render and keeps no state.
 */
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { Signal } from 'libs/chart-dataset/signal';
import { Row, RowLabel } from 'libs/components/forms/form-rows';
import { localise } from 'libs/localisation/localise';
import type { ChannelSignal } from 'libs/varn-channels/channel-signals';
import { ShowSubPropertiesButton } from 'libs/varn-properties/components/show-sub-properties-button';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { kUnitPropertiesId } from './unit-conversion-interfaces';

const kMultipleUnits = localise('unit-conversion.multiple', 'Multiple units');
const kIsConverted = localise('unit-conversion.applied', '(units conversion applied)');
const kIsNotConverted = localise('unit-conversion.not-applied', '(no units conversion)');

/** The unit of the recorded data, or of data to come while there are none. */
export function unitConversionSummary(signal: Signal): { name: string; description: string } {
  const unit = signal.getUnit(signal.findFirstBlockIndexWithData() ?? kPrototypeBlock).unwrapOrUndefined();
  if (!unit) return { name: '', description: kIsNotConverted };
  // The name covers all blocks but the description only the block read above. If that one is
  // converted and a later one has another unit, the line reads 'Multiple units (units conversion
  // applied)'.
  return {
    name: signal.hasMultipleUnitsInRange() ? kMultipleUnits : unit.unitName,
    description: unit.isOn ? kIsConverted : kIsNotConverted,
  };
}

/**
 * An error while reading the unit becomes a plain text here, so the line still renders. Direct
 * callers of unitConversionSummary get the error itself.
 */
function describe(signal: Signal): string {
  try {
    const { name, description } = unitConversionSummary(signal);
    return `${name} ${description}`;
  } catch {
    return localise('unit-conversion.none', 'No units.');
  }
}

/** A line in the properties of a signal, which leads to the panel. */
export const UnitSummary = observer(function UnitSummary({
  model,
  container,
}: {
  model: ChannelSignal;
  container?: unknown;
}) {
  const edit = localise('unit-conversion.edit', 'Edit signal units');
  return (
    <Row>
      <RowLabel as="span">{localise('unit-conversion.section', 'Units:')}</RowLabel>
      <Description>{describe(model.signal)}</Description>
      <ShowSubPropertiesButton
        container={container}
        metadata={model}
        viewModelId={kUnitPropertiesId}
        hoverText={edit}
        ariaLabel={edit}
      />
    </Row>
  );
});

/**
 * Fills the row between the label and the button, and may shrink below the width of its text.
 */
const Description = styled.span`
  flex: 1;
  min-width: 0;
  color: ${({ theme }) => theme.textColor(3)};
`;
