/** The cells of a list's rows. */
import { kUIDisabledOpacity } from 'app/theme/theme-interfaces';
import styled, { useTheme } from 'libs/varn-styled-components';
import type { ComponentProps, CSSProperties, MouseEvent, ReactNode } from 'react';
import { ClickableArea } from '../../clickable-area';
import { Glyph } from '../../glyph';
import { Spinner } from '../../spinner-new';
import { Text } from '../../text/text';
import {
  fontCellIconSizeForRowHeight,
  getListGenericCellStyle,
  getListIconCellStyle,
  type IndentType,
  indentInPixelsForIndentType,
  kListButtonCellStyle,
  kListExpansionCellStyle,
  kListTitleSubtitleCellStyle,
  type ListCellStyle,
  type RowHeight,
} from './list-metrics';

export const getListHeaderExpansionIcon = (isExpanded: boolean): string =>
  isExpanded ? 'vki-caret-down' : 'vki-caret-right';

export interface ListCellProps extends ComponentProps<'div'> {
  cellStyle?: ListCellStyle;
  disabled?: boolean;
  indentType?: IndentType;
  /** False keeps the buttons of this cell visible in a row that hides its own. */
  onlyShowButtonsOnHover?: boolean;
}

export function ListCell({
  cellStyle = getListGenericCellStyle(),
  disabled,
  indentType,
  onlyShowButtonsOnHover,
  style,
  ...rest
}: ListCellProps) {
  const { flexDirection, flex, hAlign, vAlign, padding, backgroundColor, minWidth } = cellStyle;
  const isRow = flexDirection === 'row';
  const layout: CSSProperties = {
    flexDirection,
    flex,
    padding,
    backgroundColor,
    minWidth,
    justifyContent: isRow ? hAlign : vAlign,
    alignItems: isRow ? vAlign : hAlign,
    marginLeft: indentInPixelsForIndentType(indentType) || undefined,
    opacity: disabled ? kUIDisabledOpacity : undefined,
  };
  return (
    <Cell
      {...rest}
      data-keeps-buttons={onlyShowButtonsOnHover === false || undefined}
      aria-disabled={disabled || undefined}
      style={{ ...layout, ...style }}
    />
  );
}

const Cell = styled.div`
  display: flex;
  box-sizing: border-box;
  overflow: hidden;

  /* Not even the ring around a focused button may be cut off. */
  &:has(button) {
    overflow: visible;
  }
`;

interface CellIconProps {
  /** The class text of the glyph, as in "vki vki-trash". */
  className?: string;
  fontSizeInPixels?: number;
  color?: string;
}

export const CellIcon = ({ className, fontSizeInPixels, color }: CellIconProps) => (
  <Glyph iconId={className} style={{ fontSize: fontSizeInPixels, color }} />
);

interface ListIconCellProps extends ListCellProps {
  /** Without it the cell keeps its room. */
  iconID?: string;
  showSpinner?: boolean;
  rowHeight?: RowHeight;
  fontSizeInPixels?: number;
}

export function ListIconCell({
  iconID,
  showSpinner,
  color,
  rowHeight = 'normal',
  fontSizeInPixels = fontCellIconSizeForRowHeight(rowHeight),
  ...rest
}: ListIconCellProps) {
  return (
    <ListCell {...rest} cellStyle={getListIconCellStyle(fontSizeInPixels)}>
      {showSpinner ? (
        <Spinner mode="color" sizeInPixels={fontSizeInPixels - 2} />
      ) : (
        <CellIcon className={iconID && `vki ${iconID}`} fontSizeInPixels={fontSizeInPixels} color={color} />
      )}
    </ListCell>
  );
}

interface ListExpansionCellProps {
  isExpanded: boolean;
  onClick?: (event: MouseEvent<HTMLButtonElement>) => void;
  /** Without it the cell keeps its room. */
  showTriangle?: boolean;
  /** What is shown and hidden, for screen readers. */
  ariaLabel?: string;
}

export const ListExpansionCell = ({
  isExpanded,
  onClick,
  showTriangle = true,
  ariaLabel = 'Details',
}: ListExpansionCellProps) => (
  <ListCell cellStyle={kListExpansionCellStyle} onlyShowButtonsOnHover={false}>
    {showTriangle && (
      <ClickableArea showFocus aria-label={ariaLabel} aria-expanded={isExpanded} onClick={onClick}>
        <Triangle iconId={getListHeaderExpansionIcon(isExpanded)} />
      </ClickableArea>
    )}
  </ListCell>
);

const Triangle = styled(Glyph)`
  padding: 3px;
  color: ${({ theme }) => theme.chevron};
  font-size: 14px;
`;

interface ListTitleAndSubtitleCellProps {
  titleText?: string;
  subtitleText?: string;
  titleColor?: string;
  subtitleColor?: string;
  /** For placeholders, such as the name of what has none. */
  titleIsItalisized?: boolean;
  indentType?: IndentType;
  disabled?: boolean;
}

export const ListTitleAndSubtitleCell = ({
  titleText,
  subtitleText,
  titleColor,
  subtitleColor,
  titleIsItalisized,
  indentType,
  disabled,
}: ListTitleAndSubtitleCellProps) => (
  <ListCell
    cellStyle={kListTitleSubtitleCellStyle}
    onlyShowButtonsOnHover={false}
    indentType={indentType}
    disabled={disabled}
  >
    {titleText && (
      <Line customColor={titleColor ?? 'inherit'} italic={titleIsItalisized} forceSingleLine>
        {titleText}
      </Line>
    )}
    {subtitleText && (
      <Line
        relativeSize={-2}
        intent="muted"
        customColor={subtitleColor}
        spaceBefore={titleText ? 4 : 0}
        forceSingleLine
      >
        {subtitleText}
      </Line>
    )}
  </ListCell>
);

const Line = styled(Text)`
  max-width: 100%;
`;

interface ListButtonCellProps {
  /** Usually a `ListButton`. */
  content: ReactNode;
  /** Pixels; then there is no room elsewhere. */
  rightMargin?: number;
  onlyShowButtonsOnHover?: boolean;
  disabled?: boolean;
  className?: string;
}

/** A click in it is not a click on the row. */
export function ListButtonCell({ content, rightMargin, ...rest }: ListButtonCellProps) {
  const theme = useTheme();
  const padding = rightMargin === undefined ? kListButtonCellStyle.padding : `0 ${rightMargin}px 0 0`;
  return (
    <ListCell
      {...rest}
      cellStyle={{ ...kListButtonCellStyle, padding }}
      style={{ color: theme.textColor(2) }}
      onClick={event => event.stopPropagation()}
      onDoubleClick={event => event.stopPropagation()}
    >
      {content}
    </ListCell>
  );
}
