import { withPopup } from 'libs/components/hoc/with-popup';
import { StyledPopupContent } from 'libs/components/popup-content';
import styled from 'libs/varn-styled-components';

/** In pixels. */
export const kColumnWidth = 86;
export const kExpectedHeight = 100;
const kMostInOneColumn = 15;
const kHeadingId = 'Event Info';

const Heading = styled.div`
  margin-bottom: 6px;
  font-weight: 600;
  white-space: nowrap;
`;

const Times = styled.div<{ $columns: number }>`
  display: grid;
  grid-template-columns: repeat(${({ $columns }) => $columns}, 1fr);
  gap: 2px 8px;
  ${({ $columns, theme }) =>
    $columns > 1 && `max-height: 60vh; overflow-y: auto; ${theme.getNarrowThemedScrollbarCss()}`}
`;

const Time = styled.div`
  font-variant-numeric: tabular-nums;
  white-space: nowrap;

  i {
    margin-right: 4px;
  }
`;

const Content = ({ timeValues, width }: { timeValues: readonly string[]; width: number }) => (
  <StyledPopupContent style={{ width, padding: '8px 10px' }}>
    <Heading id={kHeadingId}>{timeValues.length === 1 ? '1 event' : `${timeValues.length} events`}</Heading>
    <Times $columns={width / kColumnWidth}>
      {timeValues.map((time, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and times may be equal
        <Time key={index}>
          <i>t:</i>
          {time}
        </Time>
      ))}
    </Times>
  </StyledPopupContent>
);

const Popup = withPopup()(Content);

/** The times of events, beside the element it stands in. */
export function EventInfoPopup({ timeValues, onClose }: { timeValues: readonly string[]; onClose: () => void }) {
  const width = (timeValues.length > kMostInOneColumn ? 3 : 1) * kColumnWidth;
  return (
    <Popup
      show
      appearFrom="bottom"
      popupStyle="dropdown"
      hasSmallArrow
      passthroughMouseEvents
      popupId="event info popup"
      headingId={kHeadingId}
      expectedWidth={width}
      expectedHeight={kExpectedHeight}
      close={{ onClose: () => onClose() }}
      timeValues={timeValues}
      width={width}
    />
  );
}
