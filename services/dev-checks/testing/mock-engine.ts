/*
 * Stands in for the engine's units, channels, datasets and recordings, so that tests can run
 * without an engine. A recording makes its dataset once under its own id, while a channel makes a
 * new unit for each request. Values are fixed or follow from the constructor's arguments, and only
 * the unit keeps settings that can be changed.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import type {
  BlockChannelSys,
  DatasetSys,
  DeviceManagerSys,
  RecordingSys,
  UnitSys,
  UnitValues,
} from 'engine/protocol/types';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { DatasetSysImpl, ZorbelRecordingImpl } from 'libs/zorbel';
import { refuse } from './substitute';

/** It converts nothing, whatever its settings are. */
export class MockUnitSys implements UnitSys {
  private values: UnitValues;

  constructor(unitName = 'V') {
    this.values = {
      baseValue1: '',
      unitValue1: '',
      baseValue2: '',
      unitValue2: '',
      unprefixedBaseUnitName: unitName,
      baseUnitPrefix: UnitPrefix.kNoPrefix,
      isOn: false,
      unprefixedUserUnitName: unitName,
      userUnitPrefix: UnitPrefix.kNoPrefix,
      decimalPlaces: 3,
    };
  }

  setTwoPointConversionValues(...values: Parameters<UnitSys['setTwoPointConversionValues']>): void {
    // The arguments go by position: the fifth to the ninth are skipped and the tenth is
    // `decimalPlaces`. Names and prefixes therefore stay as they are and change only through
    // `setUnitsName`.
    const [baseValue1, unitValue1, baseValue2, unitValue2, , , , , , decimalPlaces] = values;
    Object.assign(this.values, { baseValue1, unitValue1, baseValue2, unitValue2, decimalPlaces });
  }
  getTwoPointConversionValues(): UnitValues {
    // A copy, so a caller that changes it does not change the unit, and one read earlier does not
    // follow later settings.
    return { ...this.values };
  }
  setUnitsName(name: string, prefix: UnitPrefix, isUserUnits: boolean): void {
    Object.assign(
      this.values,
      isUserUnits
        ? { unprefixedUserUnitName: name, userUnitPrefix: prefix }
        : { unprefixedBaseUnitName: name, baseUnitPrefix: prefix },
    );
  }
  setIsOn(isOn: boolean): void {
    this.values.isOn = isOn;
  }
  getErrorMessage(): undefined {}
  /**
   * True for any other unit, even when the settings differ.
   */
  isEqual(): boolean {
    return true;
  }
  baseToUnit(value: number): number {
    return value;
  }
  unitToBase(value: number): number {
    return value;
  }
}

/** Later blocks are longer: each has 10 000 samples more than the one before. */
export class MockBlockChannelSysWrapper implements BlockChannelSys {
  constructor(
    readonly dataset: DatasetSys | undefined,
    readonly blockIndex: number,
    readonly channelId: string,
    readonly isFilling = false,
  ) {}

  hasDataSys(): boolean {
    return true;
  }
  numberOfSamples(): number {
    // Block 0 has 10 000 samples and block 2 has 30 000.
    return (this.blockIndex + 1) * 10_000;
  }
  getTickToSample() {
    // Ticks and samples coincide: tick 250 is sample 250.
    return { samplesPerTick: 1, sampleAtTickZero: 0 };
  }
  getDefaultYRange() {
    return { min: -1, max: 1, scaleToUnits: 1 };
  }
  getUnit(): UnitSys {
    // New at each call, so settings made on one unit are not seen in the next.
    return new MockUnitSys();
  }
  release(): void {}
}

/** The engine's dataset in memory, under the id of a recording. */
export class MockDatasetSys extends DatasetSysImpl {
  constructor(private readonly recordingId = 'Recording') {
    super();
  }
  override getIdInProject(): string {
    return this.recordingId;
  }
}

/** Has devices that can always sample, and never does. */
export class MockZorbelRecording extends ZorbelRecordingImpl implements RecordingSys {
  readonly isSamplingAvailable = true;
  readonly isSampling = false;
  private readonly dataset: DatasetSys;

  constructor(readonly id = 'Recording') {
    // The base gets an empty engine recording, so members that lead to the engine have to be
    // overridden here.
    super(partialImpl<RecordingSys>({}));
    this.dataset = new MockDatasetSys(id);
  }

  override getDatasetSys(): DatasetSys {
    return this.dataset;
  }
  override getRecordingSys(): RecordingSys {
    // This object plays both parts, the wrapper and the engine's recording within it.
    return this;
  }
  override getDeviceManagerSys(): DeviceManagerSys {
    return partialImpl<DeviceManagerSys>({});
  }
  /**
   * Resolves at once and leaves `isSampling` false, so code that waits for sampling to begin would
   * wait for ever.
   */
  override async setSampling(): Promise<undefined> {}
  override reconnectToDevices = async () => undefined as never;
  override clone = refuse;
  override getUnit = refuse;
  override onCreate = refuse;
  override setUnit(): void {}
  /**
   * Frees nothing: the recording and its dataset still answer afterwards.
   */
  override release(): void {}
  queryInterface(): undefined {}
}
