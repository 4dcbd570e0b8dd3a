/** One tag as a chip. It also serves as a badge beside other names. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { CloseButton } from '../close-button';
import { Glyph } from '../glyph';
import { Text } from '../text/text';

/** Pixels, but for the text size, which is relative to the standard size. */
export const kTagConstants = {
  xsmall: { iconSize: 13, relativeTextSize: -3, height: 15 },
  small: { iconSize: 13, relativeTextSize: -2, height: 17 },
  standard: { iconSize: 15, relativeTextSize: -1, height: 19 },
};
const kMaxTagTextWidthInPixels = 120;

export interface TagComponentProps {
  name?: string;
  icon?: string;
  iconColor?: string;
  textColor?: string;
  backgroundColor?: string;
  tagSize?: keyof typeof kTagConstants;
  /** Without the button that removes it. */
  readonly?: boolean;
  title?: string;
  /** So that chips in rows do not touch. */
  addMargins?: boolean;
  onDelete?: () => void;
}

export function TagComponent(props: TagComponentProps) {
  const { name, icon, tagSize = 'standard', readonly, addMargins } = props;
  const theme = useTheme();
  const { iconSize, relativeTextSize, height } = kTagConstants[tagSize];
  const label = props.title || name || 'Tag';
  return (
    <Chip
      role="group"
      aria-label={label}
      title={label}
      style={{
        height,
        margin: addMargins ? '0 3px 2px 0' : undefined,
        background: props.backgroundColor ?? theme.backgroundColor(7),
      }}
    >
      {icon && (
        <Glyph iconId={icon} style={{ fontSize: iconSize, color: props.iconColor ?? theme.otherColor('accentHigh') }} />
      )}
      {name && (
        <Text
          relativeSize={relativeTextSize}
          customColor={props.textColor ?? theme.textColor(2)}
          maxElementWidth={kMaxTagTextWidthInPixels}
          forceSingleLine
        >
          {name}
        </Text>
      )}
      {!readonly && (
        <RemoveButton
          size="xsmall"
          title="Click to remove tag"
          aria-label={name ? `Remove tag ${name}` : 'Remove tag'}
          onClick={props.onDelete}
        />
      )}
    </Chip>
  );
}

const Chip = styled.span`
  display: inline-flex;
  flex: none;
  align-items: center;
  gap: 4px;
  box-sizing: border-box;
  max-width: 100%;
  padding: 0 7px;
  border: 1px solid ${({ theme }) => theme.uiColor(0)};
  border-radius: ${({ theme }) => theme.tagBorderRadius};
`;

const RemoveButton = styled(CloseButton)`
  margin-right: -5px;
  padding: 1px;
`;
