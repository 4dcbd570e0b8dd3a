/** Which family a device belongs to, as its serial number or model name tells. */

export const kRSeriesSerialPrefix = 'RSER';
export const kQuellanRPrefix = 'RKV';

export const isRSeriesDevice = (serial = ''): boolean => serial.includes(kRSeriesSerialPrefix);

/** The hub that others of the series are plugged into. It has no inputs of its own. */
export const isQuellanR = (serial = ''): boolean => isRSeriesDevice(serial) && serial.includes(kQuellanRPrefix);

export const isLegacyQuellan = (modelName = ''): boolean => modelName.startsWith('Quellan');

/** The brand: all of the R-Series counts, not only recording units. */
export const isQuellan = (modelName = '', serial = ''): boolean =>
  isLegacyQuellan(modelName) || isRSeriesDevice(serial);

export const isTestDevice = (text = ''): boolean => text.startsWith('Test');
