/** What drop-downs offer when the user chooses the signals of an annotation. The choice is kept as the option's text. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { kAllSignalsText, SignalSet } from 'libs/chart-dataset/signal-set';
import { kNoSubjectText } from 'libs/chart-dataset/subject-descriptor';

export interface AnnotationSignalOption {
  /** What the option stands for: a subject, or the local id of a signal. */
  id: string;
  value: string;
  selected: boolean;
  /** A custom one stands for nothing that the recording has. */
  type: 'all' | 'subject' | 'signal' | 'custom';
}

export function getAnnotationSignalOptions({ subjects, signals }: Dataset): AnnotationSignalOption[] {
  const option = (type: AnnotationSignalOption['type'], id: string, value: string) => {
    return { id, value, selected: false, type };
  };
  return [
    option('all', kAllSignalsText, kAllSignalsText),
    ...subjects.items
      .filter(({ displayName }) => displayName !== kNoSubjectText)
      .map(({ displayName, prefixedDisplayName }) => option('subject', displayName, prefixedDisplayName)),
    ...signals.recorded.map(signal =>
      option('signal', signal.id.localId, signal.getUniqueDisplayName(signals.recorded)),
    ),
  ];
}

export function getAnnotationSignalDropdownOptions(dataset: Dataset, currentValue?: string): AnnotationSignalOption[] {
  const options = getAnnotationSignalOptions(dataset);
  if (!currentValue) return options;
  const current = options.find(({ value }) => value === currentValue);
  if (!current) return [{ id: currentValue, value: currentValue, selected: true, type: 'custom' }, ...options];
  current.selected = true;
  return options;
}

/** All signals, also those to come, for whatever the recording does not have. */
export function getSignalSetFromAnnotationDropdownOption(dataset: Dataset, value?: string): SignalSet {
  // Asked again and again while the recording is sampled.
  if (!value || value === kAllSignalsText) return SignalSet.create(dataset);
  const option = getAnnotationSignalOptions(dataset).find(one => one.value === value);
  if (option?.type === 'signal') {
    const signal = dataset.signals.findByLocalId(option.id);
    if (signal) return SignalSet.create(dataset, [signal.id]);
  }
  if (option?.type === 'subject') {
    return SignalSet.create(
      dataset,
      dataset.subjects.items.find(subject => subject.nameMatches(option.id)),
    );
  }
  return SignalSet.create(dataset);
}

export function getOptionValueFromSignalSetForAnnotationDropdown(signalSet: SignalSet): string {
  const { subject, dataset, asZorbelChannelIdForAnnotation: channelId = '' } = signalSet;
  if (subject) return subject.prefixedDisplayName;
  return dataset?.signals.findByZorbelId(channelId)?.getUniqueDisplayName(dataset.signals.recorded) ?? kAllSignalsText;
}
