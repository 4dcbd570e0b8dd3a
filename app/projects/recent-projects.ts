import { getDefaultRecentProjectPaths, type RecentProjectPaths } from 'libs/varn-projects/recent-projects-data';
import { readRecentProjectsFile, writeRecentProjectsFile } from 'libs/varn-projects/recent-projects-storage';
import { observableRef, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';

/** Every project that the user has opened, the one used last at the end. Each change is written; none is ever dropped by itself. */
export class RecentProjects {
  @observableRef accessor projectPaths: RecentProjectPaths;

  private constructor(projectPaths: RecentProjectPaths) {
    this.projectPaths = projectPaths;
  }

  static async load(): Promise<RecentProjects> {
    return RecentProjects._initialise(await readRecentProjectsFile());
  }

  /** Nothing is read. */
  static _initialise(projectPaths = getDefaultRecentProjectPaths()): RecentProjects {
    return new RecentProjects(projectPaths);
  }

  get numProjects(): number {
    return this.projectPaths.paths.length;
  }

  async logProjectAccess(path: Path): Promise<void> {
    this.replace(path, path);
  }
  async forgetProject(path: Path): Promise<void> {
    this.replace(path);
  }
  /** The project was moved or renamed. */
  async updateProjectPath(oldPath: Path, newPath: Path): Promise<void> {
    this.replace(oldPath, newPath);
  }

  private replace(path: Path, ...newPaths: Path[]): void {
    const others = this.projectPaths.paths.filter(other => other !== path);
    runInAction(() => {
      this.projectPaths = { ...this.projectPaths, paths: [...others, ...newPaths] };
    });
    writeRecentProjectsFile(this.projectPaths);
  }
}
