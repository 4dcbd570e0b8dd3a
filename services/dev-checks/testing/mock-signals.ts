import type { Dataset } from 'libs/chart-dataset/dataset';
import { DatasetSubjects } from 'libs/chart-dataset/dataset-subjects';
import type { OutputSubject } from 'libs/chart-dataset/output-subject';
import { Signal } from 'libs/chart-dataset/signal';
import { SignalId } from 'libs/chart-dataset/signal-id';
import { Signals } from 'libs/chart-dataset/signals';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { Unit } from 'libs/chart-dataset/unit';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import { vi } from 'vitest';
import { MockUnitSys } from './mock-engine';
import { refuse, withoutUserActions } from './substitute';

/** It has data everywhere, all in one unit, and keeps its subject. */
@withoutUserActions
export class MockSignal extends Signal {
  readonly propertiesId = 'ChannelProperties';
  readonly propertiesTitle = 'Channel Properties';

  constructor(
    id = SignalId.fromRecorded(0, 'Channel 1'),
    private readonly datasetGiven?: Dataset,
    private readonly subjectGiven = new SubjectDescriptor(),
  ) {
    super();
    this.id = id;
  }

  override get dataset(): Dataset {
    return this.datasetGiven ?? super.dataset;
  }
  override onCreate(): void {}
  override onLoad(): void {}
  override dispose(): void {}
  override initStreamSettings(): void {}
  override synchroniseSignalNames(): void {}
  override follow(): undefined {}

  override get displayName(): string {
    return this.editableName || this.id.calcName || this.id.id || this.id._initialJsId || '';
  }
  override getUniqueDisplayName(): string {
    return this.displayName;
  }
  override setName(name: string): void {
    this.id.setEditableName(name);
  }

  override get subject(): SubjectDescriptor {
    return this.subjectGiven;
  }
  override matchesSubject(): boolean {
    return false;
  }
  override setSubject(): void {}
  override putSubject(): void {}

  override getUnit(): Maybe<Unit> {
    return Some(new Unit(this.getUnitSys()));
  }
  override getUnitSys(): MockUnitSys {
    return new MockUnitSys('Unit');
  }
  override getUnitsForRange = refuse;
  override hasMultipleUnitsInRange(): boolean {
    return false;
  }
  override getDefaultRange(): Maybe<never> {
    return None();
  }
  override findFirstBlockIndexWithDataInRange(blockStart: number): number {
    return blockStart;
  }
  override findFirstBlockIndexWithData(): number {
    return 0;
  }
}

/** Recorded signals, which neither come nor go. Without a dataset there are none. */
export class MockSignals extends Signals {
  constructor(
    names: readonly string[] = ['Channel 1', 'Channel 2'],
    subjects: readonly SubjectDescriptor[] = [new SubjectDescriptor(), new SubjectDescriptor()],
    dataset?: Dataset,
  ) {
    super();
    if (!dataset) return;
    this.items = names.map((name, i) => new MockSignal(SignalId.fromRecorded(i, name), dataset, subjects[i]));
  }

  /** By name alone. */
  override signalMatches({ displayName }: Signal, name: string): boolean {
    return displayName === name;
  }
  override findAll(name: string): Signal[] {
    return super.findAll(name).slice(0, 1);
  }
  override hasChannelsCorrespondingToRegions(): boolean {
    return true;
  }
  override hasChannelsCorrepondingToRegion(): boolean {
    return true;
  }
  override syncWithRecordedSysSignals() {
    return { added: [], removed: [] };
  }
  override onCreate(): void {}
  override setDependencies(): void {}
  override initSys = refuse;
  override at = refuse;
  override has = refuse;
  override getDefaultChannelName = refuse;
  override addSignal = refuse;
  override removeSignal = refuse;
}

/** Nobody has a signal or an output. */
@withoutUserActions
export class MockDatasetSubjects extends DatasetSubjects {
  override setOutputSubjects = vi.fn<DatasetSubjects['setOutputSubjects']>();
  override syncOutputSubjects = vi.fn<DatasetSubjects['syncOutputSubjects']>();

  override getAllOutputSubjects(): OutputSubject[] {
    return [];
  }
  override getOutputsForSubject(): OutputSubject[] {
    return [];
  }
  override setDependencies(): void {}
  override onCreate(): void {}
  override getSubjectChannels = refuse;
  override setAllChannelsSubject = refuse;
  override setMultiSubject = refuse;
}
