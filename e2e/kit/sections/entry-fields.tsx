/*
 * Shows text, number, time, tag and select fields on the kit's page, one labelled line for each
 * kind or condition. Fields whose value must survive editing are wrapped in small Live components,
 * which keep the value in state and hand it back to the field on the next render. The others start
 * from a fixed value and either manage themselves or report to a handler that does nothing.
 * Invalid looks mostly come from fixed flags and messages, not from checking what is typed.
 */
import { AutoCompleteInput } from 'libs/components/autocomplete-input';
import { Row, RowLabel, Rows } from 'libs/components/forms';
import { Input } from 'libs/components/input';
import { InputWithButton } from 'libs/components/input-with-button';
import { NumberInput } from 'libs/components/number-input';
import { Option, Select } from 'libs/components/select';
import { SelectDropdown } from 'libs/components/select-dropdown';
import { StringInput } from 'libs/components/string-input';
import { Tags } from 'libs/components/tags';
import { TextArea, TextAreaWithTimedCommit } from 'libs/components/text-area';
import {
  BorderlessInputWithErrorTooltip,
  InputWithErrorTooltip,
} from 'libs/components/text-input/input-with-error-tool-tip';
import { TimeDateInput } from 'libs/components/time-date-input';
import TimeInput from 'libs/components/time-input';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { Forced } from '../parts';

export const title = 'Fields';

/**
 * Fills handler props where the section has no use for the new value.
 */
const ignore = () => undefined;

/**
 * Row here is the one from the forms library, laid out inside Rows, and not the flex Row of the
 * kit's own parts. The label is rendered as a span because a line may hold several fields, each
 * named by its own aria label.
 */
const Line = ({ name, children }: { name: string; children: ReactNode }) => (
  <Row>
    <RowLabel as="span">{name}</RowLabel>
    {children}
  </Row>
);

/**
 * The order of the props matters: ariaLabel stands before the spread so that a caller can replace
 * it, while initialValue and onValueChanged stand after it so that the state wins.
 */
function LiveNumber(props: Partial<ComponentProps<typeof NumberInput>>) {
  // The prop is read on the first render only; a later change of initialValue by the parent has no
  // effect.
  const [value, setValue] = useState(props.initialValue);
  return <NumberInput ariaLabel="Number" {...props} initialValue={value} onValueChanged={setValue} />;
}

function LiveTags() {
  const [tags, setTags] = useState<ComponentProps<typeof Tags>['tags']>([
    { id: '0', name: 'Ines', type: 'SUBJECT' },
    { id: '1', name: 'baseline', type: 'GENERAL' },
    { id: '2', name: 'left hand, thirty per cent of maximum', type: 'REGION' },
  ]);
  // The empty id and type come before the spread, so they serve only when the added tag lacks
  // these properties. Deletion goes by position: toSpliced(1, 1) on the first three tags leaves
  // Ines and the long one, in a new array, so React sees a changed state.
  return (
    <Tags
      tags={tags}
      title="Live tags"
      suggestedTags={['Anne', 'Big ant', 'Banana', 'after lunch', 'rest', 'resting <b>'].map((name, index) => ({
        id: String(index),
        name,
        type: 'GENERAL',
      }))}
      createTags
      onAdd={tag => setTags([...tags, { id: '', type: '', ...tag }])}
      onDelete={index => setTags(tags.toSpliced(index, 1))}
    />
  );
}

/**
 * Unlike LiveNumber, the rest of the props is spread last, so a caller that passed onChange or
 * valueInSeconds would cut the field off from its state.
 */
function LiveTime({ seconds, ...rest }: { seconds: number } & Partial<ComponentProps<typeof TimeInput>>) {
  const [value, setValue] = useState(seconds);
  // The inner seconds is the newly entered value and hides the prop of the same name. The void
  // makes the handler return undefined.
  return <TimeInput valueInSeconds={value} onChange={seconds => void setValue(seconds)} {...rest} />;
}

function LiveAutocomplete() {
  // Changes when the input reports a commit; the committed text then goes back in as its value.
  const [value, setValue] = useState('');
  return (
    <AutoCompleteInput
      value={value}
      suggestions={['Handgrip', 'Rest', 'Deep breath', 'Hand at rest']}
      onValueCommit={setValue}
      placeholder="Region type"
      aria-label="Region type"
    />
  );
}

