import { Icon } from 'libs/components/icon';
import { StyledText } from 'libs/components/text/styled-text';
import { localise } from 'libs/localisation/localise';
import styled, { useTheme } from 'libs/varn-styled-components';
import { DriveType } from 'libs/zorbel';

const kKey = 'project-properties.renderStorageWarning';

function describeStorage(driveType: DriveType): string | undefined {
  switch (driveType) {
    case DriveType.kExternalDrive:
      return localise(
        `${kKey}.external-storage-description`,
        'It looks like this project is located on a removable drive or device (e.g. a USB stick).',
      );
    case DriveType.kNetworkDrive:
      return localise(
        `${kKey}.network-storage-description`,
        'It looks like this project is located on a network drive.',
      );
    default:
      return undefined;
  }
}

/** For a project that does not lie on a drive of this computer. */
export function StorageWarning({ driveType }: { driveType: DriveType }) {
  const theme = useTheme();
  if (driveType === DriveType.kInternalDrive) return null;
  const description = describeStorage(driveType);
  const name = description
    ? localise(`${kKey}.external-storage`, 'External storage detected.')
    : localise(`${kKey}.unknown-storage`, 'Unknown underlying storage.');
  return (
    <div>
      <StyledText styleName="Paragraph" title={description} overrides={{ relativeSize: -1, intent: 'warning' }}>
        <Sign iconId="vki-info-inverse" size={14} color={theme.otherColor('warning')} />
        {name}
      </StyledText>
      <StyledText styleName="Paragraph" title={description} overrides={{ relativeSize: -1 }}>
        {localise(
          `${kKey}.storage-recommendation`,
          'For data collection or analysis, we strongly recommend keeping projects on an internal drive on this computer. Sampling will still be possible on external storage, but is not officially supported.',
        )}
      </StyledText>
    </div>
  );
}

const Sign = styled(Icon)`
  margin-right: 4px;
  vertical-align: -2px;
`;
