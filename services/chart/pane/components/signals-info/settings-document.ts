/** Reads the engine's description of how a signal was recorded in a block. What it lacks, or a text that is none, gives nothing. */
import { kNotedSettings, type NotedSetting } from 'engine/devices/input-settings';
import { localise } from 'libs/localisation/localise';

/**
 * The parser does not throw on malformed XML but returns a document that holds a parsererror
 * element, so callers need no try.
 */
export const parseSettingsDocument = (text: string): Document =>
  new DOMParser().parseFromString(text, 'application/xml');

/**
 * Takes the first element of that name at any depth. An element that is there but empty gives an
 * empty text, a missing one undefined.
 */
export const getSettingsXMLValueForNodeWithName = (settings: Document, name: string): string | undefined =>
  settings.getElementsByTagName(name)[0]?.textContent ?? undefined;

/**
 * Here an empty text counts as missing too, hence || and not ??.
 */
const getNonEmpty = (settings: Document, name: string): string | undefined =>
  getSettingsXMLValueForNodeWithName(settings, name) || undefined;

/** From "1.5 k/s", "100 /s" or "2 s/sample". */
export function getNumericSamplingRateInHz(rateText: string): number | undefined {
  // Takes the first number in the text; without one, parseFloat gets an empty text and gives NaN.
  // "1.5 k/s" becomes 1500 and "100 /s" stays 100, while "2 s/sample" is a period and is inverted
  // to 0.5.
  const value = Number.parseFloat(/\d[\d.]*/.exec(rateText)?.[0] ?? '');
  if (Number.isNaN(value)) return undefined;
  if (/s ?\/ ?sample/.test(rateText)) return 1 / value;
  return /k ?\/s/.test(rateText) ? value * 1000 : value;
}

export const getRecordedSignalRateInfo = (settings: Document): number | undefined =>
  getNumericSamplingRateInHz(getNonEmpty(settings, 'samplingRate') ?? '');

export const getRecordedSignalDeviceInfo = (settings: Document) => ({
  deviceDescription: getNonEmpty(settings, 'device'),
  deviceSourceChannel: getNonEmpty(settings, 'deviceInput'),
});

export const getRangeValue = (settings: Document): string | undefined => getNonEmpty(settings, 'range');

interface ExtraSetting {
  xmlKey: string;
  displayName: string;
  /** In lower case. Settings that are off are not shown. */
  valueIfOff: string;
  decoder(displayName: string, value: string): string;
}

/**
 * A value such as "1.5 k" already ends in its prefix and becomes "1.5 kHz", while "50" becomes "50
 * Hz". "Off" in any case comes back as it is, which matters to direct callers, since
 * getExtraSettings drops it beforehand.
 */
export function lowPassDecoder(_displayName: string, value: string): string {
  if (value.trim().toLowerCase() === 'off') return value;
  const unit = value.includes(' k') ? 'Hz' : ' Hz';
  return `${localise('signals-panel-settings.low-pass.detail', 'Low Pass')}: ${value}${unit}`;
}

const frequency = (displayName: string, value: string): string =>
  `${displayName}: ${value}${value.includes(' k') ? 'Hz' : ' Hz'}`;
const kDecoders: Record<NotedSetting['form'], ExtraSetting['decoder']> = {
  hertz: frequency,
  // The name alone says that it is on, because a switch that is off never gets this far.
  switch: displayName => displayName,
  text: (displayName, value) => `${displayName}: ${value}`,
};

const extraSettingsData: readonly ExtraSetting[] = kNotedSettings.map(({ name, title, form }) => ({
  xmlKey: name,
  displayName: title,
  valueIfOff: 'off',
  decoder: name === 'lowPassFilter' ? lowPassDecoder : kDecoders[form],
}));

export const getExtraSettings = (settings: Document): string[] =>
  extraSettingsData.flatMap(({ xmlKey, displayName, valueIfOff, decoder }) => {
    // Lower case serves the comparison with valueIfOff, and it is also the text that the decoder
    // receives and shows.
    const value = getSettingsXMLValueForNodeWithName(settings, xmlKey)?.toLowerCase();
    // An empty list adds nothing to the flattened result, so settings that are missing, empty or
    // off leave no gap.
    return value && value !== valueIfOff ? decoder(displayName, value) : [];
  });
