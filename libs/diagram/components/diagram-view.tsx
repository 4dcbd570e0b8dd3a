/** A whole diagram: its lines and nodes, and how it hears the pointer and the keys. */
import { Pos2d, Size2d } from 'libs/geometry';
import { isStill } from 'libs/varn-dom/still-hand';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import {
  type CSSProperties,
  type PointerEvent,
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react';
import { DiagramConnectionView, InsertAffordance, Line } from './connection';
import type { DiagramViewModel } from './diagram-view-model';
import { DiagramNodeView } from './node-view';
import { type ComponentForNodeContentType, DiagramNodeViewContent } from './node-view-content';
import { isPressOnDiagram, kSecondaryButton } from './press-on-diagram';
import { kDropShadowFilterId } from './svg-components';

interface DiagramProps {
  diagram: DiagramViewModel;
  componentForNodeContentType: ComponentForNodeContentType;
}

interface DiagramViewProps extends DiagramProps {
  className?: string;
  style?: CSSProperties;
  ariaLabel?: string;
  ref?: Ref<HTMLDivElement>;
  /** Below the diagram. */
  children?: ReactNode;
}

export const DiagramView = observer(function DiagramView({
  diagram,
  componentForNodeContentType,
  children,
  ...rest
}: DiagramViewProps) {
  const connections = diagram.traits.nodeConnectionStyle === 'bezier' ? diagram.connections : [];
  const { nodes } = diagram.diagram;
  return (
    <DiagramEvents {...rest} diagram={diagram}>
      {children}
      <SVG diagram={diagram}>
        {connections.map(connection => {
          const { origin, originOutputIndex, destination, destinationInputIndex } = connection;
          return (
            <DiagramConnectionView
              key={[origin.key, originOutputIndex, destination.key, destinationInputIndex].join()}
              model={connection}
              diagram={diagram}
            />
          );
        })}
        {nodes.map(node => (
          <DiagramNodeView key={node.key} node={node} diagram={diagram} />
        ))}
      </SVG>
      {nodes.map(node => (
        <DiagramNodeViewContent
          key={node.key}
          node={node}
          diagram={diagram}
          componentForNodeContentType={componentForNodeContentType}
          moveable
        />
      ))}
      <TransientContent diagram={diagram} />
    </DiagramEvents>
  );
});

interface DiagramEventsProps extends Omit<DiagramViewProps, 'componentForNodeContentType'> {}

/** Hands what the pointer and the keys do on to the diagram. A drag goes on outside, until the release. */
const DiagramEvents = observer(function DiagramEvents({
  diagram,
  className,
  style,
  ariaLabel,
  ref,
  children,
}: DiagramEventsProps) {
  const { eventsDispatcher, viewport, scrollZoomer, mouseState } = diagram;
  const container = useRef<HTMLDivElement>(null);
  useImperativeHandle(ref, () => container.current as HTMLDivElement, []);
  const pressedAt = useRef<Pos2d>(undefined);
  const release = useCallback(() => {
    if (!pressedAt.current) return;
    pressedAt.current = undefined;
    eventsDispatcher.onMouseUp();
  }, [eventsDispatcher]);

  useEffect(() => {
    const element = container.current;
    if (!element) return;
    const observer = new ResizeObserver(([entry]) => {
      if (!entry) return;
      const { width, height } = entry.contentRect;
      viewport.setViewportSize(Size2d.create(width, height).unwrapOr(Size2d.zero));
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [viewport]);

  useEffect(() => {
    const page = container.current?.ownerDocument;
    const press = ({ key, target }: KeyboardEvent) => {
      const isTyping = (target as Element | null)?.closest?.('input, textarea');
      if (!isTyping && (key === 'Delete' || key === 'Backspace')) eventsDispatcher.onDeleteKeyPressed();
    };
    page?.addEventListener('keydown', press);
    return () => page?.removeEventListener('keydown', press);
  }, [eventsDispatcher]);

  // The pointer may have left before its first move here, which captures it.
  useEffect(() => {
    const page = container.current?.ownerDocument;
    page?.addEventListener('pointerup', release);
    return () => page?.removeEventListener('pointerup', release);
  }, [release]);

  const position = ({ clientX, clientY }: PointerEvent): Pos2d => {
    const { left = 0, top = 0 } = container.current?.getBoundingClientRect() ?? {};
    return Pos2d.from(clientX - left, clientY - top);
  };
  return (
    <Container
      ref={container}
      role="group"
      aria-label={ariaLabel}
      className={className}
      style={style}
      tabIndex={0}
      $isPanning={scrollZoomer?.userIsPanning ?? false}
      // Before the things inside hear of it, as some of them keep the press to themselves.
      onPointerDownCapture={event => {
        if (isPressOnDiagram(event)) pressedAt.current = position(event);
        else if (event.button === kSecondaryButton) event.stopPropagation();
      }}
      onPointerDown={event => {
        if (isPressOnDiagram(event)) eventsDispatcher.onMouseDown({ type: 'viewport', viewport });
      }}
      onPointerMove={event => {
        const pos = position(event);
        if (event.buttons === 0) release(); // the button went up outside the window
        const fromPress = pressedAt.current && pos.subtract(pressedAt.current);
        if (fromPress && !eventsDispatcher.isDragMoving && isStill(fromPress.x, fromPress.y)) return;
        if (fromPress) container.current?.setPointerCapture(event.pointerId);
        eventsDispatcher.onMouseMove(pos);
      }}
      onPointerUp={release}
      onPointerCancel={release}
      onPointerEnter={() => {
        mouseState.setMouseIsOverGraph(true);
        eventsDispatcher.onMouseOver({ type: 'viewport', viewport });
      }}
      onPointerLeave={() => mouseState.setMouseIsOverGraph(false)}
      onWheel={event => {
        if (event.currentTarget.contains(event.target as Node)) eventsDispatcher.onMouseWheel(event.deltaY);
      }}
    >
      {children}
    </Container>
  );
});

interface SVGProps {
  diagram: DiagramViewModel;
  className?: string;
  children?: ReactNode;
}

/** Its content stands where the diagram's viewport shows it. */
export const SVG = observer(function SVG({ diagram: { viewport }, className, children }: SVGProps) {
  const { offset, scale } = viewport;
  return (
    <Layer className={className} aria-hidden>
      <defs>
        <DropShadowFilter />
      </defs>
      <g transform={`translate(${offset.x} ${offset.y}) scale(${scale})`}>{children}</g>
    </Layer>
  );
});

/** It reaches further out of low nodes than filters do by themselves. */
const DropShadowFilter = () => (
  <filter id={kDropShadowFilterId} x="-20%" y="-50%" width="140%" height="200%">
    <feGaussianBlur in="SourceAlpha" stdDeviation="3" />
    <feComponentTransfer>
      <feFuncA type="linear" slope="0.5" />
    </feComponentTransfer>
    <feMerge>
      <feMergeNode />
    </feMerge>
  </filter>
);

/** Above the nodes: the line that is being drawn, and the one into which a function would go. */
const TransientContent = observer(function TransientContent({ diagram }: { diagram: DiagramViewModel }) {
  const { dragDrop, activeDropzone, traits } = diagram;
  const drawn = dragDrop?.draggingLine;
  const target = activeDropzone?.dropzoneEntity;
  const entered =
    target?.entityType === 'connection' && dragDrop?.canDropOntoConnection(target) ? target.line(traits) : undefined;
  if (!drawn && !entered) return null;
  return (
    <Above diagram={diagram}>
      {drawn && <Line model={drawn} />}
      {entered && <InsertAffordance {...entered} />}
    </Above>
  );
});

const Container = styled.div<{ $isPanning: boolean }>`
  position: relative;
  /* Not hidden: then the browser would scroll to fields outside when they get the focus. */
  overflow: clip;
  cursor: ${({ $isPanning }) => ($isPanning ? 'grabbing' : 'default')};
  touch-action: none;
  user-select: none;

  &:focus {
    outline: none;
  }
  &:focus-visible {
    outline: 1px solid ${({ theme }) => theme.focusColor};
    outline-offset: -1px;
  }
`;

const Layer = styled.svg`
  position: absolute;
  inset: 0;
  width: 100%;
  height: 100%;
`;

const Above = styled(SVG)`
  z-index: 2;
  pointer-events: none;
`;
