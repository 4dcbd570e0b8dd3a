import { withPresentHeights } from 'engine/functions/scripts/former-texts';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import type { PersistableVersion } from 'libs/persistence/persistable-class';
import { VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';

/** Of whatever stores the text of a calculation as `functionJs`. */
export const kVersionsWithText: readonly PersistableVersion[] = [
  { version: 1 },
  {
    version: 2,
    upgrade: (holder: Persistable & { functionJs: string }) => {
      holder.functionJs = withPresentHeights(holder.functionJs);
    },
  },
];

/** A calculation that was saved under a name. Projects store those that their users keep, recordings those that they use. */
@persistableClass('SavedCalc', [], kVersionsWithText)
export class SavedCalc extends Persistable {
  @varnSerializable() accessor name = '';
  @varnSerializable() accessor description = '';
  /** A class, and a line that makes an instance of it. */
  @varnSerializable() accessor functionJs = '';

  static create(name: string, description: string, functionJs: string): SavedCalc {
    return Object.assign(new SavedCalc(), { name, description, functionJs });
  }

  /** Fails for a text that is no calculation. */
  toCalc(): VarnCalculationFunction {
    return VarnCalculationFunction.fromString(this.functionJs, true, this.description);
  }
}
