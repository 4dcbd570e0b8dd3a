import { ControlRow, ControlRowFlexibleSpacer } from 'libs/components/control-row';
import { StandardButton, type StandardButtonProps } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import type { ImportProjectViewModel } from '../import-project-view-model';

interface ModelProps {
  model: ImportProjectViewModel;
}

/** Wider for a longer text. */
const kButtonWidth = { minWidth: 100 };

export const CentredButton = (props: StandardButtonProps) => (
  <ControlRow>
    <ControlRowFlexibleSpacer />
    <StandardButton {...props} />
    <ControlRowFlexibleSpacer />
  </ControlRow>
);

export const StartImportButton = ({ model }: ModelProps) => (
  <CentredButton
    autoFocus
    style={kButtonWidth}
    intent="info"
    text={localise('import-modals-buttons.start-import', 'Import project')}
    onClick={() => model.startImport()}
  />
);

export const CancelImportButton = ({ model }: ModelProps) => (
  <CentredButton
    style={kButtonWidth}
    text={localise('import-modals-buttons.cancel-import', 'Cancel')}
    onClick={() => void model.dismiss()}
  />
);

export const CancelTaskButton = ({ model }: ModelProps) => (
  <CentredButton
    text={localise('import-modals-buttons.cancel-task', 'Cancel')}
    onClick={() => model.importTask?.tryCancel()}
  />
);

interface DismissFinishedTaskButtonProps extends ModelProps {
  text?: string;
  afterDismiss?: () => Promise<unknown>;
}

export const DismissFinishedTaskButton = ({
  model,
  text = localise('import-modals-buttons.continue', 'Continue'),
  afterDismiss,
}: DismissFinishedTaskButtonProps) => (
  <CentredButton autoFocus text={text} onClick={() => void model.dismiss(afterDismiss)} />
);
