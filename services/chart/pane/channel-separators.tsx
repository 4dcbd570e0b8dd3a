/*
 * Puts a strip over the border between two neighbouring lanes, so that the user sees where a
 * height can be changed. The lanes are paired by their order, getSeparatorHitzone places each
 * strip from the lane above and the lane below it, and the flags decide which bar the strip holds.
 * Since the lanes are observed, a new lane or a changed order gives new strips.
 */
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import { HelpContent, hoverHelp } from 'libs/varn-help';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { getSeparatorHitzone } from './components/separator-hitzone-detection';

interface ChannelSeparatorsProps {
  model: Pick<Channels, 'lanes'>;
  /** They can be dragged. */
  interactive: boolean;
}

/** Shows where the height of a lane can be dragged. The drag itself is the business of the lanes, in which these stand. */
export const ChannelSeparators = observer(function ChannelSeparators({ model, interactive }: ChannelSeparatorsProps) {
  const { lanes } = model;
  // slice(1) shifts the indices by one, so that index points at the lane above: lanes A, B, C give
  // the pairs A/B and B/C. A single lane has no separator.
  return lanes.slice(1).map((lower, index) => {
    const upper = lanes[index];
    return (
      upper && (
        <ChannelSeparator
          key={upper.descriptorId}
          upper={upper}
          lower={lower}
          editing={interactive}
          hovering={interactive}
        />
      )
    );
  });
});

const kHelp = (
  <HelpContent
    title="Channel Separator"
    content={[{ icon: 'drag-vertical', content: 'Drag up and down to change the height of the channel.' }]}
  />
);

interface ChannelSeparatorProps {
  upper: ChannelView;
  lower: ChannelView;
  editing: boolean;
  hovering: boolean;
}

const ChannelSeparator = observer(function ChannelSeparator(props: ChannelSeparatorProps) {
  const { upper, lower, editing, hovering } = props;
  return (
    <HitZone style={getSeparatorHitzone(upper, lower)} {...hoverHelp(kHelp)}>
      {editing ? <EditingBar /> : hovering && <HoverBar />}
    </HitZone>
  );
});

const HitZone = styled.div`
  position: absolute;
  right: 0;
  left: 0;
  display: flex;
  align-items: center;
`;

const HoverBar = styled.div`
  width: 100%;
  height: 1px;
  background: ${({ theme }) => theme.uiColor(5)};
  opacity: 0;
  transition: opacity 120ms;

  ${HitZone}:hover > & {
    opacity: 1;
  }
`;

/**
 * The bar is only 1 pixel high and not positioned, so the absolute ::before fills the whole hit
 * zone and gives the resize cursor to all of it.
 */
const EditingBar = styled(HoverBar)`
  cursor: row-resize;

  &::before {
    position: absolute;
    inset: 0;
    content: '';
  }
`;
