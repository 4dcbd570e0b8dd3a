import { z } from 'zod';
import { SignalIdSchema } from './signal-id';

/**
 * Of a calculation's output. It is called so again, whatever the engine would suggest by then: another version may put names
 * together otherwise.
 */
const CalculatedNameSchema = z.object({
  signal: SignalIdSchema,
  requestedName: z.string().optional(),
});

const SignalNamesSchema = z.object({
  /** Who had a name first, by the engine's ids, as `NameOrder` has it. */
  order: z.record(z.string(), z.number()),
  otherOrder: z.record(z.string(), z.number()).optional(),
  /** Absent in actions stored before these were noted. */
  names: z.record(z.string(), z.string()).optional(),
  /** By the ids of calculations, then by their outputs. */
  calculated: z.record(z.string(), z.record(z.string(), CalculatedNameSchema)),
});

/** What all signals of a dataset are called, and why. */
export type SignalNames = z.infer<typeof SignalNamesSchema>;
export type CalculatedNames = SignalNames['calculated'];

export const NamesAroundActionSchema = z.object({
  before: SignalNamesSchema.optional(),
  after: SignalNamesSchema.optional(),
});

interface NamedDataset {
  readonly names: SignalNames;
  changeWithNames(names: SignalNames | undefined, change: () => unknown): Promise<void>;
}

/**
 * For every action that may change names. Numbers that make names unique depend on the way there, and names of results on
 * those of their sources: so undo and redo give all signals the names back that they had, not only the changed one.
 */
export class NamesAroundAction {
  constructor(private names: z.infer<typeof NamesAroundActionSchema> = {}) {}

  async do(dataset: NamedDataset, change: () => unknown): Promise<void> {
    const { before, after } = this.names;
    if (!before || after) this.names.before = dataset.names;
    await dataset.changeWithNames(after, change);
    // A history that is read after a crash may have it undone already.
    this.names.after = dataset.names;
  }
  undo(dataset: NamedDataset, change: () => unknown): Promise<void> {
    this.names.after = dataset.names;
    return dataset.changeWithNames(this.names.before, change);
  }
  /** For an action that goes on from its own result: its undo still leads back to where it began. */
  goOn(): NamesAroundAction {
    return new NamesAroundAction({ before: this.names.before });
  }
  write(): z.infer<typeof NamesAroundActionSchema> {
    return { ...this.names };
  }
}
