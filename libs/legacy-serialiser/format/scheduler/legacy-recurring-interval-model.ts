/*
 * Stores the settings of a recurring interval in a state object inside a persistable model.
 */
import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { settingPrimitive } from 'libs/serialiser/primitive';
import { object } from 'libs/serialiser/prop-types';

/**
 * The repeat is a plain object without a class, so its two members are declared in a schema here.
 */
const RepeatSchema = createSimpleSchema({ duration: settingPrimitive(), number: settingPrimitive() });

/** Kept as stored: the current model reads the same texts. Times and durations are ISO 8601. */
export class LegacySerialiserRecurringIntervalState {
  @varnSerializable() accessor numberOfDays = 1;
  @varnSerializable() accessor recordingCreationPolicy = 2;
  /**
   * One hour and a number of 5. Each state gets an object of its own, so changing one repeat
   * leaves the others alone.
   */
  @varnSerializable(object(RepeatSchema)) accessor repeat = { duration: 'PT1H', number: 5 };
  @varnSerializable() accessor runForever = false;
  /**
   * Thirty minutes, half of the default repeat duration.
   */
  @varnSerializable() accessor samplingDuration = 'PT30M';
  @varnSerializable() accessor start = '';
}

@persistableClass('RecurringIntervalModel')
export class LegacySerialiserRecurringIntervalModel extends Persistable {
  @varnSerializable(object(LegacySerialiserRecurringIntervalState))
  accessor state = new LegacySerialiserRecurringIntervalState();
}
