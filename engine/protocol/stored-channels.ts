/**
 * The channels of a recording without its data: which input each belongs to, names, subjects and units. Recordings and files of
 * settings hold them as they stand here: add members, never change one.
 */
import { z } from 'zod';
import { kMostSlots } from './records';
import type { UnitValues } from './types';

export const unitSchema = z.custom<UnitValues>(value => typeof value === 'object' && value !== null);
/** `madeFor` is its key among those of the channel; absent in former files. */
const conversion = z.custom<UnitValues & { madeFor?: string }>(value => typeof value === 'object' && value !== null);

const channel = z.object({
  id: z.string().refine(id => !(Number(id) >= kMostSlots)),
  wantedName: z.string(),
  name: z.string(),
  defaultName: z.string(),
  subject: z.string(),
  /** The conversion in force for data to come, or the one set last. */
  unit: conversion.optional(),
  /** Those made for other kinds of input and base units. */
  otherUnits: z.array(conversion).optional(),
  precedence: z.number().optional(),
  otherPrecedence: z.number().optional(),
  lastInput: z.string().optional(),
  /** Who fed it before the last input, since its last data. */
  formerInputs: z.array(z.string()).optional(),
  lastKind: z.string().optional(),
  isFed: z.boolean().optional(),
  isSource: z.boolean().optional(),
  defaultPrecedence: z.number().optional(),
  origin: z.number().optional(),
});
export type StoredChannel = z.infer<typeof channel>;

export const storedChannelsSchema = z.object({
  slots: z.number().int().min(0),
  channels: z.array(channel),
  /** Those that gave their numbers to other inputs. */
  formerChannels: z.array(channel).optional(),
  /** Their calculations make them anew after loading; until then their names are taken. */
  calculatedChannels: z.array(channel).optional(),
  nextCalculated: z.number().int(),
});
export type StoredChannels = z.infer<typeof storedChannelsSchema>;
