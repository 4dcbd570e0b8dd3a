/**
 * What is recorded into projects that are not open, as after a crash of the window: it can only be stopped in its project, and
 * ends with the program.
 */
import { promptClose } from 'libs/busy';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getProjectNameFromPath, getRecordingsFolderPath } from 'libs/varn-projects/projects-util';
import { kWindowRequests } from 'libs/window-manager/window-requests';
import { type FoundRun, findRuns, watchRuns } from 'libs/zorbel';
import { settle } from 'libs/zorbel/settle';
import { DateTime } from 'luxon';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import type { ProjectManager } from './project-manager';

/** Milliseconds for the engine, which may have stopped answering. */
const kPatience = 5000;

export type Projects = Pick<ProjectManager, 'openProjectInfo' | 'recentProjects'>;

export function withoutOpenProject(runs: readonly FoundRun[], { openProjectInfo }: Projects): readonly FoundRun[] {
  const open = openProjectInfo && getRecordingsFolderPath(openProjectInfo.fullPath);
  return runs.filter(({ file }) => getPath().dirname(file) !== open);
}

export function describeRun({ file, endUtc, isStimulating }: FoundRun, { recentProjects }: Projects): string {
  const { basename, dirname, extname } = getPath();
  const project = recentProjects.projectPaths.paths.findLast(path => getRecordingsFolderPath(path) === dirname(file));
  const names = [
    basename(file, extname(file)),
    project ? getProjectNameFromPath(project) : basename(dirname(dirname(file))),
  ];
  const recording =
    endUtc === null
      ? localise('other-runs.recording', '“${0}” of the project “${1}” is being recorded.', ...names)
      : localise(
          'other-runs.recording-until',
          '“${0}” of the project “${1}” is being recorded until ${2}.',
          ...names,
          DateTime.fromMillis(endUtc).toFormat('yyyy-MM-dd HH:mm:ss'),
        );
  return isStimulating
    ? `${recording} ${localise('other-runs.stimulating', 'It stimulates until another project is opened.')}`
    : recording;
}

/** The computer stays awake for every recording, whether or not its project is open. */
export function stayAwakeForRuns(): void {
  const { kBlockPowerSaveMode, kUnblockPowerSaveMode } = kWindowRequests;
  watchRuns(runs => getShell().messages.send(runs.length > 0 ? kBlockPowerSaveMode : kUnblockPowerSaveMode, 'engine'));
}

/** None when the engine does not answer: nothing is recorded any more then. */
async function findRunsNow(): Promise<readonly FoundRun[]> {
  const silence = new Promise<undefined>(resolve => setTimeout(resolve, kPatience));
  const found = await Promise.race([settle(findRuns).catch(() => undefined), silence]);
  return found?.runs ?? [];
}

/** Its files are open then, perhaps in a thread that opens none for the project of the window. */
export async function isBeingRecorded(project: Path): Promise<boolean> {
  const folder = getRecordingsFolderPath(project);
  return (await findRunsNow()).some(({ file }) => getPath().dirname(file) === folder);
}

/** True when the program may end. */
export async function confirmEndOfOtherRuns(projects: Projects): Promise<boolean> {
  const others = withoutOpenProject(await findRunsNow(), projects);
  if (others.length === 0) return true;
  return promptClose({
    message: others.map(run => describeRun(run, projects)).join('\n'),
    detail: localise('other-runs.closing', 'Closing Varnel Tarvix ends the recording.'),
  });
}
