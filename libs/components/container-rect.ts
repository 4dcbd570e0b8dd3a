/** Where an element stands in the window, as of its last layout. */
import { Rect2d } from 'libs/geometry';
import { type Maybe, maybe } from 'libs/utility/maybe';

export const maybeBoundingClientRect = (element: Element | null | undefined): Maybe<Rect2d> =>
  maybe(element).andThen(found => Rect2d.from(found.getBoundingClientRect()));

export const boundingClientRectOrEmpty = (element: Element | null | undefined): Rect2d =>
  maybeBoundingClientRect(element).unwrapOr(Rect2d.empty);
