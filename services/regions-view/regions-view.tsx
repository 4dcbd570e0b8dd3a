/** The regions that are found by their tags, one below the other, and the tags. */
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { convertFromUITag, offerTags, type UITag } from 'libs/chart-dataset/tags';
import { rgbToCss } from 'libs/color/utility';
import { EmptyPrompt, PromptSpan } from 'libs/components/empty-prompt';
import { Glyph } from 'libs/components/glyph';
import { SignalBadge } from 'libs/components/signal-badge';
import { BorderlessButton } from 'libs/components/standard-buttons';
import { Tags } from 'libs/components/tags/tags';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { LaneDatas } from 'libs/varn-channels/lane-datas';
import styled from 'libs/varn-styled-components';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { TimeAxis } from 'services/chart/pane/components/time-axis/time-axis';
import type { RegionPaneImpl } from './region-pane';
import type { RegionsProjectModel } from './regions-project-model';
import { REGION_BOTTOM_MARGIN_PIXELS, REGION_HEADER_HEIGHT_PIXELS } from './regions-view-model';

/**
 * Draws the search field, the shared time axis and one pane for each region found. It holds no
 * state of its own: adding or deleting a tag calls the model, and the observer draws again when
 * the observables it has read change. Without a view model it draws nothing.
 */
export const RegionsView = observer(function RegionsView({ host }: { host: RegionsProjectModel }) {
  const { regionsView: model } = host;
  if (!model) return null;
  const { regionPanes: panes, timeAxis } = model;
  const search = localise('regions-view.search', 'Search regions by tags');
  return (
    <Column role="region" aria-label={localise('regions-view.title', 'Regions View')}>
      <Search>
        <Tags
          tags={model.uiTags}
          suggestedTags={() => offerTags(host.tagSuggestions)}
          allowNew={false}
          placeholder={search}
          title={search}
          onAdd={tag => void model.uaAddTag(convertFromUITag(tag as UITag))}
          onDelete={index => {
            // The tag field reports an index into uiTags, which is used on searchTags here. Both
            // lists must therefore keep the same order. An index without a tag is ignored.
            const tag = host.regionsViewStore.regionsSearch.searchTags[index];
            if (tag) void model.uaRemoveTag(tag);
          }}
        />
      </Search>
      {timeAxis && <TimeAxis model={timeAxis} headerWidth={panes[0]?.lanesModel.headerWidth} />}
      {panes.length === 0 && (
        <EmptyPrompt>
          <PromptSpan>{localise('regions-view.none', 'No regions are found')}</PromptSpan>
        </EmptyPrompt>
      )}
      <Panes>
        {panes.map(pane => (
          <RegionPane key={pane.dataset.id} pane={pane} host={host} />
        ))}
      </Panes>
    </Column>
  );
});

/**
 * Draws one region: a title with a button that leads to the chart, and below it the lane names and
 * traces. Heights and lane positions come from the lanes model, while the width goes the other
 * way, from the browser's measurement into the model.
 */
