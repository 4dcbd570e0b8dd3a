/*
 * Turns the readout's data and the window's size into font sizes and menu entries for a view to
 * draw. Data enter through set; a choice in the menu goes through change, which also passes the
 * parsed settings to the callback and drops the remembered font. calculateFontSize runs while the
 * view is drawn and updates that remembered font itself, so its result depends on the values shown
 * before. The window's size is zero until onResize or a caller fills it in.
 */
import type { ContextMenuItem } from 'libs/components/context-menu/context-menu-item';
import { menuSeparator } from 'libs/components/context-menu/context-menu-item';
import { action, observable, observableRef } from 'mobx';
import {
  kDefaultAveragingTimeMs,
  kDefaultDecimalPlaces,
  kDefaultTrendUpdateFastMode,
  kReadoutDecimalPlaces,
  kReadoutPeriodsMs,
  type ReadoutData,
  type ReadoutSettings,
  ReadoutSettingsSchema,
} from 'services/project-readouts/readout-messages';
import { type FontSize, getFontSize } from './font-fitting';
import * as constants from './readout-constants';

/** In pixels. */
const kWidthOfTwoMenus = 420;

const kNothingYet: ReadoutData = {
  value: '',
  unit: '',
  signalName: '',
  isTrendingUp: true,
  color: { r: 0, g: 0, b: 0 },
  signalNameVisible: false,
  unitVisible: false,
  trendVisible: false,
  decimalPlaces: kDefaultDecimalPlaces,
  averagingTimeMs: kDefaultAveragingTimeMs,
  trendUpdateFastMode: kDefaultTrendUpdateFastMode,
};

export interface ReadoutFonts {
  /** The texts of the badge take all of its height. */
  isCompact: boolean;
  /**
   * Kept whole, unlike the two style texts below, because the view needs its size and unit to
   * estimate how wide the unit's text is.
   */
  badge: FontSize;
  number: string;
  trend: string;
}

/**
 * What a readout window shows: what the main window sent last, and what the user has chosen since, which the main window is
 * told at once.
 */
export class ReadoutModel {
  /**
   * Replaced as a whole by set; writing to one of its fields would redraw nothing.
   */
  @observableRef accessor data: ReadoutData = kNothingYet;
  @observable accessor windowWidth = 0;
  @observable accessor windowHeight = 0;
  /** Of the digits: it only shrinks while values change, so that they do not jump. */
  private smallestNumberFont: FontSize | undefined;

  constructor(private readonly settingsCallback: (settings: ReadoutSettings) => void) {}

  @action set(data: Partial<ReadoutData>): void {
    this.data = { ...this.data, ...data };
  }

  get signalBadgeIsVisible(): boolean {
    return this.data.signalNameVisible || this.data.unitVisible;
  }
  get nameAndUnitVisible(): boolean {
    return this.data.signalNameVisible && this.data.unitVisible;
  }
  /**
   * Undefined when the time is not one of the offered periods; the menu then ticks none.
   */
  get updatePeriodString(): string | undefined {
    return Object.keys(kReadoutPeriodsMs).find(label => kReadoutPeriodsMs[label] === this.data.averagingTimeMs);
  }

  // Settings

  getSettingsData(): ReadoutSettings {
    return ReadoutSettingsSchema.parse(this.data);
  }
  /**
   * The settings are merged first, since getSettingsData reads them back from the data. The font
   * is forgotten because showing or hiding the trend or the badge changes the room for the digits,
   * which may now grow.
   */
  private change(settings: Partial<ReadoutSettings>): void {
    this.set(settings);
    this.settingsCallback(this.getSettingsData());
    this.clearFontSizeCache();
  }
  setNameVisible(signalNameVisible: boolean): void {
    this.change({ signalNameVisible });
  }
  setUnitVisible(unitVisible: boolean): void {
    this.change({ unitVisible });
  }
  setTrendVisible(trendVisible: boolean): void {
    this.change({ trendVisible });
  }
  /**
   * A label that is not in the table gives the default time.
   */
  setUpdatePeriod(label: string): void {
    this.change({ averagingTimeMs: kReadoutPeriodsMs[label] ?? kDefaultAveragingTimeMs });
  }
  setTrendFastMode(trendUpdateFastMode: boolean): void {
    this.change({ trendUpdateFastMode });
  }
  setDecimalPlaces(decimalPlaces: number): void {
    this.change({ decimalPlaces });
  }

  // Fonts

  clearFontSizeCache(): void {
    // This field is not observable, so emptying it redraws nothing by itself. It is emptied first
    // so that the redraw finds no old font.
    this.smallestNumberFont = undefined;
    this.set({}); // draws anew
  }
  /**
   * An arrow function in a field keeps its `this` as an event listener, and the same reference
   * serves to remove it. As one action, it changes both sizes before observers react.
   */
  @action readonly onResize = (): void => {
    this.windowWidth = window.innerWidth;
    this.windowHeight = window.innerHeight;
    this.clearFontSizeCache();
  };

