import { InlineWarning } from 'libs/components/inline-warning';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { type FoundRun, watchRuns } from 'libs/zorbel';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { describeOtherRuns, type Projects } from './other-runs';

/** Where the window shows no project, nothing else tells what goes on, as after a crash. */
export const OtherRunsNotice = observer(function OtherRunsNotice({ projects }: { projects: Projects }) {
  const [runs, setRuns] = useState<readonly FoundRun[]>([]);
  useEffect(() => watchRuns(setRuns), []);
  const messages = describeOtherRuns(runs, projects);
  if (messages.length === 0) return null;
  const wayOn = localise(
    'project-dialog.other-runs',
    'Open the project to see it or to stop it. “Exit” in the File menu ends the recording.',
  );
  return (
    <Notice>
      <InlineWarning
        showWarning
        title={localise('project-dialog.other-runs.title', 'A recording is still running')}
        messages={[...messages, wayOn]}
      />
    </Notice>
  );
});

const Notice = styled.div`
  flex: none;
  padding: 8px 16px;
`;
