/*
 * Builds a large project in a test window and times its life cycle. Five rounds save, close and
 * reopen it, each with a new WorkspaceProject on the same path; then unsaved actions are added and
 * the page is reloaded without closing, so that the next init has to recover them. Each reopened
 * project is checked before its figure can be reported.
 */
import { openMainWindow } from 'app/projects/testing/main-window';
import type { NotesRecordings } from 'app/projects/testing/notes-recordings';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { SysTimeMode } from 'engine/objects/zorbel';
import { startEngine } from 'engine/testing/start-engine';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { gZorbelResourceTracker } from 'libs/zorbel/zorbel-resource-tracking';
import { getHost } from 'shell/host/current-host';
import { type Figure, median } from './figure';

const kRecordings = 100;
const kActions = 2000;
const kGroups = 50;
const kRuns = 5;
/** The snapshot of a recording with 16 signals is as long. */
const kRecordingSize = 40_000;

/** A project with its recordings and a long history: opened, saved with every recording's snapshot, and opened after a kill. */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine();
  openMainWindow();
  const path = makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study');
  let current = new WorkspaceProject(path, true);
  await current.init(async project => {
    while (project.recordings.recordingHolders.length < kRecordings) await project.createSession();
  });
  const [project, history] = [current.projectModel, current.actionsHistory];
  if (!project || !history) throw new Error('The project was not made');
  // Padding each title to 40,000 characters gives 100 recordings some 4 million characters to
  // save.
  for (const recording of (project.recordings as NotesRecordings).openedRecordings) {
    recording.title = 'x'.repeat(kRecordingSize);
  }
  for (let i = 0; i < kGroups; i++) project.groups.uaCreateGroup({ name: `Group ${i}`, showProperties: false });
  // Continues from kGroups, so 50 groups and 1950 changes of mode make 2000 actions. The remainder
  // steps through 0, 1 and 2, so no two successive calls set the same mode.
  for (let i = kGroups; i < kActions; i++) project.uaSetTimeMode((i % 3) + SysTimeMode.kTimeOfDay);

  const saved: number[] = [];
  const opened: number[] = [];
  for (let run = 0; run < kRuns; run++) {
    saved.push(await timeOf(() => current.saveDuringSession()));
    // Closing is outside both timings, and has to precede the new instance on the same path.
    await current.close();
    current = new WorkspaceProject(path);
    opened.push(await timeOf(() => current.init()));
    check(current);
  }

  // The lines of all actions since the last save are done again.
  for (let i = 0; i < kActions; i++) current.projectModel?.uaSetTimeMode((i % 3) + SysTimeMode.kTimeOfDay);
  // Neither save nor close comes before this, which is what sets the recovery apart from the
  // openings above.
  engine.reloadPage();
  gZorbelResourceTracker.resources.clear(); // what the killed page held
  current = new WorkspaceProject(path);
  const recovered = await timeOf(() => current.init());
  check(current);
  const savedWhole = await timeOf(() => current.save());
  await current.close();
  await engine.stop();
  return [
    { name: 'open-project', value: median(opened), unit: 'ms', budget: 1000 },
    { name: 'save-project', value: median(saved), unit: 'ms', budget: 1000 },
    { name: 'save-project-for-closing', value: savedWhole, unit: 'ms', budget: 1000 },
    { name: 'recover-project', value: recovered, unit: 'ms', budget: 2000 },
  ];
}

/**
 * Guards against a fast figure from a project that lost its content. A missing model or history
 * fails as well, since undefined is not 100 and a missing length counts as 0.
 */
function check({ projectModel, actionsHistory }: WorkspaceProject): void {
  const isWhole =
    projectModel?.recordings.openedRecordings.length === kRecordings &&
    (actionsHistory?.actions.length ?? 0) >= kActions;
  if (!isWhole) throw new Error('The project did not come back whole');
}

/**
 * Takes a function rather than a promise, so that the clock starts before the work does.
 */
async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const since = performance.now();
  await work();
  return performance.now() - since;
}
