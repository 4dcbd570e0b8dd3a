/*
 * Wraps a component in an element whose pointer and mouse handlers belong to one LanesGestures
 * object, made once for each mounted component. What that object makes of the events comes back as
 * its state, which is read at every render and handed to the component as props. On unmounting the
 * object is released.
 */
import { kDraggedByFingers } from 'libs/components/finger-drags';
import { getDisplayName } from 'libs/components/hoc/get-display-name';
import styled from 'libs/varn-styled-components';
import { observer } from 'mobx-react-lite';
import { type ComponentType, type ReactNode, useEffect, useReducer, useState } from 'react';
import { type LanesGestureProps, type LanesGestureState, LanesGestures } from './lanes-gestures';

export interface LanesEventsProps extends LanesGestureProps {
  className?: string;
  children?: ReactNode;
}

export interface HandedToComponent extends LanesGestureState {
  onDraggingChanged(isDragging: boolean): void;
}

/** Puts a component into an element that takes all that the pointer does over it. Its children come after the component. */
export const withLanesEvents =
  () =>
  <Props extends object>(Wrapped: ComponentType<Props>) => {
    type OwnProps = Omit<Props, keyof HandedToComponent | keyof LanesEventsProps> & LanesEventsProps;
    const WithLanesEvents = observer((props: OwnProps) => {
      // The gestures keep their state outside React, so they get this to call for a new render;
      // the count itself is never read.
      const [, redraw] = useReducer((count: number) => count + 1, 0);
      const [gestures] = useState(() => new LanesGestures(props, redraw));
      // The object outlives the render that made it, so without this it would go on with the props
      // of the first one.
      gestures.setProps(props);
      useEffect(() => () => gestures.release(), [gestures]);
      const { children, ...passedOn } = props;
      // Later entries win: an onDraggingChanged from the caller replaces that of the gestures, and
      // the gesture state replaces props of the same name.
      const handed = {
        onDraggingChanged: gestures.setDragging,
        ...passedOn,
        ...gestures.state,
      } as unknown as Props;
      return (
        <Container
          {...kDraggedByFingers}
          ref={gestures.attach}
          data-testid="with-lanes-events"
          className={props.className}
          onPointerDown={gestures.capturePointer}
          onMouseDown={gestures.press}
          onMouseMove={gestures.move}
          onMouseOver={gestures.enter}
          onMouseLeave={gestures.leave}
          onMouseUp={gestures.letGo}
          onClick={gestures.click}
          onDoubleClick={gestures.doubleClick}
        >
          <Wrapped {...handed} />
          {children}
        </Container>
      );
    });
    WithLanesEvents.displayName = `withLanesEvents(${getDisplayName(Wrapped)})`;
    return WithLanesEvents;
  };

const Container = styled.div`
  user-select: none;
`;
