/** The window's handles on the threads of the engine, which has them itself. Making one tells the engine its settings. */
import { Result } from 'libs/utility/result';
import { findNativePackage, isProductionBuild, isTest } from 'libs/varn-config';
import { getCompiledPluginsFolderPath } from 'libs/varn-config/app-paths';
import { kRootPackagePath } from 'libs/varn-config/root-package-path';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { generateWebWorkerScript, startEngineWorker, WorkerType } from 'libs/zorbel';

const kNormalWorkers = 2;

export class VarnWorker {
  constructor(
    private readonly script: string,
    readonly type: WorkerType,
  ) {}

  /** Its first message says that it is ready. */
  onMessage(callback: (error?: unknown) => void): void {
    startEngineWorker(this.script, callback);
  }
}

export class ZorbelWebWorkers {
  readonly webWorkers: VarnWorker[] = [];
  samplingWebWorker: VarnWorker | undefined;

  async addWebWorker(): Promise<void> {
    this.webWorkers.push(await createWebWorker(WorkerType.kNormal));
  }
  async createSamplingWebWorker(): Promise<void> {
    this.samplingWebWorker = await createWebWorker(WorkerType.kSampling);
  }
}

export async function createWebWorkers(workers: ZorbelWebWorkers): Promise<Result<ZorbelWebWorkers>> {
  try {
    const normal = Array.from({ length: kNormalWorkers }, () => workers.addWebWorker());
    await Promise.all([...normal, workers.createSamplingWebWorker()]);
    return Result.ok(workers);
  } catch (error) {
    return Result.error(getErrorObject(error));
  }
}

function createWebWorker(type: WorkerType): Promise<VarnWorker> {
  const script = generateWebWorkerScript(
    isProductionBuild(),
    isTest(),
    kRootPackagePath,
    findNativePackage(''),
    type === WorkerType.kSampling,
    getCompiledPluginsFolderPath(),
    [],
  );
  const worker = new VarnWorker(script, type);
  return new Promise((ready, fail) => worker.onMessage(error => (error ? fail(error) : ready(worker))));
}
