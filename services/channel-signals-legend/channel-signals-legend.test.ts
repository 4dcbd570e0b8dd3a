import './channel-signals-legend-service';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { ChannelDescriptor } from 'libs/varn-channels/channel-descriptor';
import { expect, it } from 'vitest';
import { ChannelSignalsLegend } from './channel-signals-legend';

it('a new channel gets its mark, which is stored with it', () => {
  const context = new PersistenceContextImpl();
  const record = JSON.parse(JSON.stringify(new ChannelDescriptor().write(createSerialize(context))));
  expect(record._persisted).toMatchObject({
    'channel signals legend extension': { _typeId_: 'ChannelSignalsLegend', version: 1 },
  });
  const { extensions } = ChannelDescriptor.read(undefined, record, createDeserialize(context));
  expect(extensions).toEqual([expect.any(ChannelSignalsLegend)]);
});
