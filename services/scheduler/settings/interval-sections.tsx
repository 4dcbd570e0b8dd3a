/** The two parts of the settings dialog in which the times of a schedule are set. */
import { NumberInput } from 'libs/components/number-input';
import { Select } from 'libs/components/select';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { UILabel } from 'libs/components/text/label';
import { Text } from 'libs/components/text/text';
import { UIRow } from 'libs/components/ui-layout';
import {
  kCommonTxtGeneralDuration,
  kCommonTxtGeneralEnd,
  kCommonTxtGeneralStart,
} from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import type { DateTime, Duration } from 'luxon';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useMemo } from 'react';
import type { RecurringIntervalModel } from '../recurring-interval-model';
import { RecordingCreationPolicy } from '../scheduler-interfaces';
import type { SchedulerSampler } from '../scheduler-sampler';
import type { SingleIntervalModel } from '../single-interval-model';
import { DateInput, TimeInput } from './date-and-time-inputs';
import { kDay, kDays, type LengthUnit, RecurringViewModel } from './recurring-view-model';
import { ScheduleVisualizer } from './schedule-visualizer';
import type { SchedulerState } from './scheduler-state';
import { SingleIntervalViewModel, type SummaryInfo } from './single-interval-view-model';

const kDateWidth = 126;
const kTimeWidth = 114;
/**
 * Given to the number fields both as maxWidth and as the width in their style, which keeps them at
 * one size whatever they contain.
 */
const kNumberWidth = 56;
const kPreviewWidth = 700;

/**
 * The order matters: the dropdown builds its options from this list and finds the choice again by
 * its position in it. Sorting or filtering the options alone would store the wrong policy.
 */
const kPolicies: readonly { policy: RecordingCreationPolicy; text: string }[] = [
  {
    policy: RecordingCreationPolicy.useExisting,
    text: localise('recordingCreationPolicy.use-existing', 'Record into the source recording'),
  },
  {
    policy: RecordingCreationPolicy.everyBlock,
    text: localise('recordingCreationPolicy.every-block', 'Create a new recording for every block'),
  },
  {
    policy: RecordingCreationPolicy.every24Hrs,
    text: localise('recordingCreationPolicy.every-24-hours', 'Create a new recording every 24 hours'),
  },
];

const kDayAbbrevation = localise('single-interval.duration.day', 'd');
const kHourAbbrevation = localise('single-interval.duration.hour', 'h');
const kMinuteAbbrevation = localise('single-interval.duration.minute', 'm');

interface SectionProps<Model> {
  model: Model;
  sampler: SchedulerSampler;
  state: SchedulerState;
}

export const SingleInterval = observer(function SingleInterval({
  model,
  sampler,
  state,
}: SectionProps<SingleIntervalModel>) {
  // One view model lasts as long as model, sampler and state stay the same objects. Changes inside
  // them need no new one, since the observer wrapper renders again when an observable that was
  // read changes.
  const vm = useMemo(() => new SingleIntervalViewModel(model, sampler, state), [model, sampler, state]);
  const disabled = vm.isSingleControlDisabled;
  // Title and invalid mark come from the same message, so a field is never marked without a reason
  // to show. Date and time of one end share the result, as an error concerns the moment that they
  // form together.
  const fieldOf = (end: 'start' | 'end') => {
    const title = vm.getErrorMessage(end);
    return { disabled, title, isInvalid: title !== undefined };
  };
  return (
    <>
      <Line>
        <EndOfInterval
          end="start"
          label={kCommonTxtGeneralStart}
          time={model.start}
          onDate={date => vm.startDateInputChange(date)}
          onTime={time => vm.startTimeInputChange(time)}
          {...fieldOf('start')}
        />
        <Gap />
        <EndOfInterval
          end="end"
          label={kCommonTxtGeneralEnd}
          time={model.end}
          onDate={date => vm.endDateInputChange(date)}
          onTime={time => vm.endTimeInputChange(time)}
          {...fieldOf('end')}
        />
        <Gap />
        <UILabel>{kCommonTxtGeneralDuration}:</UILabel>
        {vm.shouldDisplayDuration && <SamplingDuration duration={vm.duration} />}
      </Line>
      {!disabled && <ScheduleSummary vm={vm} label="Single schedule summary" />}
    </>
  );
});

