/** The small head of the delta reference, by which it is dragged. */
import { getButtonActiveCSS, getButtonHoverCSS } from 'libs/components/base-button';
import { Glyph } from 'libs/components/glyph';
import { draggable } from 'libs/components/hoc/draggable';
import styled, { css } from 'libs/varn-styled-components';
import type { HTMLAttributes } from 'react';

/** In pixels. */
export const kDeltaHeaderWidth = 16;
export const kDeltaHeaderHeight = 14;
/**
 * Larger than the 14 pixels of the head, so SymbolBox fixes its height and line height to keep the
 * glyph from stretching it.
 */
const kSymbolSize = 17;
const kZIndexOfHead = 5000;

const headCss = css`
  width: ${kDeltaHeaderWidth}px;
  height: ${kDeltaHeaderHeight}px;
  margin: 0;
  padding: 0;
  border: 0;
  border-radius: 3px;
  background: transparent;
  color: ${({ theme }) => theme.otherColor('accent')};
`;

/**
 * The explicit type keeps a click from submitting a form around it. Being absolutely placed, it
 * needs left and top from whoever renders it.
 */
const HeadButton = styled.button.attrs({ type: 'button' })`
  ${headCss}
  position: absolute;
  z-index: ${kZIndexOfHead};
  cursor: pointer;

  &:hover:enabled {
    ${({ theme }) => getButtonHoverCSS(theme.isLight())}
  }
  &:active:enabled {
    ${({ theme }) => getButtonActiveCSS(theme.isLight())}
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    box-shadow: 0 0 4px 1px ${({ theme }) => theme.otherColor('focus')};
  }
`;

type HeadProps = HTMLAttributes<HTMLButtonElement> & { item: unknown };

/**
 * The item is taken out of the props because the rest is spread onto a DOM button, where an object
 * would end up as a meaningless attribute.
 */
export const DeltaHead = draggable()(({ item: _item, ...rest }: HeadProps) => <HeadButton {...rest} />);

export const DeltaSymbol = () => (
  <SymbolBox>
    <Glyph iconId="vki-delta" />
  </SymbolBox>
);

/** The head where it only says that there is a delta reference. */
export const DeltaDeployed = (props: HTMLAttributes<HTMLButtonElement>) => (
  <StaticHead {...props}>
    <DeltaSymbol />
  </StaticHead>
);

/**
 * Static placement lets it flow with its surroundings, where left and top have no effect. It may
 * stand below DeltaDeployed, which reads it when rendered and not when the module loads.
 */
const StaticHead = styled(HeadButton)`
  position: static;
  color: ${({ theme }) => theme.uiColor(4)};
`;

const SymbolBox = styled.span`
  display: flex;
  align-items: center;
  justify-content: center;
  height: ${kDeltaHeaderHeight}px;
  font-size: ${kSymbolSize}px;
  line-height: ${kDeltaHeaderHeight}px;
`;
