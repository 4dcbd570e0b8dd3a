/** An icon with a small round badge in one of its right corners. */
import styled, { useTheme } from 'libs/varn-styled-components';
import { ElementStack } from './element-stack';
import { Glyph } from './glyph';
import { Icon } from './icon';
import { fillUnderWhite } from './readable-colors';
import { Text } from './text/text';

/**
 * Also the diameter of an IconBadge drawn on its own without a size.
 */
const kMinimumBadgeSize = 13;
const kDefaultBadgeTextRelativeSize = -1;

export interface Badge {
  badgeIconId?: string;
  /** One character, for a badge without an icon. */
  badgeTextValue?: string;
  /** Diameter in pixels. */
  badgeSize?: number;
  /** The theme's danger colour when absent. */
  badgeColor?: string;
}

/**
 * An icon id wins over a text: with both given, only the glyph is drawn. The disc's font size
 * stays two pixels below its diameter, so the default of 13 gives 11.
 */
export function IconBadge({ badgeIconId, badgeTextValue, badgeSize = kMinimumBadgeSize, badgeColor }: Badge) {
  const theme = useTheme();
  return (
    <Disc
      style={{
        width: badgeSize,
        height: badgeSize,
        background: fillUnderWhite(theme, badgeColor ?? theme.otherColor('danger')),
        fontSize: badgeSize - 2,
      }}
    >
      {badgeIconId ? (
        <Glyph iconId={badgeIconId} />
      ) : (
        <Text intent="white" weight="bold" relativeSize={kDefaultBadgeTextRelativeSize}>
          {badgeTextValue}
        </Text>
      )}
    </Disc>
  );
}

/**
 * Content larger than the circle is cut off at its edge instead of spilling over the main icon.
 */
const Disc = styled.span`
  display: flex;
  align-items: center;
  justify-content: center;
  overflow: hidden;
  border-radius: 50%;
  color: #fff;
`;

interface IconWithBadgeProps {
  mainIconId: string;
  mainIconColor?: string;
  /** Pixels. */
  mainIconSize: number;
  badge: Badge;
  badgePosition?: 'bottom-right' | 'top-right';
  title?: string;
  disabled?: boolean;
}

export function IconWithBadge({
  mainIconId,
  mainIconColor,
  mainIconSize,
  badge,
  badgePosition = 'bottom-right',
  title,
  disabled,
}: IconWithBadgeProps) {
  // A size given in the badge is taken as it is, even below 13. Otherwise 56 gives 18.48, cut to
  // 18, while 30 gives 9 and is raised to 13.
  const badgeSize = badge.badgeSize ?? Math.max(kMinimumBadgeSize, Math.floor(mainIconSize * 0.33));
  const vAlign = badgePosition === 'bottom-right' ? 'flex-end' : 'flex-start';
  // The title goes to the stack and not to the Icon, which therefore marks itself aria-hidden. The
  // computed size follows the spread, so it replaces an absent badgeSize.
  return (
    <ElementStack
      title={title}
      disabled={disabled}
      elements={[
        { content: <Icon iconId={mainIconId} size={mainIconSize} color={mainIconColor} /> },
        { content: <IconBadge {...badge} badgeSize={badgeSize} />, position: { hAlign: 'flex-end', vAlign } },
      ]}
    />
  );
}
