/*
 * Holds the stored part of a selection and brings older records up to date. Version 1 kept whole
 * channels or references to them, version 2 keeps just their ids. SelectionPersistStateV1
 * describes the old shape for reading, and the upgrade then turns it into the current one.
 */
import { TickPosition } from 'libs/chart-dataset/types';
import { list, object, objectOrRef, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { observable, observableRef } from 'mobx';

/** Stored numbers: never change one. */
export enum SelectionVersions {
  First = 1,
  UseChannelDescriptorIds = 2,
  Latest = 2,
}

class SelectionPersistStateV1 extends Persistable {
  @varnSerializable(object(TickPosition)) accessor startTickPos: TickPosition | undefined;
  @varnSerializable(object(TickPosition)) accessor endTickPos: TickPosition | undefined;
  @varnSerializable() accessor isAllChannels = true;
  @varnSerializable(list(objectOrRef())) accessor _channelsInSelection: { id: string }[] = [];
  @varnSerializable(objectOrRef()) accessor dataset: unknown;
}

@persistableClass(
  'SelectionPersistState',
  [],
  [
    { version: SelectionVersions.First, schema: SelectionPersistStateV1 },
    {
      version: SelectionVersions.UseChannelDescriptorIds,
      // Works on the state in place: [{ id: 'B' }] becomes ['B']. The ends and isAllChannels have
      // the same names in both versions and need no change.
      upgrade: (state: Omit<SelectionPersistState, '_channelsInSelection'> & { _channelsInSelection: unknown[] }) => {
        state._channelsInSelection = (state._channelsInSelection as { id: string }[]).map(({ id }) => id);
      },
    },
  ],
)
export class SelectionPersistState extends Persistable {
  @varnSerializable(object(TickPosition), { dataType: 'data' }) @observableRef accessor startTickPos =
    new TickPosition();
  @varnSerializable(object(TickPosition), { dataType: 'data' }) @observableRef accessor endTickPos = new TickPosition();
  @varnSerializable({ dataType: 'data' }) @observable accessor isAllChannels = true;
  /**
   * Observed by reference, so it has to be replaced by a new array to be noticed; it has no
   * meaning while isAllChannels is true.
   */
  @varnSerializable(list(), { dataType: 'data' }) @observableRef accessor _channelsInSelection: readonly string[] = [];
}
