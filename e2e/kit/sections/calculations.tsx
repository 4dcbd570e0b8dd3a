/*
 * Shows the library descriptions of two calculation functions and a conflict over saved
 * calculations, drawn from objects built once when the module loads.
 */
import { CalculationsSysImpl } from 'engine/functions/calls/calculations';
import { SavedCalcConflict } from 'libs/signal-calculation/components/saved-calc-conflict-modal';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import {
  CalculationLibraryFunctionHeader,
  CalculationLibraryFunctionParameters,
  kLibraryContainerWidthPixels,
} from 'libs/signal-calculation-library/components/calculation-library-descriptions';
import { Row } from '../parts';

export const title = 'Calculations';

/**
 * The names listed in the component are looked up as properties of this object. The cast there
 * checks nothing at run time, so a renamed function would reach the descriptions as undefined.
 */
const functions = new CalculationsSysImpl();
/**
 * Cast to never, this partial object fits whatever model type the component declares, so the
 * compiler won't report a property it lacks.
 */
const conflict = {
  create: () => {},
  savedCalcs: ['Baroreflex', 'Heart rate variability'],
  conflictingSignals: [{ id: { localId: 'a' }, displayName: 'ECG baroreflex' }],
} as never;

export default () => (
  <>
    {['CyclicMeasurement', 'LowPass'].map(name => (
      <Row key={name}>
        <div style={{ width: kLibraryContainerWidthPixels }}>
          <CalculationLibraryFunctionHeader model={functions[name] as CalculationFunction} />
          <CalculationLibraryFunctionParameters model={functions[name] as CalculationFunction} />
        </div>
      </Row>
    ))}
    <Row>
      <div style={{ width: 400 }}>
        <SavedCalcConflict model={conflict} />
      </div>
    </Row>
  </>
);
