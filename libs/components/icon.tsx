/** An icon of its own among other content, plain or on a disc. */
import styled from 'libs/varn-styled-components';
import type { CSSProperties, HTMLAttributes } from 'react';
import { Glyph } from './glyph';

const kNamedSizes = { small: 14, medium: 18, large: 26 };
export type IconSize = number | keyof typeof kNamedSizes;

export interface IconProps extends Omit<HTMLAttributes<HTMLSpanElement>, 'color' | 'title'> {
  iconId: string;
  /** Pixels. 16 when absent. */
  size?: IconSize;
  /** The colour of the text around it when absent. */
  color?: string;
  padding?: string | number;
  title?: string;
}

export function Icon({ iconId, size = 16, color, padding, title, style, ...rest }: IconProps) {
  const fontSize = typeof size === 'number' ? size : kNamedSizes[size];
  return (
    <Box {...rest} {...named(title)} style={{ fontSize, color, padding, ...style }}>
      <Glyph iconId={iconId} />
    </Box>
  );
}

/** With a hover text an icon is read aloud; without one it only decorates. */
const named = (title: string | undefined) =>
  title ? { title, role: 'img', 'aria-label': title } : { 'aria-hidden': true as const };

const Box = styled.span`
  display: inline-flex;
  flex: none;
  vertical-align: middle;
  line-height: 1;
`;

interface CircleIconProps {
  iconId: string;
  /** Diameter in pixels. */
  baseSize: number;
  backgroundColor: string;
  contentColor: string;
  title?: string;
  className?: string;
  style?: CSSProperties;
}

/** The glyph takes six tenths of the disc. */
export function CircleIcon({
  iconId,
  baseSize,
  backgroundColor,
  contentColor,
  title,
  className,
  style,
}: CircleIconProps) {
  return (
    <Disc
      {...named(title)}
      className={className}
      style={{
        width: baseSize,
        height: baseSize,
        fontSize: Math.round(baseSize * 0.6),
        background: backgroundColor,
        color: contentColor,
        ...style,
      }}
    >
      <Glyph iconId={iconId} />
    </Disc>
  );
}

const Disc = styled.span`
  display: inline-flex;
  flex: none;
  align-items: center;
  justify-content: center;
  border-radius: 50%;
`;
