/*
 * Shows a form row in which the user picks the signals that a region generator covers. The opened
 * recordings that the generator applies to are grouped into options by groupSignals, and
 * getSignals tells which options are selected. The component keeps no selection of its own: a
 * choice goes out through onChange, and the row shows it once the generator has changed. Signals
 * are compared by display name, because one option may stand for signals of several recordings.
 */
import { SearchSelector, SelectorOptions } from 'libs/accessible-controls/search-selector';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { filterSignals, kAllSignalsRadioText, kSelectSignalsRadioText } from 'libs/components/signal-selector';
import { signalSelectorListItem } from 'libs/components/signal-selector-button';
import { Text } from 'libs/components/text/text';
import { kCommonTxtNone } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { SubjectElems } from 'services/device-recording/subject-elements';
import { getSignals } from './generate';
import type { RegionGenerator } from './region-generator';
import { SelectorRow } from './selector-row';

interface NamedDataset {
  readonly name: string;
  readonly dataset: Dataset;
}

/** By recording. Signals whose name is there more than once come first, one for each name. */
function groupSignals(datasets: readonly NamedDataset[]): Record<string, Signal[]> {
  // Later signals overwrite earlier ones, so the last of a name stands for all of them. A name
  // that occurs twice within one recording counts as duplicated too.
  const latest = new Map<string, Signal>();
  const duplicated = new Set<string>();
  for (const signal of datasets.flatMap(({ dataset }) => dataset.signals.all)) {
    if (latest.has(signal.displayName)) duplicated.add(signal.displayName);
    latest.set(signal.displayName, signal);
  }
  const groups = new Map([
    [
      localise('region-generator.signals.multiple', 'Multiple Recordings'),
      [...duplicated].flatMap(name => latest.get(name) ?? []),
    ],
  ]);
  for (const { name, dataset } of datasets) {
    const own = dataset.signals.all.filter(({ displayName }) => !duplicated.has(displayName));
    // Recordings of the same name share a group instead of replacing each other. With Force and
    // Grip in A, and Force and ECG in B, the groups are Force of B under the common heading, Grip
    // under A and ECG under B.
    groups.set(name, [...(groups.get(name) ?? []), ...own]);
  }
  return Object.fromEntries([...groups].filter(([, signals]) => signals.length > 0));
}

interface RegionGeneratorSignalSelectorProps {
  generator: RegionGenerator;
  /** Without a list, all signals. */
  onChange: (signals?: readonly Signal[]) => void;
}

export const RegionGeneratorSignalSelector = observer(function RegionGeneratorSignalSelector({
  generator,
  onChange,
}: RegionGeneratorSignalSelectorProps) {
  const { recordings: ids, signals } = generator;
  const opened = recordingsOf(getProjectOrThrow()).openedRecordings;
  // Without a list of recordings, the generator applies to all that are opened.
  const active = opened.filter(({ id }) => ids?.includes(id) ?? true);
  const groups = groupSignals(active);
  const options = Object.values(groups).flat();
  const names = new Set(
    active.flatMap(({ dataset }) => getSignals(generator, dataset)).map(signal => signal.displayName),
  );
  // Compared as objects, a duplicated name would be missed when the generator's signal is not the
  // one that stands for the name.
  const selected = options.filter(({ displayName }) => names.has(displayName));
  return (
    <SelectorRow
      label={localise('region-generator.signals', 'Signals')}
      heading={localise('region-generator.signals.title', 'Select Signals')}
      buttonLabel={localise('region-generator.signals.select', 'select signal dropdown')}
      summary={
        <Badges>
          {selected.length > 0 ? <SubjectElems subjectSignals={selected} /> : <Text italic>{kCommonTxtNone}</Text>}
        </Badges>
      }
    >
      <SelectorOptions
        isAll={signals === undefined}
        allLabel={kAllSignalsRadioText}
        selectLabel={kSelectSignalsRadioText}
        onSetAll={isAll => {
          // Without this check, choosing the option that is already set would cut an existing list
          // down to one signal.
          if (isAll === (signals === undefined)) return;
          // A new list begins with the first option, or empty if there are none.
          onChange(isAll ? undefined : options.slice(0, 1));
        }}
      >
        <SearchSelector options={groups} selected={selected} filter={filterSignals} toggleGroups onChange={onChange}>
          {signalSelectorListItem}
        </SearchSelector>
      </SelectorOptions>
    </SelectorRow>
  );
});

/** Two lines high, however many signals there are: they come with devices, and must not move the form under the pointer. */
const Badges = styled.div`
  display: flex;
  flex: 1;
  flex-wrap: wrap;
  align-content: safe center;
  gap: 4px 0;
  min-width: 0;
  height: 40px;
  overflow-y: auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}
`;
