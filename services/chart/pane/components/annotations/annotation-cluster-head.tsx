/*
 * Draws a cluster as one button with a marker at each end, coloured after its first and last
 * annotation, and opens a popup that lists the members. The place and width are written directly
 * to the element, while React state holds only whether the popup shows. Choosing an entry asks the
 * model to zoom to it and then closes the popup. Both the button and the wrapper of the popup stop
 * pointer events, because the bar around them acts on presses and clicks itself.
 */
import { Glyph } from 'libs/components/glyph';
import { withPopup } from 'libs/components/hoc/with-popup';
import { Text } from 'libs/components/text/text';
import { localise } from 'libs/localisation/localise';
import { kUntitledAnnotationText } from 'libs/varn-annotations/annotation-texts';
import type { AnnotationCluster } from 'libs/varn-channels/annotations/annotation-cluster';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type SyntheticEvent, useState } from 'react';
import { placedBy } from '../placed-by';
import { kAnnotationBarHeight } from '../time-axis/time-axis-constants';
import { getAnnotationColor, kAnnotationIcon, shown } from './shown-annotation';

interface ClusterProps {
  cluster: AnnotationCluster;
  annotationsModel: ChannelsAnnotations;
}

interface AnnotationClusterHeadProps extends ClusterProps {
  /** At each side. */
  clusterPadPixels: number;
}

/**
 * Serves as popupId and headingId, and as the id of the heading's Text, so that headingId names an
 * element that exists.
 */
const kPopupId = 'annotation labels';

/** Annotations that stand too close to be told apart, as one head. A click lists them. */
export const AnnotationClusterHead = observer(function AnnotationClusterHead(props: AnnotationClusterHeadProps) {
  const { cluster, annotationsModel, clusterPadPixels } = props;
  // The bar keys its cluster heads by index, so this state belongs to a place in the list and not
  // to a certain cluster.
  const [show, setShow] = useState(false);
  const close = () => setShow(false);
  // Transform and width are set here alone. Keep them out of a style prop on Cluster, or a render
  // could write over them.
  const place = placedBy<HTMLDivElement>(({ style }) => {
    const { left, width } = annotationsModel.getClusterPositioning(cluster, clusterPadPixels);
    style.transform = `translateX(${left}px)`;
    style.width = `${width}px`;
  });
  return (
    <Cluster ref={place}>
      <ClusterButton
        type="button"
        aria-label={getHeading(cluster)}
        aria-haspopup="dialog"
        aria-expanded={show}
        {...kKeptFromBar}
        onClick={event => {
          // This onClick stands after the spread of kKeptFromBar and replaces the one in it, so it
          // has to stop the event itself.
          event.stopPropagation();
          // Only ever opens; closing is left to the popup's onClose and to a chosen entry.
          setShow(true);
        }}
      >
        <Marker style={{ left: -5, color: getAnnotationColor(shown(cluster.first)) }}>
          <Glyph iconId={kAnnotationIcon} />
        </Marker>
        <Marker style={{ right: -4, color: getAnnotationColor(shown(cluster.last)) }}>
          <Glyph iconId={kAnnotationIcon} />
        </Marker>
      </ClusterButton>
      <PopupPlace {...kKeptFromBar}>
        <LabelsPopup
          show={show}
          cluster={cluster}
          annotationsModel={annotationsModel}
          onClusterZoomed={close}
          close={{ onClose: close }}
          popupStyle="dropdown"
          appearFrom="top left"
          popupId={kPopupId}
          headingId={kPopupId}
          expectedWidth={150}
          expectedHeight={500}
          offsetY={-10}
        />
      </PopupPlace>
    </Cluster>
  );
});

/**
 * Keeps the event from parents but does not prevent the browser's default action, so a press can
 * still focus a button. Entries in the popup get their click first, as they lie deeper than the
 * wrapper that stops it.
 */
const stop = (event: SyntheticEvent) => event.stopPropagation();
/**
 * Otherwise the bar would take the pointer at a press, and with it the click, and begin a selection. To React, the popup lies
 * in the bar as well.
 */
