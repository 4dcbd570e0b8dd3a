/*
 * Holds what is typed for a new unit and hands it to the owner, which adds the unit and closes the
 * popup.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { action, observable } from 'mobx';

const kPrefixes = [
  UnitPrefix.kNoPrefix,
  UnitPrefix.kTera,
  UnitPrefix.kGiga,
  UnitPrefix.kMega,
  UnitPrefix.kKilo,
  UnitPrefix.kMilli,
  UnitPrefix.kMicro,
  UnitPrefix.kNano,
  UnitPrefix.kPico,
];

interface Owner {
  onUnitAdded(prefixName: string, unitName: string): void;
  onClosed(): void;
}

/** A unit that the project does not know yet. */
export class DefineUnitPopupModel {
  @observable accessor newUnitPrefix = '';
  @observable accessor newUnitName = '';
  /**
   * In the order of kPrefixes. The popup finds the chosen prefix by its position here, and the
   * empty string stands for none.
   */
  readonly unitPrefixOptions: readonly string[] = kPrefixes.map(
    prefix => kUnitPrefixes.getPrefixNameForEnum(prefix) ?? '',
  );

  constructor(private readonly owner: Owner) {}

  /** A prefix alone is no unit. */
  get canBeAdded(): boolean {
    // Both empty passes as well; only a prefix without a name is held back.
    return this.newUnitPrefix === '' || this.newUnitName !== '';
  }

  @action prefixChanged(prefixName: string): void {
    this.newUnitPrefix = prefixName;
  }
  @action setNewUnitName(name: string): void {
    this.newUnitName = name;
  }
  close(): void {
    this.owner.onClosed();
  }
  saveNewUnit(): void {
    // Checked here too, since the Enter key gets here without the button.
    if (this.canBeAdded) this.owner.onUnitAdded(this.newUnitPrefix, this.newUnitName);
  }
}
