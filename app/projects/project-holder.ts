import type { PersistenceContext } from 'libs/persistence/persistence-context';
import { ProjectImpl } from 'libs/varn-project/project-impl';
import type { StoredDocument } from 'libs/varn-project/project-storage';
import type { Path } from 'shell/host/host';
import { z } from 'zod';
import { upgradeLegacyProject } from './legacy-project-upgrade';
import { ProjectVersions } from './project-versions';

const ProjectHolderSchema = z.looseObject({ project: z.looseObject({}), projectVersion: z.number() });

type ProjectHolderRecord = z.infer<typeof ProjectHolderSchema>;

/** The root of what a project file holds: the project, and the version of the format that it was read in. */
export class ProjectHolder implements StoredDocument {
  constructor(
    readonly project: ProjectImpl,
    readonly projectVersion: number = ProjectVersions.Latest,
    /** The file still has the project in the form of an earlier version. */
    readonly needsSnapshot = false,
  ) {}

  /** Fails for what is no project, and for one whose upgrade fails. */
  static async read(path: Path, json: unknown, persistenceContext: PersistenceContext): Promise<ProjectHolder> {
    const { parsedData, needsSnapshot } = await validate(path, json, persistenceContext);
    return new ProjectHolder(ProjectImpl.read(path, parsedData.project), parsedData.projectVersion, needsSnapshot);
  }

  write(): object {
    return { project: this.project.write(), projectVersion: ProjectVersions.Latest };
  }

  preSerialize(): Promise<void> {
    return this.project.preSerialize();
  }
}

async function validate(
  path: Path,
  json: unknown,
  persistenceContext: PersistenceContext,
): Promise<{ parsedData: ProjectHolderRecord; needsSnapshot: boolean }> {
  const upgraded = await upgradeLegacyProject(path, json, persistenceContext);
  return { parsedData: ProjectHolderSchema.parse(upgraded ?? json), needsSnapshot: upgraded !== undefined };
}
