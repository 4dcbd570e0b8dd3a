import { EmptyPageStep } from 'libs/components/empty-page';
import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import { getProject } from 'libs/varn-project/project-access';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { showOpenFileDialog } from 'services/files/import-dialog';

/** For those who look at a recording without data and have others. */
export const OpenRecordingStep = () => (
  <EmptyPageStep
    icon="vki-export-generic"
    title={localise('export-import-recording-service.open', 'Or open what you have')}
    text={localise(
      'export-import-recording-service.open.text',
      'Recordings, settings and project packs can also be dropped onto this window.',
    )}
  >
    <StandardButton
      text={localise('export-import-recording-service.open.button', 'Import Recording...')}
      onClick={() => void showOpenFileDialog(queryFullProject(getProject()))}
    />
  </EmptyPageStep>
);
