/*
 * Shows a calculation function's description in a popup whose visibility is held by the model
 * passed in. The outer component observes that model and hands the function on through the popup
 * wrapper to the content, which draws a header above a list of parameters.
 */
import { withPopup } from 'libs/components/hoc/with-popup';
import { StyledPopupContent } from 'libs/components/popup-content';
import type { CalculationFunction } from 'libs/signal-calculation-functions/calculation-function-types';
import {
  CalculationLibraryFunctionHeader,
  CalculationLibraryFunctionParameters,
} from 'libs/signal-calculation-library/components/calculation-library-descriptions';
import type { ToggleShowing } from 'libs/utility/toggle-showing';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';

const kPopupWidth = 320;
/**
 * Serves both as the height the popup is told to expect and as the limit at which the parameter
 * list starts to scroll.
 */
const kPopupHeight = 350;
/**
 * Must be the same on the popup and on the header inside, so that the one can refer to the other
 * as its heading.
 */
const kHeadingId = 'function-header';

interface CalculationInfoPopupProps {
  model: ToggleShowing;
  calculationFunction: CalculationFunction;
}

/** What a function does, what it takes and what it gives. */
export const CalculationInfoPopup = observer(function CalculationInfoPopup({
  model,
  calculationFunction,
}: CalculationInfoPopupProps) {
  return (
    <Popup
      popupId="calculation info popup"
      headingId={kHeadingId}
      show={model.showing}
      appearFrom="left"
      close={{ onClose: model.close, button: true }}
      expectedWidth={kPopupWidth}
      expectedHeight={kPopupHeight}
      offsetY={-100}
      calculationFunction={calculationFunction}
    />
  );
});

const Popup = withPopup()(({ calculationFunction }: Pick<CalculationInfoPopupProps, 'calculationFunction'>) => (
  <Panel>
    <CalculationLibraryFunctionHeader model={calculationFunction} id={kHeadingId} />
    <Parameters>
      <CalculationLibraryFunctionParameters model={calculationFunction} />
    </Parameters>
  </Panel>
));

const Panel = styled(StyledPopupContent)`
  width: ${kPopupWidth}px;
`;

/**
 * Only the parameters scroll, so the header stays in view however many there are.
 */
const Parameters = styled.div`
  max-height: ${kPopupHeight}px;
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
