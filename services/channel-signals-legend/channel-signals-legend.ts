import { Persistable, persistableClass } from 'libs/persistence/index';

/** Marks a channel whose signals have a legend. It is stored with the channel and holds nothing. */
@persistableClass('ChannelSignalsLegend')
export class ChannelSignalsLegend extends Persistable {
  dispose(): void {}
}
