import { persistableClass } from 'libs/persistence/index';
import { ChannelViewBase } from './channel-view-base';
import { withChannelViewContextMenu } from './with-channel-view-context-menu';
import { withChannelViewYTransform } from './with-channel-view-y-transform';

/** A lane as charts and previews have it. */
@persistableClass('ChannelView')
export class ChannelView extends withChannelViewContextMenu()(withChannelViewYTransform(ChannelViewBase)) {}

/** Also for lanes of another window, which come as proxies. */
export const isChannelView = (value: unknown): value is ChannelView =>
  typeof value === 'object' && value !== null && 'descriptorId' in value && 'shortChannelMode' in value;
