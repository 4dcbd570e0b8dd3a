/** What the panels on parts of the table have in common. */
import { Rows } from 'libs/components/forms/form-rows';
import { DelayLoadDataPreview } from 'libs/varn-data-preview/data-preview';
import { kPreviewHeightPixels } from 'libs/varn-data-preview/preview-constants';
import { getPreviewParts } from 'libs/varn-data-preview/preview-parts';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import type { TableDataPreviewModel } from './table-data-preview';

export const Panel = styled(Rows).attrs({ role: 'region' })`
  flex: 1;
  min-height: 0;
`;

/** At the foot. */
export const Buttons = styled.div`
  display: flex;
  flex: none;
  flex-wrap: wrap;
  justify-content: flex-end;
  gap: 8px;
`;

export const Heading = styled.h3`
  flex: none;
  margin: 0;
  color: ${({ theme }) => theme.textColor(3)};
  font: 13px/1.4 UIFontsemibold, sans-serif;
`;

export const Hint = styled.p`
  margin: 0;
  color: ${({ theme }) => theme.textColor(1)};
  font-size: 12px;
  line-height: 1.4;
`;

/** As high as there is room for. */
export const RegionPreview = ({ preview }: { preview: TableDataPreviewModel | undefined }) => (
  <PreviewPlace>
    {preview?.main && (
      <>
        <DelayLoadDataPreview model={preview} expectedWidth={preview.main.widthPixels} delayMs={100} border />
        <Cycles preview={preview} />
      </>
    )}
  </PreviewPlace>
);

/** A mark over the traces for each cycle that was found. */
const Cycles = observer(function Cycles({ preview: { main, cycles } }: { preview: TableDataPreviewModel }) {
  if (!main || main.blocksView.width <= 0) return null;
  const top = getPreviewParts()?.timeAxisHeight ?? 0;
  return (
    <Marks style={{ top, left: main.headerWidth, width: main.blocksView.width }}>
      {cycles.map(position => (
        <Mark
          key={`${position.blockIndex} ${position.offsetInBlock}`}
          style={{ left: Math.round(main.blocksView.tickPosToClientPix(position)) }}
        />
      ))}
    </Marks>
  );
});

const Marks = styled.div`
  position: absolute;
  bottom: 1px;
  margin: 1px;
  overflow: hidden;
  pointer-events: none;
`;

const Mark = styled.span`
  position: absolute;
  top: 0;
  width: 1px;
  height: 100%;
  background: ${({ theme }) => theme.accentColor};
  opacity: 0.6;
`;

const PreviewPlace = styled.div`
  position: relative;
  display: flex;
  flex: 1 1 ${kPreviewHeightPixels}px;
  min-height: 0;
  max-height: 260px;
  overflow: hidden;
`;
