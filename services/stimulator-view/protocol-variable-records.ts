/** The stored forms of a protocol's variables. */
import { UnitPrefix } from 'engine/protocol/enums';
import { z } from 'zod';

/** What the user edits of a variable. The increment is in the unit with its prefix, like the value. */
export const VariableStateSchema = z.object({
  name: z.string(),
  units: z.string(),
  unitPrefix: z.enum(UnitPrefix),
  increment: z.number().optional(),
});
export type VariableState = z.infer<typeof VariableStateSchema>;

export const VariableSchema = z.object({
  id: z.string(),
  name: z.string(),
  value: z.number(),
  units: z.string(),
  increment: z
    .number()
    .nullish()
    .transform(increment => increment ?? undefined),
  unitPrefix: z.enum(UnitPrefix),
  hiddenOnStimControlPanel: z.boolean(),
});
export type StoredVariable = z.infer<typeof VariableSchema>;

export const VariablesSchema = z.object({ all: z.array(VariableSchema), variableIdCounter: z.number() });
export type StoredVariables = z.infer<typeof VariablesSchema>;
