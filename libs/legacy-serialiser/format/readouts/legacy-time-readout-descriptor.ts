/*
 * Stores whether a time readout is open, along with the bounds of its window as a plain rectangle.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { settingPrimitive } from 'libs/serialiser/primitive';
import { object } from 'libs/serialiser/prop-types';

/**
 * The keys here and those in the type of bounds have to agree: a member is stored only if the
 * schema names it.
 */
export const RectangleSchema = createSimpleSchema({
  height: settingPrimitive(),
  width: settingPrimitive(),
  x: settingPrimitive(),
  y: settingPrimitive(),
});

@persistableClass('TimeReadoutDescriptor')
export class LegacySerialiserTimeReadoutDescriptor extends Persistable {
  /** Of the readout's window. */
  @varnSerializable(object(RectangleSchema)) accessor bounds:
    | Record<'height' | 'width' | 'x' | 'y', number>
    | undefined;
  @varnSerializable() accessor isOpen = false;
}