  calculateFontSize(): ReadoutFonts {
    const { value, trendVisible, signalName, unit, signalNameVisible, unitVisible } = this.data;
    const window = { width: this.windowWidth, height: this.windowHeight - constants.kWindowTitleBarHeight };
    const part = {
      width: trendVisible ? constants.kNumberWidthPercent / 100 : 1,
      height: this.signalBadgeIsVisible ? constants.kNumberHeightPercent / 100 : 1,
    };
    // Thus "-0.51" and "0.51" both count as 5 characters, and a change of sign leaves the font
    // alone.
    const contentLength = value.replace('-', '').length + 1; // the sign has its place also when there is none
    const number = getFontSize(part, window, contentLength, { round: true, scale: constants.kNumberFontTweak });
    // Words come and go between numbers, which need not be as small.
    const isNumber = /\d/.test(value);
    // Compared in pixels, because one fit may be in vw and the other in vh.
    const isSmallest = !this.smallestNumberFont || number.pixels < this.smallestNumberFont.pixels;
    if (isNumber && isSmallest) this.smallestNumberFont = number;
    const { string, viewUnitsSize, viewUnits } = (isNumber && this.smallestNumberFont) || number;

    const badgeHeight = constants.kSignalBadgeHeightPercent / 100;
    const longest = Math.max(signalNameVisible ? signalName.length : 0, unitVisible ? unit.length : 0);
    const fitBadge = (height: number) =>
      getFontSize({ width: 1, height }, window, longest, { minimum: constants.kMinimumReadoutSignalFontSize });
    // Name and unit together are fitted to half the height. With short texts in a window of 600 by
    // 300, that is 30 px less 16 of padding: 14 px, below the threshold of 16, so the badge turns
    // compact and is fitted to the full 20%, which gives 44 px.
    const badge = fitBadge(badgeHeight / (this.nameAndUnitVisible ? 2 : 1));
    const isCompact = badge.pixels < constants.kCompactModeThreshold;
    // The trend's size is cut down to whole view units: digits of 20vh give 8.4 and so 8vh.
    return {
      isCompact,
      badge: isCompact ? fitBadge(badgeHeight) : badge,
      number: string,
      trend: `${Math.floor(viewUnitsSize * constants.kTrendFontSizeRatio)}${viewUnits}`,
    };
  }

  // The menu

  get compactModeMenuItems(): ContextMenuItem[] {
    const { signalNameVisible, unitVisible, trendVisible, trendUpdateFastMode } = this.data;
    // Nothing can stand beside so small a window: there the choices are listed under their names.
    const hasRoomBeside = this.windowWidth >= kWidthOfTwoMenus;
    // Each toggle flips the flag as it was when this list was built, so the list must be read anew
    // after a change.
    return [
      item('Show signal name', 'Toggle signal name', signalNameVisible, () => this.setNameVisible(!signalNameVisible)),
      item('Show unit', 'Toggle signal unit', unitVisible, () => this.setUnitVisible(!unitVisible)),
      item('Show trend', 'Toggle signal trend', trendVisible, () => this.setTrendVisible(!trendVisible)),
      menuSeparator('decimal places'),
      submenu('Decimal places', 'Define decimal places', this.figuresContextMenu, hasRoomBeside),
      menuSeparator('averaging time'),
      submenu(
        'Averaging time',
        'Define time window to calculate displayed value',
        this.timingContextMenu,
        hasRoomBeside,
      ),
      menuSeparator('fast trend'),
      item('Show fast trend', 'Toggle trend update fast mode', trendUpdateFastMode, () =>
        this.setTrendFastMode(!trendUpdateFastMode),
      ),
    ];
  }
  get figuresContextMenu(): ContextMenuItem[] {
    const { decimalPlaces } = this.data;
    return kReadoutDecimalPlaces.map(places =>
      item(String(places), String(places), places === decimalPlaces, () => this.setDecimalPlaces(places)),
    );
  }
  get timingContextMenu(): ContextMenuItem[] {
    const { updatePeriodString } = this;
    return Object.keys(kReadoutPeriodsMs).map(label =>
      item(label, label, label === updatePeriodString, () => this.setUpdatePeriod(label)),
    );
  }
}

/**
 * A constant below the class that uses it: this works because the getters call it only once the
 * module has been evaluated.
 */
const item = (label: string, ariaLabel: string, checked: boolean, callback: () => void): ContextMenuItem => ({
  label,
  ariaLabel,
  enabled: true,
  checked,
  callback,
});
const submenu = (
  label: string,
  ariaLabel: string,
  childrenItems: ContextMenuItem[],
  isBeside: boolean,
): ContextMenuItem => ({
  label,
  ariaLabel,
  enabled: true,
  childrenItems,
  expandChildren: isBeside,
  title: !isBeside,
});
