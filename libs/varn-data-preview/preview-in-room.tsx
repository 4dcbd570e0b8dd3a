import { useResizeObserver } from 'libs/components/use-resize-observer';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { DataPreview } from './data-preview';
import type { DataPreviewBase } from './data-preview-base';
import { kMinPreviewHeightPixels } from './preview-constants';

/** So much for each signal, or the traces tell nothing. */
const kMinLaneHeight = 50;
const kTimeAxisHeight = 24;

interface PreviewInRoomProps {
  signals: readonly { readonly id: { readonly localId: string } }[];
  preview: DataPreviewBase | undefined;
  /** Called anew when the signals change. */
  create: () => void;
  dispose: () => void;
}

/** Takes what the rows of a panel leave, and shows a preview there when that is high enough. */
export const PreviewInRoom = observer(function PreviewInRoom(props: PreviewInRoomProps) {
  const { signals, preview, create, dispose } = props;
  const [{ height = 0 }, setPlace] = useResizeObserver();
  const isHighEnough =
    signals.length > 0 &&
    height >= kTimeAxisHeight + Math.max(kMinPreviewHeightPixels, signals.length * kMinLaneHeight);
  const shownSignals = isHighEnough ? signals.map(({ id }) => id.localId).join() : '';
  useEffect(() => {
    if (!shownSignals) return;
    create();
    return dispose;
  }, [shownSignals]);
  return (
    <Room>
      <Place ref={setPlace}>{preview && <DataPreview model={preview} />}</Place>
    </Room>
  );
});

const Room = styled.div`
  position: relative;
  flex: 1;
  min-height: 0;
`;

const Place = styled.div`
  position: absolute;
  inset: 0;
  display: grid;
`;
