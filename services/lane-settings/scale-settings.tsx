/*
 * Lets a user type the two ends of a channel's scale, zoom it or autoscale it. The model keeps the
 * typed texts apart from the range that the scale reports: each change of a field is read, checked
 * against the other end, and passed to the scale only if both make sense. Typed texts are shown
 * just as long as the scale still has the range it had after the last keystroke; otherwise the
 * fields go back to the reported range. Leaving a field ends the entry, after which a refused text
 * can no longer restore an earlier range.
 */
import type { ValueRange } from 'libs/chart-dataset/linear-scaling';
import { RowLabel } from 'libs/components/forms/form-rows';
import { Glyph } from 'libs/components/glyph';
import { Input } from 'libs/components/input';
import { readNumber } from 'libs/components/number-text';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import type { ChannelScale } from 'libs/varn-channels/channel-scale';
import { kWholeChannel } from 'libs/varn-channels/channels-constants';
import { kScaleMaxUnitsDragLimit, rangeFromDefaultRange } from 'libs/varn-channels/y-range';
import styled, { useTheme } from 'libs/varn-styled-components';
import { action, observable } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useId } from 'react';

type End = 'max' | 'min';

const kMaximumText = localise('scale-settings.maximum', 'Maximum');
const kMinimumText = localise('scale-settings.minimum', 'Minimum');
const kAutoscaleText = localise('scale-settings.autoscale', 'Autoscale');

/**
 * Given to every reading of a field, so a number beyond the limit on either side of zero counts as
 * unreadable.
 */
const kLimits = { rangeMin: -kScaleMaxUnitsDragLimit, rangeMax: kScaleMaxUnitsDragLimit };

interface Entry {
  typed: Partial<Record<End, string>>;
  /** What the scale made of it. */
  scale?: ValueRange;
}

/** The ends of a lane's scale as texts. What is typed stays as it is until the scale changes in another way, as by an undo. */
export class ScalePropertiesModel {
  /**
   * Replaced as a whole and never changed in place, so the texts and the range they belong to stay
   * together.
   */
  @observable private accessor entry: Entry = { typed: {} };
  /** The scale from before the entry that has changed it. */
  private before: ValueRange | undefined;

  constructor(readonly scale: ChannelScale) {}

  /**
   * Worked out anew on each read, and undefined while the scale has no default range.
   */
  private get shown() {
    const defaultRange = this.scale.getDefaultRange(kWholeChannel).unwrapOrUndefined();
    return defaultRange && rangeFromDefaultRange(this.scale.transform, defaultRange);
  }
  private get typed(): Entry['typed'] {
    const { typed, scale } = this.entry;
    // Compared by their ends, because two readings of the same range need not be the same object.
    // On a mismatch a new empty object is returned, which setRange() recognises by its identity.
    return scale?.max === this.shown?.max && scale?.min === this.shown?.min ? typed : {};
  }
  /** False before there are data. */
  get hasScale(): boolean {
    return this.shown !== undefined;
  }
  get maxString(): string {
    return this.textOf('max');
  }
  get minString(): string {
    return this.textOf('min');
  }
  private textOf(end: End): string {
    // An empty typed text must stay, hence ?? and not ||. A reported end is cut to six significant
    // digits and loses its trailing zeros: 5 gives "5.00000" and then "5", while 1234567 gives
    // "1234570".
    return this.typed[end] ?? (this.shown ? String(Number(this.shown[end].toPrecision(6))) : '');
  }

  get invalidInputType(): End | 'both' | undefined {
    const max = this.read(this.maxString);
    const min = this.read(this.minString);
    // Both ends are equal here only when both are undefined, that is, when neither text can be
    // read.
    if (max === undefined || min === undefined) return max === min ? 'both' : max === undefined ? 'max' : 'min';
    if (max > min) return undefined;
    // Both are numbers but the maximum is not above the minimum; equal ends are refused too. The
    // blame falls on the end that was typed: with a range of 5 to -5, typing -6 as the maximum
    // marks "max", and typing a minimum of -3 after it marks "both".
    return this.typed.min === undefined ? 'max' : this.typed.max === undefined ? 'min' : 'both';
  }

  private read(text: string): number | undefined {
    return readNumber(text, { range: kLimits, unit: this.scale.getUnitName(kWholeChannel) }).value;
  }

