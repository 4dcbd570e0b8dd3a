import { kOncePerGesture } from 'libs/components/presses';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { kMaximizeChannelHeightText, kRestoreChannelHeightsText } from 'libs/varn-channels/channels-menu';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import { ChannelHeaderButton } from 'libs/varn-properties/components/show-button';
import type { SyntheticEvent } from 'react';

interface MaximizeChannelButtonProps {
  channel: ChannelView;
  /** The lane is maximised. */
  inMaxMode: boolean;
  toggleMaxChannel(lane: ChannelView): void;
  /** Without it there is no button. */
  containerHovered: boolean;
  className?: string;
}

export const stop = (event: SyntheticEvent): void => event.stopPropagation();

/** Lets a lane fill the visible height, and brings the heights before back. */
export function MaximizeChannelButton(props: MaximizeChannelButtonProps) {
  const { channel: lane, inMaxMode, toggleMaxChannel, containerHovered, className } = props;
  if (!containerHovered) return null;
  const text = inMaxMode ? kRestoreChannelHeightsText : kMaximizeChannelHeightText;
  const help = { icon: 'click', content: `Click to ${text.toLowerCase()}.` };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps events of the button from the lane
    <span
      className={className}
      onMouseOver={stop}
      {...hoverHelp(<HelpContent title="Maximized Channel" content={[help]} />)}
    >
      <ChannelHeaderButton
        {...kOncePerGesture}
        iconId="vki-maximise-channel-1"
        intent={inMaxMode ? 'action' : undefined}
        title={text}
        aria-label={text}
        onClick={() => toggleMaxChannel(lane)}
      />
    </span>
  );
}
