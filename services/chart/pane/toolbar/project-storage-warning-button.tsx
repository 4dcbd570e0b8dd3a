/*
 * Warns in the toolbar when the open project is on a drive that is not known to be internal. The
 * button opens a popover whose text depends on the type of the drive, and closing that popover
 * marks the warning as acknowledged on the project. The mark is observable state of the project
 * and not of the component, so the button loses its warning colours at once and keeps them off
 * when it is mounted again.
 */
import { DriveType } from 'engine/protocol/enums';
import { ControlRowBetweenItemSpacer } from 'libs/components/control-row';
import { PopoverWithOptions } from 'libs/components/popover-with-options';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import { getProject } from 'libs/varn-project/project-access';
import styled, { useTheme } from 'libs/varn-styled-components';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';

const kMessage = 'storage-warning-button.message';
const kPopoverWidth = 300;

/**
 * A type without a case adds no sentence of its own, which leaves just the recommendation in the
 * first message. The button is not rendered for an internal drive, so its popover does not get
 * there with that type.
 */
function describeDrive(driveType: DriveType): string {
  switch (driveType) {
    case DriveType.kExternalDrive:
      return localise(
        `${kMessage}.external-drive`,
        'It looks like this project is located on a removable drive or device (e.g. a USB stick).',
      );
    case DriveType.kNetworkDrive:
      return localise(`${kMessage}.network-drive`, 'It looks like this project is located on a network drive.');
    case DriveType.kUnknownDrive:
      return localise(`${kMessage}.unknown-drive`, 'Could not determine the underlying storage type for this project.');
    default:
      return '';
  }
}

/**
 * The type of the drive changes only the first message, which joins its description to the
 * recommendation. The second is the same for each type.
 */
export const generateWarningMessages = (driveType: DriveType): [string, string] => [
  `${describeDrive(driveType)} ${localise(
    `${kMessage}.recommendation`,
    'For data collection or analysis, we strongly recommend keeping projects on an internal drive on this computer.',
  )}`,
  localise(
    `${kMessage}.sampling-unsupported`,
    'Sampling will still be possible on external storage, but is not officially supported.',
  ),
];

const kHelp = (
  <HelpContent
    title="External Storage"
    content={[{ icon: 'click', content: 'Click to read why the project should be on an internal drive.' }]}
  />
);

/** There while the open project is not known to be on an internal drive. It stands out until the user has read it. */
export const ProjectStorageWarningButton = observer(function ProjectStorageWarningButton() {
  // The hooks stand before the early return, since React needs the same hooks in the same order at
  // each render.
  const theme = useTheme();
  const [isOpen, setIsOpen] = useState(false);
  const project = getProject();
  // An unknown drive is warned of too, as only the internal type is let through.
  if (!project || project.driveType === DriveType.kInternalDrive) return null;
  // Runs for the popover's own close and for a second click on the button. Opening alone
  // acknowledges nothing.
  const close = () => {
    runInAction(() => {
      project.storageWarningAcknowledged = true;
    });
    setIsOpen(false);
  };
  // Spreading an empty object leaves the button with its default colours.
  const colors = project.storageWarningAcknowledged
    ? {}
    : { backgroundColor: theme.otherColor('warningBackground'), iconColor: theme.otherColor('white') };
  return (
    <>
      <ControlRowBetweenItemSpacer />
      <Place {...hoverHelp(kHelp)}>
        <StandardButton
          {...colors}
          title={localise('storage-warning-button.button.title', 'External storage detected')}
          icon="vki-info-inverse"
          onClick={() => (isOpen ? close() : setIsOpen(true))}
        />
        {isOpen && <StorageWarningPopoverContent driveType={project.driveType} onClose={close} />}
      </Place>
    </>
  );
});

export const StorageWarningPopoverContent = ({ driveType, onClose }: { driveType: DriveType; onClose(): void }) => (
  <PopoverWithOptions
    id="storage-warning-popover"
    appearFrom="bottom"
    width={kPopoverWidth}
    showCloseButton
    title={localise('storage-warning-popover.title', 'External storage detected')}
    messages={generateWarningMessages(driveType)}
    onClose={onClose}
  />
);

const Place = styled.span`
  display: inline-flex;
`;
