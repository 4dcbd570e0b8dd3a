import { readable } from 'libs/color/readable';
import { rgbToCss } from 'libs/color/utility';
import { ClippedName } from 'libs/components/clipped-name';
import { ContextMenu } from 'libs/components/context-menu/context-menu';
import { Icon } from 'libs/components/icon';
import styled, { useTheme } from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { getFontWidth } from './font-fitting';
import { kPadding, kSignalNameBadgePadding } from './readout-constants';
import type { ReadoutFonts, ReadoutModel } from './readout-model';

/** Fills its window with one value. A right click opens the settings. */
export const Readout = observer(function Readout({ model }: { model: ReadoutModel }) {
  const theme = useTheme();
  useEffect(() => {
    model.onResize();
    window.addEventListener('resize', model.onResize);
    return () => window.removeEventListener('resize', model.onResize);
  }, [model]);
  const { signalBadgeIsVisible, data } = model;
  const { value, color, isTrendingUp, trendVisible, signalName } = data;
  useEffect(() => {
    if (signalName) document.title = signalName; // by which the user finds it among the others
  }, [signalName]);
  const fonts = model.calculateFontSize();
  const signalColor = rgbToCss(color);
  // Such as "Δ -0.5". Else it says that there are no data.
  const number = /^(\D*?)(-?)(\d.*)$/.exec(value);
  const [, symbol, sign, digits] = number ?? ['', '', '', value];
  return (
    <Menu items={() => model.compactModeMenuItems}>
      <Container data-testid="readout-container">
        <NumberRow>
          <Value
            data-testid="readout-data"
            style={{ fontSize: fonts.number, color: signalBadgeIsVisible ? undefined : signalColor }}
          >
            {symbol}
            <Sign>{sign && '−'}</Sign>
            {digits}
          </Value>
          {trendVisible && number && (
            <Trend
              iconId={isTrendingUp ? 'vki-dvm-trend-up' : 'vki-dvm-trend-down'}
              color={signalBadgeIsVisible ? signalColor : theme.foreground}
              style={{ fontSize: fonts.trend }}
            />
          )}
        </NumberRow>
        {signalBadgeIsVisible && <SignalBadge model={model} fonts={fonts} />}
      </Container>
    </Menu>
  );
});

const kMaximumUnitPercent = 40;

const SignalBadge = observer(function SignalBadge({ model, fonts }: { model: ReadoutModel; fonts: ReadoutFonts }) {
  const theme = useTheme();
  const { windowWidth, windowHeight, data, nameAndUnitVisible } = model;
  const { signalName, unit, signalNameVisible, unitVisible, color } = data;
  const { badge, isCompact } = fonts;
  const badgeWidth = windowWidth - 2 * kPadding - (isCompact ? 2 * kSignalNameBadgePadding : 0);
  const windowSize = { width: windowWidth, height: windowHeight };
  const ratio = getFontWidth(badge.viewUnitsSize, badge.viewUnits, windowSize, unit) / Math.max(1, badgeWidth);
  const unitPercent = Math.min(kMaximumUnitPercent, ratio * 100);
  const fill = rgbToCss(color);
  const colors = theme.isLight()
    ? { background: readable(fill, theme.otherColor('white')), color: theme.otherColor('white') }
    : { background: fill, color: theme.otherColor('black') };
  return (
    <Badge $isCompact={isCompact} style={{ fontSize: badge.string, ...colors }}>
      {signalNameVisible && (
        <Cut
          data-testid="readout-signal-name"
          data-single={!nameAndUnitVisible || undefined}
          title={signalName}
          style={{ maxWidth: nameAndUnitVisible ? `${100 - unitPercent}%` : '100%' }}
        >
          {/* Its last word often tells it from that of the readout beside it. */}
          <ClippedName name={signalName} others={[signalName.slice(0, signalName.lastIndexOf(' '))]} />
        </Cut>
      )}
      {unitVisible && (
        <Cut
          data-testid="readout-signal-unit"
          data-single={!nameAndUnitVisible || undefined}
          style={{ maxWidth: nameAndUnitVisible ? `${unitPercent}%` : '100%' }}
        >
          {unit}
        </Cut>
      )}
    </Badge>
  );
});

const Menu = styled(ContextMenu)`
  display: block;
  height: 100%;
`;

const Container = styled.main`
  display: grid;
  grid-template-rows: minmax(0, 1fr) auto;
  grid-template-columns: minmax(0, 1fr);
  box-sizing: border-box;
  height: 100%;
  padding: ${kPadding}px;
  overflow: hidden;
  background: ${({ theme }) => theme.background};
  color: ${({ theme }) => theme.foreground};
  user-select: none;
`;

const NumberRow = styled.div`
  display: flex;
  align-items: center;
  justify-content: space-between;
  min-width: 0;
  padding: 0 ${kPadding / 2}px;
`;

const Value = styled.span`
  font-family: UIFontregular, sans-serif;
  line-height: 1;
  white-space: nowrap;
`;

/** It has a place of its own, so that digits stay where they are when it changes. */
const Sign = styled.span`
  display: inline-block;
  width: 0.55em;
`;

/** As bold as the digits beside it. */
const Trend = styled(Icon)`
  margin-left: auto;

  & path {
    stroke-width: 2px;
    vector-effect: none;
  }
`;

const Badge = styled.div<{ $isCompact: boolean }>`
  display: flex;
  align-items: center;
  justify-content: space-between;
  box-sizing: border-box;
  height: 20vh;
  min-height: 20px;
  padding: 0 ${({ $isCompact }) => ($isCompact ? 2 * kSignalNameBadgePadding : 3 * kSignalNameBadgePadding)}px;
  border-radius: 2px;
  font-family: UIFontmedium, sans-serif;
  line-height: 1;
`;

const Cut = styled.span`
  overflow: hidden;
  line-height: 1.25;
  text-overflow: ellipsis;
  white-space: nowrap;
`;
