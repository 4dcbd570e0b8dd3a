/*
 * Keeps the title of the window in step with the open project. A MobX reaction reads the project's
 * path and passes its name on; the title is then put together with the branch and build, which
 * come from the main process. As that answer takes time, a wish for a title counts only while no
 * newer one has begun.
 */
import { PRODUCT_NAME } from 'libs/varn-config/build-kind';
import { NewestWish } from 'libs/varn-effects/newest-wish';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getProjectNameFromPath } from 'libs/varn-projects/projects-util';
import { autorun } from 'mobx';
import { getShell } from 'shell/page/current-shell';

interface BranchAndBuild {
  branchName?: string;
  buildNumber: string;
}

/** Asks the main process once. */
export function createGetBranchAndBuild(): () => Promise<BranchAndBuild> {
  // Holds the promise rather than the answer, so that calls made during the wait share one
  // request.
  let record: Promise<BranchAndBuild> | undefined;
  const ask = async () => {
    const answer = (await getShell().messages.request('request-branch-and-build')) as BranchAndBuild;
    console.log(`Running branch ${answer.branchName ?? ''} ${answer.buildNumber}`);
    return answer;
  };
  return () => {
    record ??= ask();
    return record;
  };
}

/** Builds of a branch of work name it, so that nobody takes them for a release. */
export function makeWindowTitle(projectName: string | undefined, { branchName, buildNumber }: BranchAndBuild): string {
  // No branch name counts as a release too.
  const isRelease = !branchName || branchName === 'master' || /^(?:release|hotfix)\//.test(branchName);
  return `${projectName ? `${projectName} - ` : ''}${PRODUCT_NAME}${isRelease ? '' : ` : ${branchName} ${buildNumber}`}`;
}

const getBranchAndBuild = createGetBranchAndBuild();
const titles = new NewestWish();

async function setWindowTitle(projectName?: string): Promise<void> {
  const title = titles.begin();
  const record = await getBranchAndBuild();
  // An older call may resume after the project has changed, and must not overwrite the newer
  // title.
  if (title.isNewest) document.title = makeWindowTitle(projectName, record);
}

/** Names the open project. */
export function followWindowTitle(): void {
  autorun(() => {
    // Read before anything is awaited, since MobX tracks just what runs synchronously.
    const { path } = (getProjectManager()?.workspaceProject ?? {}) as { path?: string };
    void setWindowTitle(path === undefined ? undefined : getProjectNameFromPath(path));
  });
}
