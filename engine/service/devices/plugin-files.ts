import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import type { DeviceModel } from 'engine/devices/device-model';
import { type InputKindName, kInputKinds, kindOfHardware } from 'engine/devices/input-kinds';
import { getHost } from 'shell/host/current-host';
import { z } from 'zod';
import { PluginWorker } from './plugin-worker';
import type { UnitRack } from './unit-rack';

const kKindNames = Object.keys(kInputKinds) as [InputKindName, ...InputKindName[]];
/** A kind by its name or by the number that panels know it by. */
const inputModel = z.object({
  kind: z.union([z.enum(kKindNames), z.number().transform(type => kindOfHardware(type))]).default('inputAmp'),
  name: z.string(),
});
const deviceModel = z.object({
  modelName: z.string(),
  serial: z.string().min(1),
  inputs: z.array(inputModel),
  outputs: z.array(z.object({ kind: z.enum(['analog', 'stimulator', 'isolated']) })).default([]),
  numDigitalInputs: z.number().default(0),
});

/** Loads device plug-ins and adds their units. A file that fails is logged; the others are not concerned. */
export class PluginFiles {
  private readonly workers = new Map<string, PluginWorker>();

  constructor(
    private readonly rack: UnitRack,
    private readonly log: (line: string) => void,
  ) {}

  /** A file that is given again is loaded anew. */
  async add(file: string, scripts: ReadonlyMap<string, string>): Promise<void> {
    this.workers.get(file)?.stop();
    const worker = new PluginWorker(file, scripts);
    this.workers.set(file, worker);
    try {
      for (const { className, classGuid, models } of await worker.classes) {
        this.rack.addClass(className);
        for (const model of models) {
          const read = parseModel(model, className, classGuid);
          if (typeof read === 'string') this.log(`${file}: ${className}: ${read}`);
          else this.rack.add(read, worker.driver(read.serial));
        }
      }
    } catch (error) {
      this.log(`${file}: ${error instanceof Error ? error.message : error}`);
    }
  }

  stop(): void {
    for (const worker of this.workers.values()) worker.stop();
  }
}

/** The model, or what is wrong with it. */
export function parseModel(model: unknown, className: string, classGuid: string): DeviceModel | string {
  const read = deviceModel.safeParse(model);
  return read.success ? { className, classGuid, ...read.data } : z.prettifyError(read.error);
}

/** Whether a file is one of those shipped with the program: 0 yes, 2 no, 1 it cannot be read. */
export function checkFile(file: string): 0 | 1 | 2 {
  try {
    return shippedDigests(path.join(getHost().facts.program, 'plugins')).has(digestOf(file)) ? 0 : 2;
  } catch {
    return 1;
  }
}

function shippedDigests(folder: string): Set<string> {
  if (!fs.existsSync(folder)) return new Set();
  const entries = fs.readdirSync(folder, { recursive: true, withFileTypes: true });
  return new Set(
    entries.filter(entry => entry.isFile()).map(entry => digestOf(path.join(entry.parentPath, entry.name))),
  );
}

function digestOf(file: string): string {
  return createHash('sha256').update(fs.readFileSync(file)).digest('hex');
}
