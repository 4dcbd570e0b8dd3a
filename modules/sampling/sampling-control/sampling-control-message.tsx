/*
 * Puts a hint above the annotations list that annotations can be added while sampling, and makes
 * the hint a button for the sampling control window. The component is registered as a message of
 * that list and decides on each render whether to show itself. It watches the window, the active
 * recording and the record mode, so it comes and goes as sampling starts and stops.
 */
import { RecordMode } from 'engine/protocol/enums';
import { ClickableArea } from 'libs/components/clickable-area';
import { Icon } from 'libs/components/icon';
import { textInk } from 'libs/components/readable-colors';
import { is } from 'libs/factory/index';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import { getActiveRecording } from 'libs/varn-recordings/active-recording';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { IAnnotationsListMessage } from 'services/annotation/annotation-interfaces';
import { getSamplingControlWindow } from './sampling-control-access';

const title = localise('sampling-control-message.title', 'Open or close the sampling control window');

/** Stands above the list of annotations while they can be added faster than there. */
const Message = observer(function SamplingControlMessage() {
  const recording = getActiveRecording(getProject());
  const window = getSamplingControlWindow();
  // Three things must hold: the project has the window, the active recording is sampling, and the
  // device manager is in record mode. Sampling in a different mode shows no hint.
  if (!window || !recording?.isSampling || recording.deviceManager.recordMode !== RecordMode.kRecord) return null;
  return (
    <Line showFocus title={title} aria-label={title} {...window.buttonProps}>
      <Icon iconId="vki-sampling-control" />
      <span>
        {localise(
          'sampling-control-message.button.label',
          'Annotations can be added while sampling by pressing F4 or using Sampling Control.',
        )}
      </span>
    </Line>
  );
});

/** The whole sentence is to be read, so it may take two lines. */
const Line = styled(ClickableArea)`
  display: flex;
  flex: none;
  align-items: center;
  gap: 8px;
  padding: 2px 4px;
  border-radius: 4px;
  color: ${({ theme }) => textInk(theme, theme.otherColor('accentHigh'))};
  line-height: 1.35;
`;

/**
 * Registration happens when this module loads, so it must be imported somewhere for the message to
 * appear.
 */
@is(IAnnotationsListMessage)
export class SamplingControlMessage {
  readonly priority = 1;
  readonly Component = Message;
}