interface EndOfIntervalProps {
  end: 'start' | 'end';
  label: string;
  time: DateTime;
  /**
   * Taken from the props of the inputs themselves, so a change to their callbacks shows up here as
   * a type error.
   */
  onDate: ComponentProps<typeof DateInput>['onValidDateChanged'];
  onTime: ComponentProps<typeof TimeInput>['onValidTimeChanged'];
  disabled: boolean;
  title: string | undefined;
  isInvalid: boolean;
}

/**
 * The rest parameter gathers disabled, title and isInvalid and passes them to both inputs
 * unchanged. The value of end builds the ids: 'start' gives startRecordingDate, which the label
 * refers to, so label and input must keep the same pattern.
 */
const EndOfInterval = ({ end, label, time, onDate, onTime, ...field }: EndOfIntervalProps) => (
  <>
    <UILabel htmlFor={`${end}RecordingDate`}>{label}:</UILabel>
    <DateInput
      {...field}
      date={time}
      onValidDateChanged={onDate}
      ariaLabel={`single schedule ${end} date`}
      id={`${end}RecordingDate`}
      name={`${end}-recording-date`}
      maxWidth={kDateWidth}
    />
    <TimeInput
      {...field}
      dateTime={time}
      onValidTimeChanged={onTime}
      ariaLabel={`single schedule ${end} time`}
      id={`${end}RecordingTime`}
      name={`${end}-recording-time`}
      maxWidth={kTimeWidth}
    />
  </>
);

/**
 * Expects a duration that is already split into days, hours and minutes, because it reads these
 * units and converts nothing. With 1 day, 0 hours and 5.7 minutes it shows 1 d, 0 h and 5 m.
 */
export function SamplingDuration({ duration }: { duration: Duration }) {
  // Comes before the split, so that an enormous length does not fill the line with digits.
  if (duration.as('years') > 100) return <Text>{localise('single-interval.duration.long', 'too long')}</Text>;
  const { days, hours, minutes } = duration;
  // Minutes are always shown, so a length of zero reads as 0 m instead of leaving the place empty.
  // Rounding down means that a minute counts once it is complete.
  const parts: [amount: number, unit: string][] = [[Math.floor(minutes), kMinuteAbbrevation]];
  // Zero hours are kept when there are days, so that no unit is skipped between days and minutes.
  // The units are put in front one by one, which makes the largest come first.
  if (days > 0 || hours > 0) parts.unshift([hours, kHourAbbrevation]);
  if (days > 0) parts.unshift([days, kDayAbbrevation]);
  return (
    <Amounts>
      {parts.map(([amount, unit]) => (
        <span key={unit}>
          {amount}
          <Text displayMode="inline" intent="dim">
            {unit}
          </Text>
        </span>
      ))}
    </Amounts>
  );
}