  /** The scale follows as soon as both ends make sense, and goes back when the entry goes on to make none. */
  @action setRange(end: End, text: string): void {
    // The scale has changed in another way since the last keystroke, so the range kept for going
    // back is out of date and must not be restored over that change.
    if (this.typed !== this.entry.typed) this.endEntry();
    const typed = { ...this.typed, [end]: text };
    // Stored before the reading, as maxString, minString and invalidInputType below all work from
    // the entry.
    this.entry = { typed, scale: this.shown };
    const max = this.read(this.maxString);
    const min = this.read(this.minString);
    if (this.invalidInputType === undefined && max !== undefined && min !== undefined) {
      // Only the first accepted text of an entry sets it. Typing -2, -25 and -250 over a range of
      // -20 to -30 therefore goes back to -20, not to -25.
      this.before ??= this.shown;
      this.scale.setRange({ max, min });
    } else if (this.before) {
      this.scale.setRange(this.before);
      this.before = undefined;
    }
    // The call above may have changed the range. Without recording the new one, the text just
    // typed would look outdated and vanish from the field.
    this.entry = { typed, scale: this.shown };
  }
  /**
   * The typed texts stay; just the way back is given up.
   */
  endEntry(): void {
    this.before = undefined;
  }

  zoomIn(): void {
    // Comes before the zoom, so that old texts cannot stay in the fields if the range turns out
    // unchanged.
    this.forgetTyped();
    this.scale.zoomIn();
  }
  zoomOut(): void {
    this.forgetTyped();
    this.scale.zoomOut();
  }
  autoscale(): void {
    this.forgetTyped();
    this.scale.autoscale();
  }
  @action private forgetTyped(): void {
    this.endEntry();
    this.entry = { typed: {} };
  }
}

interface ScaleSettingsProps {
  model: ScalePropertiesModel;
  /** The panel was opened to type here. */
  takesFocus?: boolean;
}

/**
 * Before there are data both texts are empty and both fields are marked invalid. An unreadable
 * text is marked on its own field, a wrong order on the end or ends that were typed.
 */
export const ScaleSettings = observer(function ScaleSettings({ model, takesFocus = true }: ScaleSettingsProps) {
  const { invalidInputType: invalid } = model;
  return (
    <Line>
      <Fields>
        <InputField
          label={kMaximumText}
          value={model.maxString}
          autoFocus={takesFocus}
          isValid={invalid !== 'max' && invalid !== 'both'}
          onChange={text => model.setRange('max', text)}
          onBlur={() => model.endEntry()}
        />
        <InputField
          label={kMinimumText}
          value={model.minString}
          isValid={invalid !== 'min' && invalid !== 'both'}
          onChange={text => model.setRange('min', text)}
          onBlur={() => model.endEntry()}
        />
      </Fields>
      <Buttons>
        <StandardButton
          size="small"
          icon="vki-remove"
          title={localise('scale-settings.zoom-out', 'Zoom out')}
          aria-label={localise('scale-settings.zoom-out', 'Zoom out')}
          onClick={() => model.zoomOut()}
        />
        <StandardButton size="small" text={kAutoscaleText} onClick={() => model.autoscale()} />
        <StandardButton
          size="small"
          icon="vki-add"
          title={localise('scale-settings.zoom-in', 'Zoom in')}
          aria-label={localise('scale-settings.zoom-in', 'Zoom in')}
          onClick={() => model.zoomIn()}
        />
      </Buttons>
    </Line>
  );
});

interface InputFieldProps {
  label: string;
  value: string;
  isValid: boolean;
  autoFocus?: boolean;
  suffix?: string;
  onChange(text: string): void;
  onBlur?(): void;
}

/**
 * Holds no text of its own: the field shows what the caller passes back as value. Its content is
 * selected on focus only if autoFocus is set, so that typing replaces the old number.
 */
export function InputField({ label, value, isValid, autoFocus, suffix, onChange, onBlur }: InputFieldProps) {
  const id = useId();
  const theme = useTheme();
  const mark = isValid ? 'vki-tick-small' : 'vki-cross-small';
  return (
    <Field>
      <RowLabel htmlFor={id}>{label}</RowLabel>
      <Input
        id={id}
        autoFocus={autoFocus}
        onFocus={event => autoFocus && event.target.select()}
        value={value}
        $isValid={isValid}
        aria-invalid={!isValid}
        onChange={({ target }) => onChange(target.value)}
        onBlur={onBlur}
      />
      <Mark style={{ color: theme.otherColor(isValid ? 'success' : 'warning') }}>
        <Glyph iconId={mark} />
      </Mark>
      {suffix}
    </Field>
  );
}

const Line = styled.div`
  display: flex;
  align-items: center;
  justify-content: space-between;
`;

const Fields = styled.div`
  display: flex;
  flex-direction: column;
  gap: 6px;
`;

const Field = styled.div`
  display: flex;
  align-items: center;
  gap: 8px;

  & input {
    width: 80px;
  }
`;

const Mark = styled.span`
  display: inline-flex;
  font-size: 14px;
`;

const Buttons = styled.div`
  display: flex;
  gap: 4px;
`;
