/** The program's logo, alone or with its name, in colour or in one tone. */
import styled, { keyframes, useTheme } from 'libs/varn-styled-components';
import { kIconDrawings } from './icon-table';

export type LogoType =
  | 'LogoOnlyRGB'
  | 'LogoOnlyMonochrome'
  | 'HorizontalRGB'
  | 'HorizontalMonochrome'
  | 'VerticalRGB'
  | 'VerticalMonochrome';

const kScales = { xs: 0.05, sm: 0.2, md: 0.4, lg: 0.6, xl: 1 };
const kDefaultHighResMarginSizeInPixels = 40;
const kDefaultLogoInternalPadding = 12;

/** Pixels at full resolution. */
export function dimensionsForlogoType(logoType: LogoType): { width: number; height: number } {
  if (logoType.startsWith('LogoOnly')) return { width: 344, height: 344 };
  if (logoType.startsWith('Vertical')) return { width: 524, height: 551 };
  return { width: 560, height: 149 };
}

interface LogoSize {
  size?: keyof typeof kScales;
  logoType?: LogoType;
}

export function determineLogoPixelSize({ size = 'md', logoType = 'LogoOnlyRGB' }: LogoSize) {
  const { width, height } = dimensionsForlogoType(logoType);
  const scaled = (length: number) => Math.floor(length * kScales[size]);
  return { width: scaled(width), height: scaled(height), margin: `${scaled(kDefaultHighResMarginSizeInPixels)}px` };
}

interface TarvixLogoProps extends LogoSize {
  margin?: string;
  backgroundColor?: string;
  borderColor?: string;
  borderRadius?: number;
  fadeIn?: boolean;
}

const pathIn = (source: string): string => [...source.matchAll(/<path d="([^"]+)"/g)].at(-1)?.[1] ?? '';
const kGround = pathIn(kIconDrawings['tarvix-app-icon-6']);
const kTrace = pathIn(kIconDrawings['datawave-1']);

export function TarvixLogo({
  logoType = 'LogoOnlyRGB',
  size,
  margin,
  backgroundColor,
  borderColor,
  borderRadius = 4,
  fadeIn,
}: TarvixLogoProps) {
  const theme = useTheme();
  const { width, height } = dimensionsForlogoType(logoType);
  const drawn = determineLogoPixelSize({ size, logoType });
  const isColored = logoType.endsWith('RGB');
  const ground = isColored ? theme.otherColor(theme.isLight() ? 'accent' : 'accentLow') : theme.textColor(3);
  const trace = isColored ? theme.otherColor('white') : theme.backgroundColor(0);
  const mark = logoType.startsWith('Horizontal') ? height : 344;
  const name = { fontFamily: 'UIFontlight, sans-serif', fill: theme.textColor(4) };

  return (
    <Box
      $fadeIn={fadeIn}
      style={{
        margin: margin ?? drawn.margin,
        padding: backgroundColor ? kDefaultLogoInternalPadding : 0,
        background: backgroundColor ?? borderColor ?? 'transparent',
        border: `1px solid ${borderColor ?? 'transparent'}`,
        borderRadius,
      }}
    >
      <svg
        role="img"
        aria-label="Varnel Tarvix"
        viewBox={`0 0 ${width} ${height}`}
        width={drawn.width}
        height={drawn.height}
      >
        {/* The drawings stand on a field of 24, of which the mark fills 20. */}
        <g transform={`translate(${logoType.startsWith('Vertical') ? 90 : 0}) scale(${mark / 20}) translate(-2 -2)`}>
          <path d={kGround} fill={ground} />
          <g transform="translate(4.8 4.8) scale(0.6)">
            <path
              d={kTrace}
              fill="none"
              stroke={trace}
              strokeWidth="2.6"
              strokeLinecap="round"
              strokeLinejoin="round"
            />
          </g>
        </g>
        {logoType.startsWith('Horizontal') && (
          <text x="178" y="97" fontSize="62" {...name}>
            Varnel Tarvix
          </text>
        )}
        {logoType.startsWith('Vertical') && (
          <text x="262" y="490" fontSize="82" textAnchor="middle" {...name}>
            Varnel Tarvix
          </text>
        )}
      </svg>
    </Box>
  );
}

const appear = keyframes`
  from { opacity: 0; }
`;

const Box = styled.div<{ $fadeIn?: boolean }>`
  display: inline-flex;
  flex: none;
  animation: ${appear} ${({ $fadeIn }) => ($fadeIn ? '600ms' : '0s')} ease-out;
`;
