/*
 * Shows the value of a selection beside it, with two buttons that hand it over as a point of a
 * unit conversion. It appears only for lanes that support this and currently have something to
 * show. The box is placed relative to the selection's own element, while an offset worked out in
 * pixels of the lanes area pulls it back inside when there is little room.
 */
import { ControlColumn, ControlColumnBetweenGroupSpacer, ControlColumnGroup } from 'libs/components/control-column';
import { ControlRow, ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import PopupArrow from 'libs/components/popup-arrow';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { Channels } from '../channels';

/** With the space at both sides, in which the arrow stands. */
const kPopupWidth = 196;
/**
 * Part of the popup's width on both sides: 196 pixels leave 176 for the box itself.
 */
const kOffsetX = 10;
const kArrowOffsetY = 24;

const kSetPoint1 = localise('selection-popup.set-point-1', 'Set point 1');
const kSetPoint2 = localise('selection-popup.set-point-2', 'Set point 2');

/** The value of the selection as a point of a unit conversion. */
interface UnitConversionPopup {
  /** Empty until it is calculated. */
  readonly value: string;
  onSetPoint1(): void;
  onSetPoint2(): void;
}

interface SetsUnitsFromSelection {
  /**
   * May be absent even on lanes that support conversion; nothing is drawn then.
   */
  readonly unitConversionPopup?: UnitConversionPopup | undefined;
  setUnitConversionCallbacks(callbacks: object): void;
}

/**
 * Tells such lanes by the callback setter alone, so a match does not mean that there is a popup to
 * show.
 */
export const hasSetUnitFromSelectionPopup = <Lanes extends object>(
  channels: Lanes,
): channels is Lanes & SetsUnitsFromSelection =>
  typeof (channels as Partial<SetsUnitsFromSelection>).setUnitConversionCallbacks === 'function';

interface PopupPlace {
  channels: Pick<Channels, 'widthPixels'>;
  /** The popup stands right of the selection. */
  alignRight: boolean;
  /** In pixels of the lanes area. */
  selectionLeft: number;
  selectionRight: number;
}

/** How far the popup is moved towards the selection and over it, so that it stays within the lanes. */
export const limitOffsetToBeVisible = ({
  channels: { widthPixels },
  alignRight,
  selectionLeft,
  selectionRight,
}: PopupPlace): number =>
  alignRight
    ? Math.max(0, kPopupWidth + selectionRight - widthPixels - kOffsetX)
    : Math.max(kOffsetX, kPopupWidth + kOffsetX - selectionLeft);

export const SelectionUnitConversionPopup = observer(function SelectionUnitConversionPopup(props: PopupPlace) {
  const { channels: lanes, alignRight } = props;
  const theme = useTheme();
  const popup = hasSetUnitFromSelectionPopup(lanes) ? lanes.unitConversionPopup : undefined;
  if (!popup) return null;
  const offset = limitOffsetToBeVisible(props);
  // 100% is the width of the selection, so the box starts from its far edge. Right of a selection
  // that ends at 950 in lanes of 1000, the offset is 136: the box begins 126 pixels before that
  // edge, at 824, and ends at 1000. Left of one that begins at 50, the offset is 156, and the box
  // spans 10 to 186. These numbers leave out the selection's border.
  const place = alignRight
    ? { left: `calc(100% + ${kOffsetX - offset}px)` }
    : { right: `calc(100% + ${2 * kOffsetX - offset}px)` };
  return (
    <>
      <Box style={place}>
        <ControlColumnGroup>{popup.value}</ControlColumnGroup>
        <ControlColumnBetweenGroupSpacer />
        <ControlRow>
          <StandardButton size="small" text={kSetPoint1} title={kSetPoint1} onClick={() => popup.onSetPoint1()} />
          <ControlRowBetweenItemSpacer />
          <StandardButton size="small" text={kSetPoint2} title={kSetPoint2} onClick={() => popup.onSetPoint2()} />
        </ControlRow>
      </Box>
      <PopupArrow
        small
        direction={alignRight ? 'left' : 'right'}
        offsetY={kArrowOffsetY}
        color={theme.popupBackground}
      />
    </>
  );
});

/**
 * The selection's container lets pointer events through, so the box has to take them back for its
 * buttons to work.
 */
const Box = styled(ControlColumn)`
  position: absolute;
  top: 0;
  z-index: 1;
  box-sizing: border-box;
  width: ${kPopupWidth - 2 * kOffsetX}px;
  margin: 0;
  padding: 8px;
  border: 1px solid ${({ theme }) => theme.chromeBorderColor};
  border-radius: ${({ theme }) => theme.popupBorderRadius};
  background: ${({ theme }) => theme.popupBackground};
  box-shadow: ${({ theme }) => theme.dimmestShadow};
  pointer-events: auto;
`;
