import { Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';

/** A calculation that was saved under a name. Projects store those that their users keep, recordings those that they use. */
@persistableClass('SavedCalc')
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
