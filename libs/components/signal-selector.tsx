/** Chooses the signals of a region: all of the recording, also those to come, or a list. */
import { SearchSelector, SelectorOptions } from 'libs/accessible-controls/search-selector';

import { kNoSubjectText } from 'libs/chart-dataset/subject-descriptor';
import { localise } from 'libs/localisation/localise';
import { observer } from 'mobx-react-lite';
import { type SelectableSignal, signalSelectorListItem } from './signal-selector-button';

export const kAllSignalsRadioText = localise(
  'signal-selector.radio.all-signals',
  'All signals in recording (including subsequently added)',
);
export const kSelectSignalsRadioText = localise('signal-selector.radio.select-signals', 'Select signals');

/** What the selector needs of a region. */
export interface RegionOfSignals {
  readonly signalSet: {
    readonly isAll: boolean;
    readonly signals: readonly SelectableSignal[];
    readonly dataset?: { readonly signals: { readonly all: readonly SelectableSignal[] } };
  };
  /** Without a list the region follows all signals. */
  uaSetSignals(signals?: SelectableSignal[]): void;
}

export const filterSignals = (query: string, signal: Pick<SelectableSignal, 'displayName'>): boolean =>
  signal.displayName.toLowerCase().includes(query.toLowerCase());

export const getUniqueSubjectNames = (signals: readonly Pick<SelectableSignal, 'subject'>[]): string[] => [
  ...new Set(signals.map(({ subject }) => subject.name).filter(Boolean)),
];

/** By subject, and at the end those without one. */
export function getOptions(region: RegionOfSignals): Record<string, SelectableSignal[]> {
  const all = region.signalSet.dataset?.signals.all ?? [];
  const names = new Set([...getUniqueSubjectNames(all), kNoSubjectText]);
  return Object.fromEntries(
    [...names].map(name => [name, all.filter(({ subject }) => (subject.name || kNoSubjectText) === name)]),
  );
}

export const SignalSelector = observer(function SignalSelector({ region }: { region: RegionOfSignals }) {
  const { isAll, signals } = region.signalSet;
  const options = getOptions(region);
  const chooseAll = (wantsAll: boolean) => {
    if (wantsAll === isAll) return; // a click on what is chosen is no step of the history
    if (wantsAll) {
      region.uaSetSignals();
    } else {
      const [first] = Object.values(options).flat();
      if (first) region.uaSetSignals([first]);
    }
  };
  return (
    <SelectorOptions
      isAll={isAll}
      onSetAll={chooseAll}
      allLabel={kAllSignalsRadioText}
      selectLabel={kSelectSignalsRadioText}
    >
      <SearchSelector
        options={options}
        selected={signals}
        filter={filterSignals}
        toggleGroups
        onChange={chosen => region.uaSetSignals(chosen)}
      >
        {signalSelectorListItem}
      </SearchSelector>
    </SelectorOptions>
  );
});
