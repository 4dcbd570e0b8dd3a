import type { ScrollDirection } from 'libs/blocks-view/calc-scroll';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { Fragment, type MouseEvent, memo } from 'react';
import { NavigationButton, NavigationIcon, RepeatableNavigationButton } from './repeatable-navigation-button';

interface ZoomButtonsProps {
  /** Of the three that zoom. */
  disabled?: boolean;
  onZoomInClick(event: MouseEvent): void;
  onZoomOutClick(event: MouseEvent): void;
  onZoom100(): void;
  onNavClick(direction: ScrollDirection): void;
  orientation: 'horizontal' | 'vertical';
}

const kNothingToZoom = localise('zoom-buttons.disabled', 'There is nothing to zoom yet');
const kTitles = {
  left: localise('zoom-buttons.left', 'Step left'),
  right: localise('zoom-buttons.right', 'Step right'),
  out: localise('zoom-buttons.out', 'Zoom out'),
  in: localise('zoom-buttons.in', 'Zoom in'),
  one: localise('zoom-buttons.one-to-one', 'One tick per pixel'),
};

/** Stacked ones begin at the bottom. */
export const ZoomButtons = memo(function ZoomButtons(props: ZoomButtonsProps) {
  const { disabled, onNavClick, orientation } = props;
  const zoomButton = (title: string) => ({
    disabled,
    title: disabled ? `${title}. ${kNothingToZoom}` : title,
    'aria-label': title,
  });
  const buttons = [
    <RepeatableNavigationButton key="left" title={kTitles.left} onRepeat={() => onNavClick('left')}>
      <NavigationIcon iconId="vki-navigate-back" />
    </RepeatableNavigationButton>,
    <RepeatableNavigationButton key="right" title={kTitles.right} onRepeat={() => onNavClick('right')}>
      <NavigationIcon iconId="vki-navigate-forward" />
    </RepeatableNavigationButton>,
    <NavigationButton key="out" {...zoomButton(kTitles.out)} onClick={props.onZoomOutClick}>
      <NavigationIcon iconId="vki-math-subtract" />
    </NavigationButton>,
    <NavigationButton key="in" {...zoomButton(kTitles.in)} onClick={props.onZoomInClick}>
      <NavigationIcon iconId="vki-add" />
    </NavigationButton>,
    <NavigationButton key="one" {...zoomButton(kTitles.one)} onClick={() => props.onZoom100()}>
      1 : 1
    </NavigationButton>,
  ];
  return (
    <Buttons $isHorizontal={orientation === 'horizontal'}>
      {buttons.map(button => (
        <Fragment key={button.key}>
          <ThinSeparator />
          {button}
        </Fragment>
      ))}
    </Buttons>
  );
});

const Buttons = styled.div<{ $isHorizontal: boolean }>`
  display: flex;
  flex: none;
  flex-direction: ${({ $isHorizontal }) => ($isHorizontal ? 'row' : 'column-reverse')};
`;

/** None at the border of the chart. */
const ThinSeparator = styled.span`
  flex: 0 0 1px;
  background: ${({ theme }) => theme.chromeBorderColor};

  &:first-child {
    background: transparent;
  }
`;
