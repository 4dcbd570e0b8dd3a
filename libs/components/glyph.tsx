/**
 * Draws one icon as if it were a letter: as large as the font size around it and in the colour of the text. The classes
 * "vki" and the icon's id let owners restyle it from outside.
 */
import styled, { css, keyframes } from 'libs/varn-styled-components';
import type { CSSProperties } from 'react';
import { kIconAnimations, kIconCharacters, kIconDrawings } from './icon-table';

const kPrefix = 'vki-';

interface Drawing {
  paths: readonly string[];
  isFilled: boolean;
}

const drawings = new Map<string, Drawing>();

function drawingOf(name: string): Drawing {
  let drawing = drawings.get(name);
  if (!drawing) {
    const source = kIconDrawings[name] ?? kIconDrawings.notfound;
    drawing = {
      // The first path of every file is its empty ground.
      paths: [...source.matchAll(/<path d="([^"]+)"/g)].map(match => match[1]),
      isFilled: !source.includes('stroke-width'),
    };
    drawings.set(name, drawing);
  }
  return drawing;
}

/** The name that is drawn, out of an id that may carry the class of an animation beside it. */
function nameOf(iconId: string): string {
  const names = iconId.split(' ').map(part => (part.startsWith(kPrefix) ? part.slice(kPrefix.length) : part));
  return names.find(name => name && name !== 'vki' && !kIconAnimations.includes(name)) ?? '';
}

export interface GlyphProps {
  /** Such as "vki-trash", or "vki-media-record vki-flash-1hz" for one that blinks. Nothing is drawn without it. */
  iconId?: string;
  className?: string;
  style?: CSSProperties;
}

export function Glyph({ iconId = '', className = '', style }: GlyphProps) {
  const name = nameOf(iconId);
  if (!name) return null;
  const character = kIconCharacters[name];
  const { paths, isFilled } = drawingOf(name);
  return (
    <Drawing
      viewBox="0 0 24 24"
      className={`vki ${iconId} ${className}`}
      style={style}
      aria-hidden
      $isFilled={isFilled}
    >
      {character ? (
        <text x="12" y="17.5" textAnchor="middle" fontSize="20" fill="currentColor" stroke="none">
          {character}
        </text>
      ) : (
        paths.map(path => <path key={path} d={path} vectorEffect="non-scaling-stroke" />)
      )}
    </Drawing>
  );
}

const flash = keyframes`
  0%, 55% { opacity: 1; }
  56%, 100% { opacity: 0.15; }
`;
const spin = keyframes`
  to { transform: rotate(360deg); }
`;
const pulse = keyframes`
  50% { opacity: 0.4; }
`;

const animations = css`
  &.vki-flash-1hz {
    animation: ${flash} 1s linear infinite;
  }
  &.vki-spin {
    animation: ${spin} 1s linear infinite;
  }
  &.vki-pulse {
    animation: ${pulse} 2s ease-in-out infinite;
  }
`;

const Drawing = styled.svg<{ $isFilled: boolean }>`
  display: block;
  flex: none;
  width: 1em;
  height: 1em;
  overflow: visible;
  fill: ${({ $isFilled }) => ($isFilled ? 'currentColor' : 'none')};
  stroke: ${({ $isFilled }) => ($isFilled ? 'none' : 'currentColor')};
  stroke-width: 1.3px;
  stroke-linecap: round;
  stroke-linejoin: round;
  ${animations}
`;
