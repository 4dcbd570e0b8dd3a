/*
 * Shows signal badges, search fields, rate menus and selectors for signals and recordings on the
 * kit's page. Sample signals and recordings are made at module level, and the recordings are
 * registered as the project API while the module loads, before any component here renders. Each
 * Live component keeps one selector's choice in its own state. The dropdowns in the main section
 * instead share a single list, so a choice made in one appears in the others.
 */
import { hexToRgb } from 'libs/color/utility';
import { MultiColumnDropdownSelector } from 'libs/components/list/components';
import type { ListItem } from 'libs/components/list/components/list-models';
import { MultiSelectDropdown } from 'libs/components/multi-select-dropdown/multi-select-dropdown';
import { LockedRateSelector, RateSelector } from 'libs/components/rates-dropdown';
import { RecordingSelector } from 'libs/components/recording-selector';
import { SearchField } from 'libs/components/search-field';
import { SignalBadge } from 'libs/components/signal-badge';
import { SignalSelector } from 'libs/components/signal-selector';
import type { SelectableSignal } from 'libs/components/signal-selector-button';
import { addVarnApi } from 'libs/varn-api/varn-api';
import { useState } from 'react';
import { Row } from '../parts';

export const title = 'Selectors';

/**
 * Ids follow the pattern Recordings/Rat 3.vtxrec, which the disabled selector below names as its
 * selection; a change of the pattern has to be made there too.
 */
const recordings = Array.from({ length: 10_000 }, (_, index) => ({
  id: `Recordings/Rat ${index + 1}.vtxrec`,
  name: `Rat ${index + 1}`,
}));
// Runs on import, so it has an effect beyond this section: the API it registers under this name
// offers nothing but the list of recordings.
addVarnApi({ name: 'project', api: { recordings: { allRecordings: recordings } } });

const red = hexToRgb('#e66753');
const blue = hexToRgb('#4090d0');

/**
 * The position becomes the id, which keeps the two signals named ECG lead II apart: 0 belongs to
 * rat a and 3 to rat b. Even positions are red and odd ones blue, so these two differ in color as
 * well. Pressure has an empty subject name.
 */
const signals: SelectableSignal[] = [
  ['ECG lead II', 'rat a'],
  ['Pressure', ''],
  ['Heart rate', 'rat a'],
  ['ECG lead II', 'rat b'],
].map(([displayName, subject], index) => ({
  id: { localId: String(index) },
  displayName,
  color: index % 2 ? blue : red,
  isCalculated: displayName === 'Heart rate',
  subject: { name: subject },
}));

function LiveSignals({ initial }: { initial?: SelectableSignal[] }) {
  const [chosen, setChosen] = useState(initial);
  // No choice at all means all signals: undefined gives isAll true and falls back to the full
  // list. An empty array is a choice, so it gives isAll false and no signals.
  const signalSet = { isAll: !chosen, signals: chosen ?? signals, dataset: { signals: { all: signals } } };
  return (
    <div style={{ flex: 1 }}>
      <SignalSelector region={{ signalSet, uaSetSignals: setChosen }} />
    </div>
  );
}

function LiveRecordings({ selection }: { selection: 'single' | 'multiple' }) {
  // The type of the starting value follows the mode: an empty string when one recording is chosen,
  // undefined when several can be. The mode is read on the first render only.
  const [chosen, setChosen] = useState<string | string[] | undefined>(selection === 'single' ? '' : undefined);
  return (
    <RecordingSelector
      heading={selection === 'single' ? 'Set source recording' : 'Select recordings'}
      subheading="Select an existing recording file."
      selection={selection}
      selectedRecordingId={chosen}
      onSelected={setChosen}
    />
  );
}

export default function Selectors() {
  // Comes to 1000, which is one of the rates offered in the options.
  const [rate, setRate] = useState(1 / 0.001);
  const [query, setQuery] = useState('grip');
  const [chosen, setChosen] = useState<readonly string[]>(['Mean']);
  // Used by the multiple selection and by both columns of the input signal menu. The columns
  // spread it to add options but keep the same items and handler, so choosing Count in one place
  // marks it in all three.
  const list = {
    items: ['Mean', 'Maximum', 'Minimum', 'Count'].map(name => ({ id: name, name, selected: chosen.includes(name) })),
    // Clicking a chosen id removes it and clicking another appends it, so the selection can also
    // become empty.
    onItemClicked: ({ id }: ListItem) =>
      setChosen(chosen.includes(id) ? chosen.filter(other => other !== id) : [...chosen, id]),
  };
  // The current value of the input signal menu is fixed text, wider than its 120px box, and
  // doesn't follow the choice.
  return (
    <>
      <Row>
        <SignalBadge signalColor={red} componentSize="large" />
        <SignalBadge signalColor={red} componentSize="medium" />
        <SignalBadge signalColor={blue} componentSize="small" />
        <SignalBadge signalColor={blue} componentSize="small" isCalculated />
        <SignalBadge signalColor={red} componentSize="small" isPartial />
        <SignalBadge signalColor={red} />
        <div style={{ height: 24 }}>
          <SignalBadge signalColor={red} isCompact />
          <SignalBadge signalColor={blue} isCompact isCalculated />
        </div>
        <SearchField value={query} valueDidChange={setQuery} placeholderText="Search annotations" width="180px" />
        <SearchField value="" placeholderText="Search recordings" width="180px" />
      </Row>
      <Row>
        <RateSelector
          options={[0.5, 1, 400, 1000, 10_000, 20_000]}
          currentRate={rate}
          onItemSelected={setRate}
          ariaLabel="Rate"
        />
        <LockedRateSelector displayValue="1 kHz" />
        <div style={{ width: 180 }}>
          <MultiSelectDropdown
            name="Summary calculations"
            title="Choose calculations"
            heading="Summary calculations"
            id="summary"
            model={{ list }}
          />
        </div>
        <div style={{ width: 120 }}>
          <MultiColumnDropdownSelector
            title="Input signal"
            currentValue="A signal with a long name"
            model={{
              columns: [
                { title: 'Recorded', list: { ...list, options: { type: 'basic' } } },
                { title: 'Calculated', list: { ...list, options: { type: 'basic' } } },
              ],
            }}
          />
        </div>
      </Row>
      <Row>
        <LiveRecordings selection="single" />
        <LiveRecordings selection="multiple" />
        <RecordingSelector
          heading="Source"
          selection="single"
          selectedRecordingId="Recordings/Rat 3.vtxrec"
          onSelected={() => undefined}
          disabled
        />
      </Row>
      <Row style={{ alignItems: 'flex-start' }}>
        <LiveSignals initial={signals.slice(0, 1)} />
        <LiveSignals />
      </Row>
    </>
  );
}
