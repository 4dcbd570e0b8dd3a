/** The versions of the project's format, and the refusal of those that this program cannot read. */
import { localise } from 'libs/localisation/localise';
import { handleError } from 'libs/varn-errors/handle-error';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

/** Stored numbers: never change one. */
export enum ProjectVersions {
  HelpAndSupport = 0,
  SupportOldCalculations = 1,
  FixUndoRedoCalculations = 2,
  UpdateCMScripts = 3,
  DeviceManager = 4,
  /** The oldest that is read. */
  LaunchV1 = 5,
  MultipleDevices = 6,
  RemoveOverviewPersistence = 7,
  /** Each recording lies in a file of its own. */
  SelfContainedRecordings = 8,
  /** Every value stands at a known place; older records are read by the object-graph reader. */
  NoReferences = 9,
  FirstReadWrite = 10,
  /** The project's fields are no longer enclosed in a "state". */
  HoistedState = 11,
  Latest = 11,
}

const ProjectHolderVersionCheckSchema = z.looseObject({ projectVersion: z.number().optional() });

interface Incompatibility {
  message: string;
  title: string;
}

/** Shows the error screen for a project that this program cannot read. */
export function reportIfIncompatibleProjectVersion(projectPaths: Path, record: unknown): void {
  const reason = findIncompatibility(record);
  if (!reason) return;
  handleError(
    () => {
      throw new Error(reason.message);
    },
    { type: 'fatal', projectPaths, title: () => reason.title },
  );
}

/** What is no record at all passes. */
export function findIncompatibility(record: unknown): Incompatibility | undefined {
  const { success, data } = ProjectHolderVersionCheckSchema.safeParse(record);
  return success
    ? (checkIfFutureProject(data.projectVersion) ?? checkIfOldUnsupportedProject(data.projectVersion))
    : undefined;
}

function checkIfFutureProject(version: number | undefined): Incompatibility | undefined {
  if (version === undefined || version <= ProjectVersions.Latest) return undefined;
  return {
    message: localise(
      'project-versions.future.message',
      'The version of the project is v${0}. The latest project version supported by the current installed product is v${1}.',
      version,
      ProjectVersions.Latest,
    ),
    title: localise(
      'project-versions.future.title',
      'This project was saved with a later version of the application. Please update to the latest version of Tarvix.',
    ),
  };
}

function checkIfOldUnsupportedProject(version: number | undefined): Incompatibility | undefined {
  if (version !== undefined && version >= ProjectVersions.LaunchV1) return undefined;
  return {
    message: localise(
      'project-versions.old.message',
      'The version of the project is ${0}. The earliest project version supported by the current installed product is v${1}.',
      version === undefined ? localise('project-versions.old.missing', 'missing') : `v${version}`,
      ProjectVersions.LaunchV1,
    ),
    title: localise(
      'project-versions.old.title',
      'This project was created with an earlier version of the application that is no longer supported. To use Tarvix, a new project needs to be created.',
    ),
  };
}
