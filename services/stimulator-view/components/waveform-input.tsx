import { useAnsweredPresses } from 'libs/components/answered-presses';
import { ClickableArea } from 'libs/components/clickable-area';
import { Glyph } from 'libs/components/glyph';
import { getTextColorFromIntent, getTextFamilyFromWeight } from 'libs/components/text/text';
import { BorderlessInputWithErrorTooltip } from 'libs/components/text-input/input-with-error-tool-tip';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type UIEvent, useState } from 'react';
import { kDefaultIncrementAmount } from '../parameter-values';
import { kRepeatInfiniteValue } from '../util/stimulator-types-and-utilities';
import type { EditedNumber } from './edited-number';
import { useInfinityInputButton, useWaveformInput } from './use-waveform-input';

interface WaveformInputProps extends Omit<ComponentProps<typeof BorderlessInputWithErrorTooltip>, 'value' | 'ref'> {
  waveformParameter: EditedNumber;
  showIncrement?: boolean;
  /** The number may be endless. */
  infinityButton?: boolean;
}

const kOnTheRight = { placement: 'right', showIcon: false } as const;
/** Nobody is to take what is refused for what plays. */
const kStaysOpen = { control: { controlled: true, open: true } } as const;
const kRefused = localise('increment-button.refused', 'Correct the entry first');

const kStepTexts = {
  down: {
    icon: 'vki-math-subtract',
    name: 'decrement-parameter-',
    title: localise('increment-button.decrement.title', 'Decrement'),
    disabledTitle: localise(
      'increment-button.decrement.disabled-title',
      'Decrement (Button is disabled because: Decrementing would go out of range)',
    ),
  },
  up: {
    icon: 'vki-math-add',
    name: 'increment-parameter-',
    title: localise('increment-button.increment.title', 'Increment'),
    disabledTitle: localise(
      'increment-button.increment.disabled-title',
      'Increment (Button is disabled because: Incrementing would go out of range)',
    ),
  },
};

interface StepButtonProps {
  source: EditedNumber;
  direction: keyof typeof kStepTexts;
  disabled?: boolean | undefined;
  /** A step would go from a number that the field does not show. */
  isRefused: boolean;
}

const StepButton = observer(function StepButton({ source, direction, disabled, isRefused }: StepButtonProps) {
  const answerPress = useAnsweredPresses();
  const { displayValue = Number.NaN, amountToIncrementBy: step = kDefaultIncrementAmount, displayRange } = source;
  const { rangeMin = Number.NEGATIVE_INFINITY, rangeMax = Number.POSITIVE_INFINITY } = displayRange;
  const isUp = direction === 'up';
  // 0.3 less 0.1 is to reach 0.2.
  const next = Number((isUp ? displayValue + step : displayValue - step).toPrecision(12));
  const isOutOfRange = isUp ? next > rangeMax : next < rangeMin;
  const { icon, name, title, disabledTitle } = kStepTexts[direction];
  return (
    <SmallButton
      showFocus
      disabled={disabled || isRefused || isOutOfRange}
      title={isRefused ? kRefused : isOutOfRange ? disabledTitle : title}
      aria-label={`${name}${source.name}`}
      onClick={press => answerPress(press, () => source.incrementCurrentValue(isUp))}
    >
      <Glyph iconId={icon} style={{ fontSize: 14 }} />
    </SmallButton>
  );
});

/** A number of a waveform or a variable of a protocol. Other properties go to the field. */
export const StimulatorWaveformInput = observer(function StimulatorWaveformInput({
  waveformParameter: source,
  showIncrement,
  infinityButton,
  disabled,
  className,
  ...field
}: WaveformInputProps) {
  const { inputRef, inputValue, isRefused, userErrorMessage, onInputValueChange, ...handlers } =
    useWaveformInput(source);
  const { isInfinity, toggleInfinityMode } = useInfinityInputButton(
    source.displayValue,
    value => source.uaSetValue(value),
    kRepeatInfiniteValue,
  );
  const answerPress = useAnsweredPresses();
  const [line, setLine] = useState<HTMLElement | null>(null);
  const isEndless = infinityButton === true && isInfinity;
  const toggleInfinity = (press: UIEvent) => answerPress(press, toggleInfinityMode);
  const hasSteps = showIncrement && !isEndless;
  const ofSteps = { disabled, isRefused };
  const toggle = localise('numeric-input.infinityButton.title', 'Toggle infinity');
  return (
    <Line ref={setLine} className={className}>
      {hasSteps && <StepButton source={source} direction="down" {...ofSteps} />}
      {isEndless ? (
        <InfinityLayer
          showFocus
          disabled={disabled}
          title={localise('numeric-input.infinity-layer.title', 'Click to enter a value')}
          onClick={toggleInfinity}
        >
          ∞
        </InfinityLayer>
      ) : (
        <Field
          {...field}
          {...handlers}
          onInput={onInputValueChange}
          ref={inputRef}
          disabled={disabled}
          value={inputValue}
          errorMessageContent={userErrorMessage}
          tooltipOptions={{ ...kOnTheRight, anchor: line, ...(isRefused && kStaysOpen) }}
        />
      )}
      {hasSteps && <StepButton source={source} direction="up" {...ofSteps} />}
      {infinityButton && (
        <InfinityButton
          showFocus
          disabled={disabled}
          title={toggle}
          aria-label={toggle}
          aria-pressed={isEndless}
          onClick={toggleInfinity}
          $isOn={isEndless}
        >
          ∞
        </InfinityButton>
      )}
    </Line>
  );
});

const Line = styled.div`
  display: flex;
  align-items: center;
  min-width: 0;
`;

const Field = styled(BorderlessInputWithErrorTooltip)`
  flex: 1;
  padding: 0 4px;

  & input {
    min-width: 0;
  }
`;

const SmallButton = styled(ClickableArea)`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  width: 22px;
  height: 22px;
  border-radius: 3px;
`;

const InfinityButton = styled(SmallButton)<{ $isOn: boolean }>`
  color: ${({ theme, $isOn }) => getTextColorFromIntent($isOn ? 'accent' : 'bright', theme)};
  font-family: ${({ $isOn }) => getTextFamilyFromWeight($isOn ? 'bold' : 'light')};
  font-size: 15px;
`;

const InfinityLayer = styled(ClickableArea)`
  flex: 1;
  height: 24px;
  color: ${({ theme }) => getTextColorFromIntent('accent', theme)};
  font-family: ${getTextFamilyFromWeight('semibold')};
  font-size: 17px;
  text-align: center;
`;
