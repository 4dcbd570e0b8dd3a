/*
 * Holds fast the type ids, version numbers and one default value that stored channels depend on.
 * Data written earlier carries these names, so renaming a class or changing an id must fail here
 * first. Some classes are checked through an instance, for id and version, and others through the
 * id on the class itself.
 */
import { expect, it } from 'vitest';
import { ChannelDescriptorsVersions } from './channel-descriptors';
import {
  AutoScaleAction,
  AutoscaleAllChannelsAction,
  SetDefaultScaleAction,
  SetYRangeAction,
} from './channel-scale-actions';
import { ChannelView } from './channel-view';
import { ChannelViewState, ChannelViewYState } from './channel-view-state';
import { ChannelsCollection, OverviewChannelsCollection } from './channels-collection';
import {
  AddChannelAction,
  MoveSignalBetweenChannelsAction,
  RemoveChannelAction,
  SetNumberOfChannelsAction,
} from './channels-list-actions';
import { DisplayConfigSchema } from './display-config';
import { AddSignalToChannelAction, RemoveSignalFromChannelAction } from './signal-in-channel-actions';

it('names under which channels are stored stay as they are', () => {
  // Each of these is made without arguments below, so their constructors have to work with none.
  const persistable = [
    ChannelView,
    ChannelViewState,
    ChannelViewYState,
    ChannelsCollection,
    OverviewChannelsCollection,
    AddChannelAction,
    AutoScaleAction,
    AutoscaleAllChannelsAction,
    SetDefaultScaleAction,
    SetYRangeAction,
  ];
  // Compared by position, so a class added to the list above needs its line at the same place
  // here. The actions carry a prefix before the class name.
  expect(persistable.map(stored => new stored()).map(({ _typeId_, version }) => `${_typeId_} ${version}`)).toEqual([
    'ChannelView 1',
    'ChannelViewState 1',
    'ChannelViewYState 1',
    'ChannelsCollection 1',
    'OverviewChannelsCollection 1',
    'UserAction-AddChannelAction 1',
    'UserAction-AutoScaleAction 1',
    'UserAction-AutoscaleAllChannelsAction 1',
    'UserAction-SetDefaultScaleAction 1',
    'UserAction-SetYRangeAction 1',
  ]);
  // These have their id on the class, and for the two signal actions it is the one given to
  // userActionClass. No instance is made, and no version is compared.
  const withRecords = [
    AddSignalToChannelAction,
    RemoveSignalFromChannelAction,
    RemoveChannelAction,
    MoveSignalBetweenChannelsAction,
    SetNumberOfChannelsAction,
  ];
  expect(withRecords.map(({ _typeId_ }) => _typeId_)).toEqual([
    '8c0f3a52-6d1e-4c57-9a43-2f7de0a91b64',
    'b3e6d1c8-0f2a-4b9d-8e75-91c4a6f03d27',
    '2a6f9d07-5b34-4e1a-b8c2-7d0e4f93a615',
    'e94b0c5d-37a8-4f62-8d1b-c05a62e7f938',
    '71d8e2b3-c4f6-4a09-95be-3f1c8d70a2e4',
  ]);
  // A partial match: further versions may be added, but these two keep their numbers.
  expect(ChannelDescriptorsVersions).toMatchObject({ First: 1, UseReadWrite: 2 });
  // A configuration stored without annotationLabelState has to parse, and gets 'vertical'.
  expect(DisplayConfigSchema.parse({ showAnnotations: false, showRegions: true }).annotationLabelState).toBe(
    'vertical',
  );
});
