import { StandardButton } from 'libs/components/standard-buttons';
import { localise } from 'libs/localisation/localise';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { copySelectionToClipboard } from './table-view-copy-utils';

/** At the foot of the panels on parts of the table. `copyTarget` names what is copied. */
export function CopySelectionButton({ project, copyTarget }: { project: FullProject; copyTarget: string }) {
  const text = localise('table-view-copy-utils.copybutton.text', 'Copy selected ${0}', copyTarget);
  return (
    <StandardButton
      icon="vki-copy"
      text={text}
      title={text}
      aria-label="Copy selection"
      onClick={() => void copySelectionToClipboard(project)}
    />
  );
}
