import { Glyph } from 'libs/components/glyph';
import { isQuellan, isTestDevice } from 'libs/device-manager/identify-device';
import styled from 'libs/varn-styled-components';

interface DeviceIconProps {
  modelName: string;
  serial: string;
  showWarning?: boolean;
  className?: string;
}

function getDeviceIconName(modelName: string, serial: string): string {
  if (isQuellan(modelName, serial)) return 'deviceclass-quellan';
  return isTestDevice(modelName) ? 'deviceclass-test2' : 'deviceclass-plugin';
}

/** Tells the family of a device. */
export const DeviceIcon = ({ modelName, serial, showWarning = false, className }: DeviceIconProps) => (
  <Container className={className} $showWarning={showWarning}>
    <Glyph iconId={`vki-${showWarning ? 'warning' : getDeviceIconName(modelName, serial)}`} />
  </Container>
);

const Container = styled.span<{ $showWarning: boolean }>`
  display: inline-flex;
  flex: none;
  color: ${({ theme, $showWarning }) => ($showWarning ? theme.otherColor('warning') : theme.textColor(2))};
  font-size: 16px;
`;