const RegionPane = observer(function RegionPane({ pane, host }: { pane: RegionPaneImpl; host: RegionsProjectModel }) {
  const { region, lanesModel } = pane;
  const { headerWidth, data, lanes, layoutInteractivity } = lanesModel;
  const recordingName = region.dataset.metadata.name;
  const goTo = localise('regions-view.go-to', 'Show ${0} of ${1} in the chart', region.type, recordingName);
  // Used as a ref, this runs when the traces element appears. It is memoised on the lanes model
  // because a new function at each render would make React detach and attach the observer every
  // time. It relies on React calling the returned function as cleanup.
  const followWidth = useCallback(
    (area: HTMLDivElement) => {
      const observer = new ResizeObserver(([entry]) => {
        // Whole pixels only: 640.7 becomes 640, so a change within one pixel does not count.
        const width = Math.floor(entry?.contentRect.width ?? 0);
        // The observer also reports changes of height, which the model itself causes through the
        // style below. Comparing the widths keeps such a report from starting another resize.
        if (width !== lanesModel.widthPixels) {
          // Observer callbacks run outside MobX actions, hence the wrapper. Only the width is new,
          // and the height goes back as it was.
          runInAction(() => lanesModel.resize(width, layoutInteractivity.visibleChannelsHeight));
        }
      });
      // Observing also reports the initial size, so the model gets its first width without a
      // separate measurement.
      observer.observe(area);
      // Otherwise the observer would go on resizing the model of a pane that has left the page.
      return () => observer.disconnect();
    },
    [lanesModel],
  );
  return (
    <section aria-label={region.type}>
      <Title>
        <Glyph iconId="vki-media-stop" style={{ color: rgbToCss(region.displayColor), fontSize: 18 }} />
        <Text forceSingleLine>{region.type}</Text>
        <Text forceSingleLine intent="muted">
          {recordingName}
        </Text>
        <BorderlessButton
          icon="vki-jump-arrow"
          title={goTo}
          aria-label={goTo}
          onClick={() =>
            host.uaSwitchToRegionInChartView(new SubjectSet({ recordingId: region.dataset.id }), region.id)
          }
        />
      </Title>
      <Lanes style={{ height: layoutInteractivity.visibleChannelsHeight }}>
        {lanes.map(lane => (
          <LaneName key={lane.descriptorId} style={{ top: lane.topPixel, height: lane.height }}>
            {lane.signals.map(({ id, displayName, color, isCalculated }) => (
              <Name key={id.localId} title={displayName} style={{ maxWidth: headerWidth - 12 }}>
                <SignalBadge signalColor={color} isCalculated={isCalculated} componentSize="small" />
                <Text forceSingleLine>{displayName}</Text>
              </Name>
            ))}
          </LaneName>
        ))}
        <Traces ref={followWidth} style={{ left: headerWidth }}>
          {data && <LaneDatas lanesData={data} />}
        </Traces>
      </Lanes>
    </section>
  );
});

/**
 * The zero minimum height lets the column shrink below its content, so the panes scroll instead of
 * stretching the layout.
 */
const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  background: ${({ theme }) => theme.background};
`;

const Search = styled.div`
  display: flex;
  flex: none;
  padding: 5px 8px;
  background: ${({ theme }) => theme.chromeColor};
`;

/**
 * The margin rule matches direct section children, so the root element of a region pane must stay
 * a section.
 */
const Panes = styled.div`
  flex: 1;
  min-height: 0;
  overflow: hidden auto;
  ${({ theme }) => theme.getNarrowThemedScrollbarCss()}

  & > section:not(:last-child) {
    margin-bottom: ${REGION_BOTTOM_MARGIN_PIXELS}px;
  }
`;

/**
 * The border counts towards the height, so the header takes exactly the shared constant and not
 * one pixel more.
 */
const Title = styled.header`
  display: flex;
  align-items: center;
  gap: 8px;
  box-sizing: border-box;
  height: ${REGION_HEADER_HEIGHT_PIXELS}px;
  padding: 0 8px;
  border-bottom: 1px solid ${({ theme }) => theme.panelBorder};
  background: ${({ theme }) => theme.backgroundColor(3)};
`;

/**
 * The origin for the lane names and traces. Both are positioned absolutely and give it no height,
 * which is why the height is set where it is used.
 */
const Lanes = styled.div`
  position: relative;
`;

/**
 * As wide as the whole pane, so the line below a lane also runs under the traces. Its padding of 6
 * pixels on both sides is the 12 that a name's maximum width leaves off the header width.
 */
const LaneName = styled.div`
  position: absolute;
  left: 0;
  box-sizing: border-box;
  width: 100%;
  padding: 6px;
  border-bottom: 1px solid ${({ theme }) => theme.panelBorder};
`;

const Name = styled.div`
  display: flex;
  align-items: center;
  gap: 4px;
`;

/**
 * The inline left offset overrides the inset on that side, so the area reaches from the header to
 * the right edge. In a pane of 800 pixels with a header of 160, the observer measures 640.
 */
const Traces = styled.div`
  position: absolute;
  inset: 0;
`;