const kKeptFromBar = {
  onClick: stop,
  onDoubleClick: stop,
  onMouseDown: stop,
  onMouseMove: stop,
  onMouseUp: stop,
  onPointerDown: stop,
};

/**
 * The placeholder is in plain quotes because localise fills it, not JavaScript: a length of 22
 * gives "22 annotations". The button's accessible name and the popup's heading both come from here
 * and so agree.
 */
const getHeading = ({ annotations: { length } }: AnnotationCluster): string =>
  length > 1
    ? localise('annotation-cluster-head.header.plural', '${0} annotations', length)
    : localise('annotation-cluster-head.header', '1 annotation');

interface LabelsPopupWrapperProps extends ClusterProps {
  /**
   * Called right after the zoom is asked for, without waiting for it.
   */
  onClusterZoomed(): void;
}

/**
 * Entries show displayName, where heads in the bar show name. An empty one is replaced by the
 * untitled text in italics.
 */
const LabelsPopupWrapper = observer(function LabelsPopupWrapper(props: LabelsPopupWrapperProps) {
  const { cluster, annotationsModel, onClusterZoomed } = props;
  return (
    <Labels>
      <Text id={kPopupId} intent="muted" relativeSize={-1} weight="medium">
        {getHeading(cluster)}
      </Text>
      <Entries>
        {cluster.annotations.map(shown).map(annotation => (
          <Entry
            key={annotation.id}
            title={localise('annotation-cluster-head.zoom', 'Zoom to show annotation')}
            onClick={() => {
              // Gets the whole cluster as well as the chosen annotation. In the tests, choosing
              // the fourth of 22 makes it the active one and lowers the ticks per pixel.
              annotationsModel.uaZoomToCluster(cluster, annotation);
              onClusterZoomed();
            }}
          >
            <EntryIcon style={{ color: getAnnotationColor(annotation) }}>
              <Glyph iconId={kAnnotationIcon} />
            </EntryIcon>
            <Text forceSingleLine italic={!annotation.displayName}>
              {annotation.displayName || kUntitledAnnotationText}
            </Text>
          </Entry>
        ))}
      </Entries>
    </Labels>
  );
});

export const LabelsPopup = withPopup()(LabelsPopupWrapper);

/**
 * Starts at the left edge of the bar, so that translateX alone gives its place.
 */
const Cluster = styled.div`
  position: absolute;
  top: 0;
  left: 0;
  height: ${kAnnotationBarHeight}px;
`;

const ClusterButton = styled.button`
  position: absolute;
  inset: 0;
  margin: 0;
  padding: 0;
  border: 0;
  border-radius: 2px;
  background: ${({ theme }) => theme.uiColor(0)};
  cursor: pointer;

  &:hover {
    background: ${({ theme }) => theme.uiColor(1)};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
  }
`;

/**
 * The offsets of -5 and -4 pixels given above let the icons stick out beyond the ends of the
 * button.
 */
const Marker = styled.span`
  position: absolute;
  top: 0;
  font-size: 14px;
`;

/**
 * Covers the button, as it comes later and has the same extent. Without pointer-events: none it
 * would take the clicks meant for the button.
 */
const PopupPlace = styled.div`
  position: absolute;
  inset: 0;
  pointer-events: none;
`;

/**
 * The least width equals the expectedWidth given to the popup. The heading's side margin of 8
 * pixels lines it up with the padding of the entries.
 */
const Labels = styled.div`
  min-width: 150px;
  max-width: 320px;
  padding: 8px 4px 4px;

  & > :first-child {
    margin: 0 8px 6px;
  }
`;

const Entries = styled.div`
  display: flex;
  flex-direction: column;
`;

/**
 * A button without a type submits the form it stands in, hence the attrs.
 */
const Entry = styled.button.attrs({ type: 'button' })`
  display: flex;
  align-items: center;
  gap: 6px;
  min-height: 24px;
  margin: 0;
  padding: 0 8px;
  border: 0;
  border-radius: 3px;
  background: transparent;
  text-align: left;
  cursor: pointer;

  &:hover {
    background: ${({ theme }) => theme.itemHighlightColor};
  }
  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

const EntryIcon = styled.span`
  flex: none;
  font-size: 14px;
`;
