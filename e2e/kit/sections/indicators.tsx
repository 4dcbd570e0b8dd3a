import { darkTheme } from 'app/theme/dark-theme';
import { CircularProgressView } from 'libs/components/circular-progress-view';
import Hyperlink from 'libs/components/hyperlink';
import { CircleIcon } from 'libs/components/icon';
import { IconWithBadge } from 'libs/components/icon-with-badge';
import { KeyCombo } from 'libs/components/keycombo';
import { Spinner } from 'libs/components/spinner-new';
import { StatusBarButton, StatusBarButtonTextOnRight, StatusBarIcon } from 'libs/components/status-bar-button';
import { TarvixLogo } from 'libs/components/tarvix-logo';
import { ThemeProvider, useTheme } from 'libs/varn-styled-components';
import { Row } from '../parts';

export const title = 'Badges, busy, progress, keys, links';

export default function Indicators() {
  const theme = useTheme();
  return (
    <>
      <Row>
        <IconWithBadge mainIconId="vki-project-icon" mainIconSize={34} badge={{ badgeTextValue: '3' }} title="Three" />
        <IconWithBadge
          mainIconId="vki-project-icon"
          mainIconSize={56}
          badge={{ badgeIconId: 'vki-upgrade', badgeColor: theme.otherColor('accent') }}
        />
        <IconWithBadge
          mainIconId="vki-project-icon"
          mainIconSize={34}
          badge={{ badgeIconId: 'vki-notfound' }}
          badgePosition="top-right"
          disabled
        />
        <CircleIcon
          iconId="vki-tag-recording"
          baseSize={23}
          backgroundColor={theme.otherColor('accent')}
          contentColor={theme.backgroundColor(3)}
        />
        <Spinner mode="color" />
        <Spinner mode="monochrome" />
        <Spinner />
        <Spinner mode="color" sizeInPixels={48} />
      </Row>
      <Row>
        <CircularProgressView progress={0} size={34} labelPosition="none" />
        <CircularProgressView progress={62} size={34} labelPosition="centerOrRight" labelPrefix="Copying" />
        <CircularProgressView progress={38} size={78} labelPosition="center" />
        <CircularProgressView progress={100} size={78} labelPosition="centerOrBottom" />
        <CircularProgressView progress={40} size={34} labelPosition="bottom" />
      </Row>
      <Row>
        <KeyCombo keyNames={['Ctrl', 'Shift', 'A']} size="small" />
        <KeyCombo keyNames={['F4']} size="medium" />
        <KeyCombo keyNames={['Alt', 'F4']} size="large" disabled />
        <Hyperlink href="https://example.org/">Release notes</Hyperlink>
      </Row>
      <ThemeProvider theme={darkTheme}>
        <div style={{ display: 'flex', height: 22, marginBottom: 12, background: darkTheme.statusBarBackground }}>
          <StatusBarButton>
            <StatusBarIcon iconId="vki-device-connection3" />
            <StatusBarButtonTextOnRight>Simulated Unit</StatusBarButtonTextOnRight>
          </StatusBarButton>
          <StatusBarButton toggledOn>Tasks</StatusBarButton>
          <StatusBarButton disabled>Disabled</StatusBarButton>
        </div>
      </ThemeProvider>
      <Row>
        <TarvixLogo size="sm" margin="0" />
        <TarvixLogo size="sm" logoType="LogoOnlyMonochrome" margin="0" />
        <TarvixLogo size="md" logoType="HorizontalRGB" margin="0" />
        <TarvixLogo size="sm" logoType="VerticalRGB" margin="0" />
      </Row>
    </>
  );
}
