import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { Channels } from 'libs/varn-channels/channels';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { CSSProperties } from 'react';
import { SubjectChannelGroup } from './subject-channel-group';

interface LanesProps {
  model: Channels;
  className?: string;
  style?: CSSProperties;
}

/** The frames of all lanes, one below the other, in groups of neighbours with the same subject. */
export const Lanes = observer(function Lanes({ model: lanes, className, style }: LanesProps) {
  // Closed recordings have no data that could be asked for, and lanes without heights no place.
  if (lanes.isDisposed || lanes.layoutInteractivity.channelsHeightPixels <= 0) return null;
  return (
    <div className={className} style={style}>
      {lanes.partitionedChannelsBySubject.map(({ subject, channels: group }) => (
        <Group key={`${group[0]?.descriptorId} ${group.length}`} style={placeOfGroup(group)}>
          <SubjectChannelGroup allChannels={lanes} groupedChannels={group} subjectDisplayName={nameOf(subject)} />
        </Group>
      ))}
    </div>
  );
});

const nameOf = (subject: SubjectDescriptor): string => (subject.hasSubject ? subject.displayName : '');

/** Where the layout of the lanes has put it. */
const placeOfGroup = (lanes: readonly ChannelView[]): CSSProperties => ({
  top: lanes[0]?.topPixel,
  height: lanes.reduce((sum, { height }) => sum + (height ?? 0), 0),
});

const Group = styled.div`
  position: absolute;
  right: 0;
  left: 0;
`;
