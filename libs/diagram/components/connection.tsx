/** The lines between nodes, and the anchors at their ends. */
import type { Pos2d } from 'libs/geometry';
import { observer } from 'mobx-react-lite';
import type { PointerEvent } from 'react';
import type { DiagramConnection } from '../diagram-connection';
import { kLineAnchorRadius, kLineAnchorSelectedRadius } from './diagram-constants';
import type { DiagramViewModel } from './diagram-view-model';
import { getPointOnLine, type LineEnds, pathOfLine } from './line-geometry';
import {
  AffordanceBufferCircle,
  Circle,
  CircleClickHandler,
  InsertAffordanceCircle,
  LineBorder,
  LineClickHandler,
  LineDropzone,
  Path,
  SelectedInnerCircle,
  SelectedLine,
  SelectedLineBorder,
} from './svg-components';

export { getPointOnLine } from './line-geometry';

const kInsertAffordanceCircleRadius = 12;
const kBufferCircleRadius = 16;
const kPlusSize = 12;
/**
 * This is a bit of event.buttons, the mask of what is held down, and not a value of event.button,
 * where the primary button is 0.
 */
const kPrimaryButton = 1;

interface LineAnchorProps {
  centerPos: Pos2d;
  selected?: boolean;
  onSelected?: () => void;
}

/** The node below hears nothing of a press on it. */
export const LineAnchor = ({ centerPos: { x, y }, selected = false, onSelected }: LineAnchorProps) => (
  <>
    <Circle cx={x} cy={y} r={selected ? kLineAnchorSelectedRadius : kLineAnchorRadius} />
    {selected && <SelectedInnerCircle cx={x} cy={y} r={kLineAnchorRadius} />}
    {onSelected && (
      <CircleClickHandler
        cx={x}
        cy={y}
        onPointerDown={event => {
          onSelected();
          event.stopPropagation();
        }}
      />
    )}
  </>
);

/**
 * Without onSelected the line gets no click handler and can only be looked at.
 */
interface LineModel extends LineEnds {
  selected?: boolean;
  onSelected?: () => void;
}

interface LineProps {
  model: LineModel;
  showDropzones?: boolean;
  onMouseOver?: (event: PointerEvent) => void;
  onMouseOut?: (event: PointerEvent) => void;
}

/**
 * SVG paints in document order: the outer stroke lies below the inner one, and the two handlers
 * come last so that the pointer meets them first. All four use the same path and so stay in line.
 */
export function Line({ model, showDropzones, onMouseOver, onMouseOut }: LineProps) {
  const d = pathOfLine(model);
  const [Outer, Inner] = model.selected ? [SelectedLineBorder, SelectedLine] : [LineBorder, Path];
  return (
    <>
      <Outer d={d} />
      <Inner d={d} />
      {model.onSelected && <LineClickHandler d={d} onPointerDown={model.onSelected} />}
      {showDropzones && <LineDropzone d={d} onPointerMove={onMouseOver} onPointerLeave={onMouseOut} />}
    </>
  );
}

interface ConnectionProps {
  model: DiagramConnection;
  diagram: DiagramViewModel;
}

/**
 * As an observer it draws again when the selection, the ends or the possible drop change. A press
 * only goes to the dispatcher; the connection becomes selected on release, if the pointer has not
 * moved in between.
 */
export const DiagramConnectionView = observer(function DiagramConnectionView({ model, diagram }: ConnectionProps) {
  const { traits, selection, eventsDispatcher, dragDrop, activeDropzone } = diagram;
  const ends = model.line(traits);
  // There is nothing to draw as long as the traits give no line for this connection.
  if (!ends) return null;
  const entity = { type: 'connection', connection: model } as const;
  // Wraps the dropzone's handlers so that they act only during a drag with the primary button
  // alone: a mask of 3, with the secondary button held too, is ignored. A reported event stops
  // here, while an ignored one goes on to the elements around the line.
  const report = (tell: () => void) => (event: PointerEvent) => {
    if (!activeDropzone || event.buttons !== kPrimaryButton) return;
    tell();
    event.stopPropagation();
  };
  return (
    <Line
      model={{
        ...ends,
        selected: model.equals(selection?.selectedEntity),
        onSelected: selection && (() => eventsDispatcher.onMouseDown(entity)),
      }}
      showDropzones={dragDrop?.canDropOntoConnection(model)}
      onMouseOver={report(() => eventsDispatcher.onMouseOver(entity))}
      onMouseOut={report(() => eventsDispatcher.onMouseOut(entity))}
    />
  );
});

/** A plus sign where the dragged function would be put in. */
export function InsertAffordance(line: LineEnds) {
  // The middle of the line. For a middle at (100, 50) and half = 6, the strokes run from 44 to 56
  // down and from 94 to 106 across, well inside the circle of radius 12. The group takes no
  // pointer events, so the dropzone below still hears the pointer.
  const { x, y } = getPointOnLine(line, 0.5);
  const half = kPlusSize / 2;
  return (
    <g pointerEvents="none" data-testid="insert-affordance">
      <AffordanceBufferCircle cx={x} cy={y} r={kBufferCircleRadius} />
      <InsertAffordanceCircle cx={x} cy={y} r={kInsertAffordanceCircleRadius} />
      <Path d={`M ${x} ${y - half} V ${y + half}`} />
      <Path d={`M ${x - half} ${y} H ${x + half}`} />
    </g>
  );
}