export default function Fields() {
  // Holds the last applied text, not what is being typed. The validator wants digits only and at
  // most 64, so an empty text, 12a and 65 all fail. The confirmation condition holds above 32: 40
  // is valid but meets it, while 32 does not.
  const [channels, setChannels] = useState('16');
  // Some starting values are chosen at an edge. 9.5 with an increment of 1 is less than one step
  // below its maximum of 10, and 20 begins outside its range. The time of -0.25 is marked by a
  // constant isValid, so it stays invalid even after a good time is entered.
  return (
    <Rows>
      <Line name="Plain">
        <Input defaultValue="Heart rate" aria-label="Plain" />
        <Input placeholder="Annotation name" aria-label="Empty" />
      </Line>
      <Line name="Focused">
        <Forced state="focus">
          <Input defaultValue="Heart" aria-label="Focused" />
        </Forced>
        <Forced state="focus">
          <Input defaultValue="12,4o" aria-label="Focused and invalid" $isValid={false} />
        </Forced>
      </Line>
      <Line name="Invalid">
        <InputWithErrorTooltip
          aria-label="With its reason"
          defaultValue="12,4o"
          errorMessageContent="Enter a number from 1 to 500."
        />
        <Input defaultValue="Disabled" aria-label="Disabled" disabled />
      </Line>
      <Line name="Borderless">
        <BorderlessInputWithErrorTooltip aria-label="Borderless" defaultValue="Pulse width" />
        <BorderlessInputWithErrorTooltip
          aria-label="Borderless, invalid"
          defaultValue="a b"
          errorMessageContent="No blanks."
        />
      </Line>
      <Line name="With apply">
        <InputWithButton
          ariaLabel="Channels"
          value={channels}
          valueWasApplied={setChannels}
          validator={text => ({ isValid: /^\d+$/.test(text) && Number(text) <= 64, reason: 'From 1 to 64' })}
          confirmationCondition={text => Number(text) > 32}
          confirmationMsg="More than 32 channels slow the chart down."
        />
        <InputWithButton ariaLabel="Off" value="8" disabled applyButtonDisabledReason="sampling" />
      </Line>
      <Line name="Number">
        <LiveNumber initialValue={9.5} range={{ rangeMin: 0, rangeMax: 10 }} increment={1} />
        <LiveNumber initialValue={12} suffix=" ms" />
        <LiveNumber initialValue={20} range={{ rangeMin: 0, rangeMax: 10 }} ariaLabel="Out of range" />
      </Line>
      <Line name="Text">
        <StringInput initialValue="Left hand" onValueChanged={ignore} ariaLabel="Text" />
        <StringInput initialValue="Left/hand" onValueChanged={ignore} ariaLabel="Refused text" invalidInput />
      </Line>
      <Line name="Time">
        <LiveTime seconds={3725.5} />
        <LiveTime seconds={-0.25} ariaLabel="Invalid time" isValid={false} error="Time is past the end of the block." />
        <LiveTime seconds={61} ariaLabel="Disabled time" disabled />
      </Line>
      <Line name="Date, time">
        <TimeDateInput type="date" initialValue="2026-03-01" onValueChanged={ignore} ariaLabel="Date" />
        <TimeDateInput type="time" initialValue="14:05" onValueChanged={ignore} ariaLabel="Time of day" isInvalid />
      </Line>
      <Line name="Completes">
        <LiveAutocomplete />
      </Line>
      <Line name="Tags">
        <LiveTags />
      </Line>
      <Line name="No tags yet">
        <Tags tags={[]} placeholder="Add tags describing the annotation" />
      </Line>
      <Line name="Read-only">
        <Tags readonly tags={[{ id: '', name: 'Endurance', type: 'GROUP' }]} />
      </Line>
      <Line name="Lines">
        <TextArea aria-label="Lines" defaultValue="Left hand, 30 % of maximum, held for four seconds." />
        <TextAreaWithTimedCommit
          aria-label="Lines, committed after a pause"
          placeholder="Description"
          onValueChangedAfterDelay={ignore}
        />
      </Line>
      <Line name="Select">
        <Select aria-label="Signals">
          <Option>All signals</Option>
          <Option>ECG</Option>
        </Select>
        <Select aria-label="Unit" compactMode>
          <Option>mV</Option>
        </Select>
        <Forced state="focus">
          <Select aria-label="Focused select">
            <Option>Focused</Option>
          </Select>
        </Forced>
        <SelectDropdown disabled value="Range" options={[{ id: 'range', value: ' Range ' }]} onChange={ignore} />
      </Line>
    </Rows>
  );
}
