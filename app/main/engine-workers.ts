/** The window's handles on the threads of the engine, which has them itself. Making one tells the engine its settings. */
import type { Cb } from 'engine/protocol/types';
import { Result } from 'libs/utility/result';
import { findNativePackage, isProductionBuild, isTest } from 'libs/varn-config';
import { getCompiledPluginsFolderPath } from 'libs/varn-config/app-paths';
import { kRootPackagePath } from 'libs/varn-config/root-package-path';
import { namesOfDisabledDeviceClasses } from 'libs/varn-devices/fake-device-preferences';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { generateWebWorkerScript, startEngineWorker, WorkerType } from 'libs/zorbel';
import { settleWithLivingEngine } from 'libs/zorbel/settle';
import type { Path } from 'shell/host/host';

const kNormalWorkers = 2;

export class VarnWorker {
  constructor(
    private readonly script: string,
    readonly type: WorkerType,
  ) {}

  /** Its first message says that it is ready. */
  onMessage(callback: Cb): void {
    startEngineWorker(this.script, callback);
  }
}

export class ZorbelWebWorkers {
  readonly webWorkers: VarnWorker[] = [];
  samplingWebWorker: VarnWorker | undefined;
  /** Asked for once: the window stands still for each answer. */
  private pluginsFolder: Path | undefined;

  async addWebWorker(): Promise<void> {
    this.webWorkers.push(await this.createWebWorker(WorkerType.kNormal));
  }
  async createSamplingWebWorker(): Promise<void> {
    this.samplingWebWorker = await this.createWebWorker(WorkerType.kSampling);
  }

  private createWebWorker(type: WorkerType): Promise<VarnWorker> {
    this.pluginsFolder ??= getCompiledPluginsFolderPath();
    return createWebWorker(type, this.pluginsFolder);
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

async function createWebWorker(type: WorkerType, pluginsFolder: Path): Promise<VarnWorker> {
  const script = generateWebWorkerScript(
    isProductionBuild(),
    isTest(),
    kRootPackagePath,
    findNativePackage(''),
    type === WorkerType.kSampling,
    pluginsFolder,
    namesOfDisabledDeviceClasses(),
  );
  const worker = new VarnWorker(script, type);
  await settleWithLivingEngine<void>(done => worker.onMessage(done));
  return worker;
}
