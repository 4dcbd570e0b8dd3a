/** What every view may ask of a theme, and the durations and opacities that both themes share. */
import type { RGB } from 'libs/color/utility';

/** Off: modals, context menus and drop zones appear at once. */
export const kUIAnimationEnabled = false;

/** Durations in seconds. */
export const kUIAnimationDuration = 0.4;
export const kUIShortAnimationDuration = 0.2;
export const kUIVeryShortAnimationDuration = 0.1;

/** A warning reminds once in a cycle, between these percentages of it. */
export const kUIWarningAnimationCycleLength = 10;
export const kUIWarningKeyframeStartPercentage = 96;
export const kUIWarningKeyframeEndPercentage = 98;

export const kUIDisabledOpacity = 0.5;

/** Stored in the preferences. "DEFAULT" is the dark theme. */
export type ThemeId = 'DEFAULT' | 'LIGHT';

/** The named colours that the colour-blind mode exchanges. */
export type AccessibleColorKey =
  'accentLow' | 'accent' | 'accentHigh' | 'warning' | 'warningBackground' | 'danger' | 'success';

export type ColorKey =
  | AccessibleColorKey
  | 'reference'
  | 'lightReference'
  | 'inverseReference'
  | 'shadow'
  | 'white'
  | 'black'
  | 'transparent'
  | 'warningSaturated'
  | 'focus'
  | 'vktMagenta'
  | 'vktCyan'
  | 'vktGreen';

/** Four components from 0 to 1, as the graphics card takes them. */
export type GlColor = readonly [r: number, g: number, b: number, a: number];

/** Colours are texts for style sheets unless their type says otherwise. */
export interface ThemeValues {
  /** The ground under data, and of new windows: always an rgb text. */
  background: string;
  foreground: string;
  /** The frame: menu bar, tool bar, ground of the side bar, menus, scroll bar tracks. */
  chromeColor: string;
  chromeBorderColor: string;
  panelBorder: string;
  dialogSeparatorColor: string;
  subtleDialogSeparatorColor: string;
  /** Of the focused region and the chosen box. */
  outline: string;
  popupBackground: string;
  /** For `box-shadow`, as `popupShadow`. */
  dimmestShadow: string;
  popupShadow: string;
  scrollbarThumb: string;
  scrollbarThumbHover: string;
  /** Menu items and scale numbers. */
  lightTextColor: string;
  /** Second lines. */
  lighterTextColor: string;
  statusBarBackground: string;
  statusBarTextColor: string;

  accentColor: string;
  starkAccentColor: string;
  focusedAccentColor: string;
  focusColor: string;
  focusColorSubtle: string;
  foregroundOnAccentColor: string;
  /** Text and icons of state; they read on every ground. */
  dangerColor: string;
  safeColor: string;
  warning: string;
  buttonTextColor: string;
  buttonSubtleBackground: string;
  buttonHoveredBackground: string;
  buttonBorder: string;
  subtleButtonTextColor: string;
  disabledButtonTextColor: string;
  activeToggleColor: string;
  toolbarFontColor: string;
  chevron: string;
  inputTextColor: string;
  inputPlaceholderColor: string;
  inputBackgroundColor: string;
  inputBorderColor: string;
  /** The ground of refused text. */
  inputErrorColor: string;
  /** The stronger lower edge of every field, select and text area. */
  fieldBaseline: string;
  switchOff: string;
  /** For `border` and `outline` of the chosen colour swatch. */
  selectedColorBorder: string;
  selectedColorOutline: string;

  /** The ground of every list: a row under the pointer would not show on a panel's. */
  listItemBackgroundColor: string;
  listHighlightColor: string;
  itemHighlightColor: string;
  subtleItemHighlightColor: string;
  searchSuggestionHover: string;
  /** Under black text, but under white text for an error. */
  tooltipBackgroundInfo: string;
  tooltipBackgroundWarning: string;
  tooltipBackgroundError: string;
  webGlMessageBackground: string;

  /** A lane with no or several signals. */
  emptyLaneColor: string;
  textOnDataBackground: string;
  chartGrid: string;
  selectionFill: string;
  selectionEdge: string;
  chartRegionHighlightOpacity: number;
  overviewRegionHighlightOpacity: number;
  chartAnnotationHighlightOpacity: number;
  eventMarkerColor: GlColor;
  eventMarkerFocusColor: GlColor;

  nodeFill: string;
  nodeBorder: string;
  nodeFlowIndicator: string;
  sourceColor: string;
  parameterColor: string;
  outputColor: string;
  functionHeaderBgColor: string;
  functionHeaderColor: string;
  funcMetadataLabel: string;
  funcMetadataValue: string;
  diagramNodeHeaderOverlayColor: string;
  hoveredDiagramNodeHeaderOverlayColor: string;

  /** Traces by signal, as hexadecimal texts; a signal's index is taken modulo the length. */
  channelColors: readonly string[];
}

/** Every colour that is asked for follows the colour-blind mode as it is at that moment. */
export interface Theme extends Readonly<ThemeValues> {
  readonly id: ThemeId;
  isLight(): boolean;

  /** Colours the user picks for annotations, regions and the like. */
  readonly colorSelectorColors: readonly RGB[];

  /** Shades by index: text 0 (dimmest) to 4, the others 0 to 9. */
  textColor(index: number): string;
  backgroundColor(index: number, opacity?: number): string;
  uiColor(index: number): string;

  /** "transparent" and "shadow" keep an opacity of their own. */
  otherColor(key: ColorKey, opacity?: number): string;
  /** Moved towards white (dark theme) or black (light theme) by a tint from 0 to 1. */
  otherColorWithTint(key: ColorKey, tint?: number): string;

  /** Style text of the focus outline of an element, such as "button", "switch" or "modal". */
  focusCSSStyle(elementType?: string): string;
  getNarrowThemedScrollbarCss(): string;
  getDefaultThemedScrollbarCss(): string;

  readonly fontSize: string;
  readonly smallFontSize: string;
  readonly popupTitleFontWeight: number;
  readonly popupBorderRadius: string;
  readonly tagBorderRadius: string;
  readonly tagDeleteButtonFontSize: string;
  /** Pixels. */
  readonly popupArrowSize: number;
  readonly smallPopupArrowSize: number;
}
