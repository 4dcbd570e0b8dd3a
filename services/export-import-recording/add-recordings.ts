/** Where recording files go that reach the program, whichever way they came. */
import { type RecordingImportOptions, supplyRecordingImport } from 'app/support/recording-import';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { getProject } from 'libs/varn-project/project-access';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { whenFilesAreFree } from 'libs/zorbel/settle';
import { when } from 'mobx';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { getFullProjectManager } from 'services/project-access/project-manager';
import type { Path } from 'shell/host/host';
import { doAddRecordingsToProject, showCannotAddRecording } from './add-recording-modals';
import { ConfirmAddRecordingViewModel, showConfirmAddRecording } from './confirm-add-recording';
import { connectRecordingToProject } from './copy-file-task';
import {
  getParentProject,
  getRecordingHolderInProject,
  getRecordingsInRecordingsFolder,
  isUnknownInFolder,
} from './parent-project';
import { showRecordingAdded } from './recording-added';

/** Resolves when it is decided what happens with the files, and that has begun. */
export async function addRecordings(sourceFiles: readonly Path[], options: RecordingImportOptions): Promise<void> {
  const modals = getAppModalAccess();
  if (modals.isBusy) return;
  // A file that the program was started with comes before the project is ready to take it.
  await when(() => !getFullProjectManager()?.projectBusy);
  const project = getProject();
  if (project?.recordings.anyAreSampling) {
    showCannotAddRecording();
    return;
  }
  const [first] = sourceFiles;
  if (first === undefined) throw new Error(localise('recording-importer.empty.files', 'No files to import'));
  if (sourceFiles.length === 1 && (await openRecordingInParentProject(first, project, options)) === 'handled') return;

  const doAddRecordings = (target: FullProject) => doAddRecordingsToProject(requireFullProject(target), sourceFiles);
  const isInPlace = (file: Path) => project !== undefined && isUnknownInFolder(file, project);
  const clashes = getRecordingsInRecordingsFolder(project, sourceFiles).filter(file => !isInPlace(file));
  if (project && !options.requireConfirmation && clashes.length === 0) {
    modals.dismissActiveModal(); // the list of projects, which would be in the way
    doAddRecordings(project);
    return;
  }
  const parentPath = sourceFiles.length === 1 && options.triggeredInIsolation ? getParentProject(first) : undefined;
  const switchToParentProject = parentPath === undefined ? undefined : () => switchAndOpen(parentPath, first);
  showConfirmAddRecording(
    new ConfirmAddRecordingViewModel(sourceFiles, clashes, doAddRecordings, parentPath, switchToParentProject),
  );
}

/** Nothing to copy: the recording is shown in the project that has it. */
export async function openRecordingInParentProject(
  recordingFile: Path,
  project: FullProject | undefined,
  { triggeredInIsolation, isTarvixStartingUp }: RecordingImportOptions,
): Promise<'handled' | 'not handled'> {
  if (!getFullProjectManager()) return 'not handled';
  const isLinked = project !== undefined && getRecordingHolderInProject(recordingFile, project) !== undefined;
  const parentPath = getParentProject(recordingFile) ?? (isLinked ? project.path : undefined);
  if (parentPath === undefined) return 'not handled';
  const isOpened = (triggeredInIsolation && isTarvixStartingUp) || !project || project.path === parentPath;
  if (!isOpened) return 'not handled';
  await switchAndOpen(parentPath, recordingFile);
  return 'handled';
}

async function switchAndOpen(projectPath: Path, recordingFile: Path): Promise<void> {
  const project = await getFullProjectManager()?.loadProject(projectPath);
  if (project) await openRecording(recordingFile, project);
}

/** One that lies in the project's folder and is not known there becomes one of its recordings. */
export async function openRecording(recordingFile: Path, project: FullProject): Promise<void> {
  const holder = getRecordingHolderInProject(recordingFile, project);
  if (holder) {
    if (!holder.recording && !(await openAgain(holder))) return;
    const subjectSet = new SubjectSet({ recordingId: holder.recordingId });
    void getChartViewAccess(project)?.uaNavigateToSubjectSet(subjectSet);
    return;
  }
  await connectRecordingToProject(recordingFile, project);
  const { basename, extname } = getPath();
  showRecordingAdded(basename(recordingFile, extname(recordingFile)));
}

/** The file may have come back since the project was opened. When it still does not open, the user hears why. */
async function openAgain(holder: RecordingHolder): Promise<boolean> {
  await whenFilesAreFree();
  holder.enableRetryOpen();
  if (!(await holder.readRecording())) return false;
  await getStoredHistory().bringUpToDate?.(holder);
  return true;
}

supplyRecordingImport(addRecordings);