export const RecurringIntervalSettings = observer(function RecurringIntervalSettings({
  model,
  sampler,
  state,
}: SectionProps<RecurringIntervalModel>) {
  // Kept for the same three objects, as in the section for a single interval. The view model takes
  // them in another order than the list of dependencies, so mind the order when adding an
  // argument.
  const vm = useMemo(() => new RecurringViewModel(model, state, sampler), [model, sampler, state]);
  // True while the sampler is enabled and also while another mode is chosen. The view model hides
  // its error messages under the same condition, so disabled fields are not marked as invalid.
  const disabled = !vm.isRecurringControlEnabled;
  // Reading these during the render is what makes the observer follow them. With runForever on,
  // the field for the end date disappears, but the number of days stays in the state and is there
  // again when the mode goes back to 'on'.
  const { runForever, repeat } = vm.state;
  const endDateError = vm.getErrorMessage('endDate');
  const startDateError = vm.getErrorMessage('startDate');
  const timesError = vm.getErrorMessage('times');
  return (
    <>
      <Line>
        <UILabel htmlFor="recurringStartDate">{localise('recurring-recordings.from', 'From')}:</UILabel>
        <DateInput
          date={vm.start}
          onValidDateChanged={date => vm.updateStartDate(date)}
          disabled={disabled}
          isInvalid={startDateError !== undefined}
          title={startDateError}
          ariaLabel="recurring schedule start date"
          id="recurringStartDate"
          maxWidth={kDateWidth}
        />
        <Gap />
        <UILabel htmlFor="recurringEndMode">{localise('recurring-recordings.ends', 'Ends')}:</UILabel>
        <Select
          id="recurringEndMode"
          aria-label="recurring schedule end mode"
          value={vm.getRecurringMode()}
          disabled={disabled}
          onChange={event => vm.setRecurringMode(event.target.value)}
        >
          <option value="on">{localise('recurring-recordings.ends.on', 'On')}</option>
          <option value="never">{localise('recurring-recordings.ends.never', 'Never')}</option>
        </Select>
        {!runForever && (
          <DateInput
            date={model.endDate}
            onValidDateChanged={date => vm.updateEndDate(date)}
            disabled={disabled}
            isInvalid={endDateError !== undefined}
            title={endDateError}
            ariaLabel="recurring schedule end date"
            maxWidth={kDateWidth}
          />
        )}
      </Line>
      <DaysHeading durationInDays={vm.durationInDays} runForever={runForever} />
      <Line>
        <UILabel htmlFor="recurringStartTime">{localise('recurring-recordings.start-at', 'Start at')}</UILabel>
        <TimeInput
          dateTime={vm.start}
          onValidTimeChanged={time => vm.updateStartTime(time)}
          disabled={disabled}
          ariaLabel="recurring schedule start time"
          id="recurringStartTime"
          maxWidth={kTimeWidth}
        />
        <UILabel>{localise('recurring-recordings.record-for', 'record for')}</UILabel>
        <LengthInput
          name="recording length"
          amount={vm.removeZeroInFrontOfNumber(vm.getRecurringBlockScalar())}
          unit={vm.getRecurringBlockUnit()}
          error={vm.getErrorMessage('blockLength')}
          disabled={disabled}
          onAmount={amount => vm.setBlockLength(amount)}
          onUnit={unit => vm.setBlockUnit(unit)}
        />
        <UILabel>{localise('recurring-recordings.every', 'every')}</UILabel>
        <LengthInput
          name="repeat interval"
          amount={vm.removeZeroInFrontOfNumber(vm.getRecurringRepeatScalar())}
          unit={vm.getRecurringRepeatUnit()}
          error={vm.getErrorMessage('repeatLength')}
          disabled={disabled}
          onAmount={amount => vm.setRepeatLength(amount)}
          onUnit={unit => vm.setRepeatUnit(unit)}
        />
        <NumberInput
          initialValue={vm.removeZeroInFrontOfNumber(repeat.number)}
          numberType="integer"
          onValueChanged={times => vm.setTimesToRepeat(times ?? 0)}
          isDisabled={disabled}
          isInvalid={timesError !== undefined}
          title={timesError}
          ariaLabel="recordings per day"
          maxWidth={kNumberWidth}
          style={{ width: kNumberWidth }}
        />
        <UILabel>{localise('recurring-recordings.times-a-day', 'times a day')}</UILabel>
      </Line>
      <RecordingCreationPolicySelect model={model} disabled={disabled} />
      <ScheduleVisualizer model={model} width={kPreviewWidth} />
      <ScheduleSummary vm={vm} label="Recurring schedule summary" />
    </>
  );
});

interface LengthInputProps {
  name: string;
  /**
   * Already text, as the number field takes it. The callback below gives a number back.
   */
  amount: string;
  unit: LengthUnit;
  error: string | undefined;
  disabled: boolean;
  /**
   * Gets NaN when the field has no value; the view model turns that into a length of zero in the
   * present unit.
   */
  onAmount: (amount: number) => void;
  /**
   * Gets the raw value of the option, and the view model checks that it is a known unit.
   */
  onUnit: (unit: string) => void;
}

/**
 * Amount and unit are reported separately, and the view model joins each with the present value of
 * the other. Going from minutes to hours therefore keeps the figure: 30 minutes become 30 hours.
 * The option values must match LengthUnit, because other strings are ignored.
 */
