/** The kinds of dialog, and how large and where each stands in the window. */
import { Size2d } from 'libs/geometry';
import type { CSSProperties } from 'react';

export enum ModalType {
  /** Inset from the edges of the window. */
  FullScreen = 0,
  Centered = 1,
  /** At the top, among the notifications. */
  Header = 2,
  /** As large as its content, within limits. */
  ResponsiveCentered = 3,
}

type Restriction = 'exact' | 'min' | 'max';

/** Lengths are in pixels. */
export interface ModalOptions {
  type: ModalType;
  width?: number;
  height?: number;
  modalBuffer?: number;
  maxWidth?: number;
  widthRestriction?: Restriction;
  heightRestriction?: Restriction;
}

/** Pixels between a dialog and the window's edges. */
export const kDefaultModalBuffer = 50;

interface WindowSize {
  w: number;
  h: number;
  /** Stands above everything, dialogs too. */
  menuBarHeight?: number;
}

/** No size is less than nothing, however small the window. */
export function getModalSize(windowSize: WindowSize, options: ModalOptions): Size2d {
  const size = (w: number, h: number) => Size2d.create(Math.max(0, w), Math.max(0, h)).unwrapOr(Size2d.zero);
  if (options.type === ModalType.ResponsiveCentered) return Size2d.zero;
  if (options.type !== ModalType.FullScreen) return size(options.width ?? 0, options.height ?? 0);
  const { modalBuffer = kDefaultModalBuffer } = options;
  return size(windowSize.w - 2 * modalBuffer, windowSize.h - 2 * modalBuffer);
}

/** A dialog that is larger than the window takes the window's size, so that its buttons stay within reach. */
export function getModalStyle(windowSize: WindowSize, buffer: number, options: ModalOptions): CSSProperties {
  const { type, maxWidth } = options;
  if (type === ModalType.ResponsiveCentered) return getResponsiveStyle(options);
  const { w, h } = getModalSize(windowSize, options);
  if (type === ModalType.FullScreen) {
    const inset = options.modalBuffer || buffer;
    const isNarrowed = maxWidth !== undefined && maxWidth < w;
    const side = isNarrowed ? inset + (w - maxWidth) / 2 : inset;
    return { top: inset, bottom: inset, left: side, right: side, width: isNarrowed ? maxWidth : w, height: h };
  }
  const width = Math.min(w, windowSize.w);
  // As much is left free below, so that the dialog stays in the middle.
  const height = Math.min(h, windowSize.h - 2 * (windowSize.menuBarHeight ?? 0));
  const top = type === ModalType.Header ? Math.min(buffer, windowSize.h - height) : (windowSize.h - height) / 2;
  return { top, left: (windowSize.w - width) / 2, width, height };
}

function getResponsiveStyle({ width, height, widthRestriction, heightRestriction }: ModalOptions): CSSProperties {
  return {
    position: 'absolute',
    top: '50%',
    left: '50%',
    translate: '-50% -50%',
    display: 'flex',
    flexDirection: 'column',
    ...(width ? { [widthRule[widthRestriction ?? 'exact']]: width } : undefined),
    ...(height ? { [heightRule[heightRestriction ?? 'exact']]: height } : undefined),
  };
}

const widthRule = { exact: 'width', min: 'minWidth', max: 'maxWidth' };
const heightRule = { exact: 'height', min: 'minHeight', max: 'maxHeight' };
