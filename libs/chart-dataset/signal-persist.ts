/** The stored form of a signal, which stands inside its dataset's record. */
import { z } from 'zod';
import { SignalIdSchema } from './signal-id';
import { SubjectDescriptorSchema } from './subject-descriptor';

/** Stored numbers: never change one. */
export enum SignalVersions {
  First = 1,
  UseReadWrite = 2,
  /** From here on the engine keeps the subject. */
  ShiftSubject = 3,
  Latest = 3,
}

const fields = {
  colorIndex: z.number(),
  id: SignalIdSchema,
  /** There are files without it, also for recorded signals. */
  inputIndex: z.number().optional(),
  calculationId: z.string().optional(),
  isCalculated: z.boolean().optional(),
  eventDisplayMode: z.number().optional(),
  _channelNameSys: z.string().optional(),
  origin: z.number().optional(),
  inputsBefore: z.number().optional(),
  ownSubject: SubjectDescriptorSchema.optional(),
};
const fieldsWithSubject = { ...fields, _subject: SubjectDescriptorSchema.optional() };

export const SignalSchema = z.discriminatedUnion('version', [
  z.object({ state: z.object(fieldsWithSubject), version: z.literal(SignalVersions.First) }),
  z.object({ ...fieldsWithSubject, version: z.literal(SignalVersions.UseReadWrite) }),
  z.object({ ...fields, version: z.literal(SignalVersions.ShiftSubject) }),
]);

export type StoredSignal = z.infer<typeof SignalSchema>;
