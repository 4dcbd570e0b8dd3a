/** Texts that several parts of the program share, in the language at the start of the window. */
import { localise } from './localise';

// Menus; items under equal labels merge into one menu.
export const kCommonTxtMenuFile = localise('common.menu.file', '&File');
/**
 * The calls run once, as this module loads, and each constant keeps the text it got then. The
 * translation source has to be set before the first import of this module; a later
 * `setTranslationSource` leaves these labels as they are.
 */
export const kCommonTxtMenuFileImport = localise('common.menu.file.import', '&Import');
/**
 * Keys are flat strings looked up whole in a map, so `common.menu.file` can be a key itself and
 * also the beginning of this one.
 */
export const kCommonTxtMenuFileExport = localise('common.menu.file.export', '&Export');
/**
 * The `&` passes through `localise` untouched, since only `${digits}` is replaced. A translation
 * takes the place of the whole label, so it must bring its own `&` if it is to have one.
 */
export const kCommonTxtMenuEdit = localise('common.menu.edit', '&Edit');
export const kCommonTxtMenuUndo = localise('common.menu.undo', 'Undo');
export const kCommonTxtMenuRedo = localise('common.menu.redo', 'Redo');
export const kCommonTxtMenuCommands = localise('common.menu.commands', '&Commands');
export const kCommonTxtMenuSetup = localise('common.menu.setup', '&Setup');
export const kCommonTxtMenuView = localise('common.menu.view', '&View');
export const kCommonTxtMenuHelp = localise('common.menu.help', '&Help');

// Views
export const kChartViewTitle = localise('common.chart-view.title', 'Chart View');
/**
 * A whole phrase under its own key, not put together from `kChartViewTitle`, which leaves a
 * translation free to order the words differently.
 */
export const kChartViewPropertiesTitle = localise('common.chart-view.properties.title', 'Chart View Properties');
export const kTableViewTitle = localise('common.table-view.title', 'Table View');
export const kTableViewPropertiesTitle = localise('common.table-view.properties.title', 'Table View Properties');
export const kStimulatorViewTitle = localise('common.stimulator-view.title', 'Stimulator View');
export const kRegionGeneratorTitle = localise('common.region-generator.title', 'Region Generator');

// Buttons
export const kCommonTxtOK = localise('common.ok', 'OK');
export const kCommonTxtCancel = localise('common.cancel', 'Cancel');
export const kCommonTxtClose = localise('common.close', 'Close');
export const kCommonTxtContinue = localise('common.continue', 'Continue');
export const kCommonTxtDelete = localise('common.delete', 'Delete');
export const kCommonTxtDisable = localise('common.disable', 'Disable');
export const kCommonTxtEnable = localise('common.enable', 'Enable');
export const kCommonTxtSelect = localise('common.select', 'Select');
export const kCommonTxtNavigationNext = localise('common.navigation.next', 'Next');
export const kCommonTxtNavigationPrevious = localise('common.navigation.previous', 'Previous');
export const kCommonTxtGeneralDecrease = localise('common.general.decrease', 'Decrease');
export const kCommonTxtGeneralIncrease = localise('common.general.increase', 'Increase');
export const kCommonTxtGeneralStart = localise('common.general.start', 'Start');
export const kCommonTxtGeneralStop = localise('common.general.stop', 'Stop');
export const kDismiss = localise('common.dismiss', 'Dismiss');
/**
 * The constant's name plays no part in the lookup, but the key does: changed here alone, it would
 * find no translation, and a Japanese window would log an error and show the English text.
 */
export const kReEnableStoppedOutputs = localise('common.re-enable-stopped-outputs', 'Re-enable stopped outputs');

// Words
export const kCommonTxtAll = localise('common.all', 'All');
export const kCommonTxtNone = localise('common.none', 'None');
export const kCommonTxtName = localise('common.name', 'Name');
/**
 * Rewording the English here leaves the translation as it was, because that is found by the key
 * alone.
 */
export const kCommonTxtColor = localise('common.color', 'Color');
export const kCommonTxtRate = localise('common.rate', 'Rate');
export const kCommonTxtErrors = localise('common.errors', 'Errors');
export const kCommonTxtInclude = localise('common.include', 'Include');
export const kCommonTxtExclude = localise('common.exclude', 'Exclude');
export const kCommonTxtTrue = localise('common.true', 'True');
export const kCommonTxtFalse = localise('common.false', 'False');
export const kCommonTxtOn = localise('common.on', 'On');
/**
 * The same English as `kCommonTxtOn` under a separate key, so the two can be translated
 * differently.
 */
export const kCommonTxtGeneralOn = localise('common.general.on', 'On');
export const kCommonTxtGeneralOff = localise('common.general.off', 'Off');
export const kCommonTxtGeneralEnd = localise('common.general.end', 'End');
export const kCommonTxtGeneralDuration = localise('common.general.duration', 'Duration');
export const kCommonTxtUnknownSignal = localise('common.unknown-signal', 'Unknown signal');
/**
 * In English, `localise` returns before it reads the table, so a key without a translation is
 * reported only in another language.
 */
export const kInfiniteRepeats = localise('common.infinite-repeats', 'Infinite');
