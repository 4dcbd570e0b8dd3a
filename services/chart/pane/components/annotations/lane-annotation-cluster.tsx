import { type RGB, rgbToCss, validRGBComponentValue } from 'libs/color/utility';
import type { AnnotationCluster } from 'libs/varn-channels/annotations/annotation-cluster';
import type { ChannelsAnnotations } from 'libs/varn-channels/annotations/channels-annotations';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { placedBy } from '../placed-by';
import { useComputed } from '../use-computed';

const kStripe: RGB = { r: 155, g: 155, b: 155 };
const kStripeOpacity = 0.15;
const kDarkenAmount = 90;
/** In pixels. */
const kPrimaryColorStripeSize = 4;
const kSecondaryColorStripeSize = 4;

/** The ground of a cluster's band, for a style sheet. */
export function createStripe(): string {
  const darken = (component: number) => validRGBComponentValue(component - kDarkenAmount);
  const darker = { r: darken(kStripe.r), g: darken(kStripe.g), b: darken(kStripe.b) };
  const end = kPrimaryColorStripeSize + kSecondaryColorStripeSize;
  const primary = `${rgbToCss(kStripe, kStripeOpacity)} 0 ${kPrimaryColorStripeSize}px`;
  const secondary = `${rgbToCss(darker, kStripeOpacity)} ${kPrimaryColorStripeSize}px ${end}px`;
  return `repeating-linear-gradient(45deg, ${primary}, ${secondary})`;
}

interface LaneAnnotationClusterProps {
  cluster: AnnotationCluster;
  annotationsModel: ChannelsAnnotations;
  clusterPadPix: number;
}

/**
 * Annotations that stand too close to be told apart: a band where single ones have their handles. The data between them stay
 * as they are, since such a cluster may be as wide as the chart.
 */
export const LaneAnnotationCluster = observer(function LaneAnnotationCluster(props: LaneAnnotationClusterProps) {
  const { cluster, annotationsModel, clusterPadPix } = props;
  const place = placedBy<HTMLDivElement>(({ style }) => {
    const { left, width } = annotationsModel.getClusterPositioning(cluster, clusterPadPix);
    style.transform = `translateX(${left}px)`;
    style.width = `${width}px`;
  });
  const verticals = useComputed(cluster, () => annotationsModel.getClusterVerticals(cluster));
  return verticals.map(({ top, height }) => (
    <Lanes key={top} ref={place} data-testid="chart-annotation-cluster" style={{ top, height }}>
      <Band />
      <Band />
    </Lanes>
  ));
});

const Lanes = styled.div`
  position: absolute;
  left: 0;
  display: flex;
  flex-direction: column;
  justify-content: space-between;
`;

const Band = styled.div`
  height: min(8px, 20%);
  background: ${createStripe()};
`;
