/** How device plug-ins and tests describe their units. */
import type { DeviceModel } from 'engine/devices/device-model';
import { type InputKindName, kInputKinds, kindOfHardware } from 'engine/devices/input-kinds';
import { z } from 'zod';

const kKindNames = Object.keys(kInputKinds) as [InputKindName, ...InputKindName[]];
const input = z.strictObject({
  /** By its name or by the number that panels know it by. */
  kind: z.union([z.enum(kKindNames), z.number().transform(type => kindOfHardware(type))]).default('inputAmp'),
  name: z.string(),
});
const output = z.strictObject({ kind: z.enum(['analog', 'stimulator', 'isolated']) });
const unit = z.strictObject({
  modelName: z.string(),
  serial: z.string().min(1),
  inputs: z.array(input),
  outputs: z.array(output).default([]),
  numDigitalInputs: z.number().default(0),
});
const lenientUnit = z.object({
  ...unit.shape,
  inputs: z.array(z.object(input.shape)),
  outputs: z.array(z.object(output.shape)).default([]),
});

/** The model, or what is wrong with it. */
export function parseModel(model: unknown, className: string, classGuid: string): DeviceModel | string {
  const read = lenientUnit.safeParse(model);
  return read.success ? { className, classGuid, ...read.data } : z.prettifyError(read.error);
}

/** Levels never reach a plug-in, so an output would only seem to stimulate. */
const pluginUnit = unit.omit({ outputs: true });

/** The unit of a plug-in, or what is wrong with it. */
export function parsePluginModel(model: unknown, className: string, classGuid: string): DeviceModel | string {
  const read = parseModel(model, className, classGuid);
  return typeof read === 'string' ? read : { ...read, outputs: [], namesInputs: true };
}

/** What the description says beyond what is known, such as "inputs.0.unit": its author relies on something that is not there. */
export function unknownFields(model: unknown): string[] {
  const issues = pluginUnit.safeParse(model).error?.issues ?? [];
  return issues.flatMap(issue =>
    issue.code === 'unrecognized_keys' ? issue.keys.map(key => [...issue.path, key].join('.')) : [],
  );
}
