import { autorun } from 'mobx';

/**
 * A `ref` for what moves with every frame, as while the view scrolls: the element is placed again whenever a value changes
 * that `place` has read, and its component is not drawn for it.
 */
export const placedBy =
  <Place extends Element>(place: (element: Place) => void) =>
  (element: Place): (() => void) =>
    autorun(() => place(element));
