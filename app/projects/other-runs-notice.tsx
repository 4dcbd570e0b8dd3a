/** Where the window shows no project, nothing else tells what goes on, as after a crash, or stops a stimulus. */
import { SecondaryActionButton } from 'libs/components/action-buttons';
import { kActsAtPress } from 'libs/components/acts-at-press';
import { InlineWarning } from 'libs/components/inline-warning';
import { localise } from 'libs/localisation/localise';
import styled from 'libs/varn-styled-components';
import { type FoundRun, stopUnshownStimuli, watchRuns } from 'libs/zorbel';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { describeRun, type Projects, withoutOpenProject } from './other-runs';

function useRuns(): readonly FoundRun[] {
  const [runs, setRuns] = useState<readonly FoundRun[]>([]);
  useEffect(() => watchRuns(setRuns), []);
  return runs;
}

export const OtherRunsNotice = observer(function OtherRunsNotice({ projects }: { projects: Projects }) {
  const runs = withoutOpenProject(useRuns(), projects);
  if (runs.length === 0) return null;
  const wayOn = localise(
    'project-dialog.other-runs',
    'Open the project to see it or to stop it. “Exit” in the File menu ends the recording.',
  );
  return (
    <Notice>
      <InlineWarning
        showWarning
        title={localise('project-dialog.other-runs.title', 'A recording is still running')}
        messages={[...runs.map(run => describeRun(run, projects)), wayOn]}
      />
      <StopStimuli runs={runs} />
    </Notice>
  );
});

/** While a project is on its way, which may take as long as its drive wants. */
export const StopUnshownStimuli = () => <StopStimuli runs={useRuns()} />;

const StopStimuli = ({ runs }: { runs: readonly FoundRun[] }) =>
  runs.some(({ isStimulating }) => isStimulating) && (
    <SecondaryActionButton
      {...kActsAtPress}
      intent="destructive"
      text={localise('other-runs.stop-stimuli', 'Stop stimulus output')}
      title={localise('other-runs.stop-stimuli.title', 'Stop all stimuli. The recording goes on.')}
      onClick={() => stopUnshownStimuli([], () => {})}
    />
  );

const Notice = styled.div`
  display: flex;
  flex: none;
  align-items: center;
  justify-content: space-between;
  gap: 16px;
  padding: 8px 16px;
`;
