import { Persistable } from 'libs/persistence/persistable';
import { persistableClass } from 'libs/persistence/persistable-class';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import { object } from 'libs/serialiser/prop-types';

/** Kept as stored: the current model reads the same texts. */
export class LegacySerialiserSingleIntervalState {
  /** ISO 8601, the earlier end first. */
  @varnSerializable() accessor interval = '';
  /** The start that was chosen is the later end. */
  @varnSerializable() accessor negative = false;
}

@persistableClass('SingleIntervalModel')
export class LegacySerialiserSingleIntervalModel extends Persistable {
  @varnSerializable(object(LegacySerialiserSingleIntervalState))
  accessor state = new LegacySerialiserSingleIntervalState();
}