const LengthInput = ({ name, amount, unit, error, disabled, onAmount, onUnit }: LengthInputProps) => (
  <>
    <NumberInput
      initialValue={amount}
      unit={unit}
      onValueChanged={value => onAmount(value ?? Number.NaN)}
      isDisabled={disabled}
      isInvalid={error !== undefined}
      title={error}
      ariaLabel={name}
      maxWidth={kNumberWidth}
      style={{ width: kNumberWidth }}
    />
    <Select aria-label={`${name} unit`} value={unit} disabled={disabled} onChange={event => onUnit(event.target.value)}>
      <option value="minutes">{localise('recurring-recordings.minutes', 'minutes')}</option>
      <option value="hours">{localise('recurring-recordings.hours', 'hours')}</option>
    </Select>
  </>
);

function DaysHeading({ durationInDays, runForever }: { durationInDays: number; runForever: boolean }) {
  const text = () => {
    // Asked first, because the number of days can hold any earlier value while the schedule has no
    // end.
    if (runForever) return localise('recurring-recordings.duration.indefinite.label', 'Every day:');
    if (durationInDays === 1) return localise('recurring-recordings.duration.one.day.label', 'On the selected day:');
    const start = localise('recurring-recordings.duration.multiple.days.label', 'On each of the');
    // Put together from a translated start, the number and the translated noun, as in "On each of
    // the 3 days:".
    return `${start} ${durationInDays} ${durationInDays === 1 ? kDay : kDays}:`;
  };
  return <Text intent="muted">{text()}</Text>;
}

const RecordingCreationPolicySelect = observer(function RecordingCreationPolicySelect({
  model,
  disabled,
}: {
  model: RecurringIntervalModel;
  disabled: boolean;
}) {
  // Read in this component, which is an observer of its own, so it follows a change of the policy
  // without relying on the section around it.
  const { recordingCreationPolicy } = model.state;
  return (
    <Line>
      <UILabel>{localise('recordingCreationPolicy.UILabel.storage-options', 'Storage options')}:</UILabel>
      <SelectDropdown
        ariaLabel="recording creation policy select"
        options={kPolicies.map(({ policy, text }) => ({ id: String(policy), value: text }))}
        value={kPolicies.find(({ policy }) => policy === recordingCreationPolicy)?.text}
        selectedId={String(recordingCreationPolicy)}
        disabled={disabled}
        onChange={event => {
          // The position in the dropdown equals the position in kPolicies, as the options are
          // mapped from it one to one. With nothing selected the index is -1, the lookup gives
          // undefined, and the policy stays as it is.
          const chosen = kPolicies[event.target.selectedIndex];
          if (chosen) model.setRecordingCreationPolicy(chosen.policy);
        }}
      />
    </Line>
  );
});

/**
 * Needs no more than summaryInfo from its view model, so the single and the recurring section can
 * share it.
 */
export const ScheduleSummary = observer(function ScheduleSummary({
  vm,
  label,
}: {
  vm: { readonly summaryInfo: SummaryInfo };
  label: string;
}) {
  const { isError, messages } = vm.summaryInfo;
  // The role follows the content: screen readers announce an alert at once, and a status when they
  // are idle. The messages serve as React keys, so the texts within one summary must differ from
  // each other.
  return (
    <Summary role={isError ? 'alert' : 'status'} aria-label={label}>
      {messages.map(message => (
        <Text key={message} intent={isError ? 'warning' : 'standard'} relativeSize={-1} lineHeightInEm={1.4}>
          {message}
        </Text>
      ))}
    </Summary>
  );
});

/** Nothing in it gives way to the others. */
const Line = styled(UIRow)`
  > * {
    flex: none;
  }
`;

const Summary = styled.div``;

/** 20 pixels with the gaps of the line. */
const Gap = styled.span`
  width: 4px;
`;

/**
 * The gap separates the pairs of amount and unit, while each unit stays close to its own number.
 */
const Amounts = styled.span`
  display: flex;
  gap: 0.5ch;
`;
