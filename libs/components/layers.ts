/**
 * Everything that lies open above a page: popups, menus, tooltips and dialogs, in the order in which they opened. Escape
 * closes the topmost one, once for each press of the key, and no other part of the program gets that key. A press of the
 * mouse closes what it lies outside of, from the top down to the layer that it lies in.
 *
 * What opens for the user to answer gets the keyboard, also from another window of the program, and neither the press that
 * opened it nor one beside it takes that away again. When it closes, the element that had the keyboard before gets it back. A
 * layer that never had it, as a hint, moves nothing.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { watchFingerDrags } from './finger-drags';
import { watchFinishedTyping } from './finished-typing';
import { constrainTab } from './focus-in-layers';
import { watchPresses } from './presses';
import { settleTyping } from './settle-typing';

export interface Layer {
  /** All that the layer draws, a cover over the page included. */
  element(): Element | null | undefined;
  /** What opens and closes the layer itself: a press there is left to it. */
  anchor?(): Element | null | undefined;
  /** What can have the keyboard. Without it the layer's content sees to that by itself. */
  box?(): HTMLElement | null;
  /** Whether the box gets the keyboard as it opens, unless its content has taken it already. */
  takesKeyboard?: boolean;
  /** A mere hint has none: the key goes to the layer below. One that must not close now does nothing, and keeps it. */
  close?(reason: 'escape-key' | 'outside-press', event: Event): void;
}

interface OpenLayer {
  order: number;
  current: Layer;
  /** Had the keyboard before. */
  former: Element | null;
  tookKeyboard?: boolean;
  /** As it closed. */
  hadKeyboard?: boolean;
}

/** The builder's graph keeps Escape from closing the dialog it lies in. */
const kBuilderGraph = '[class*="custom-calculation-builder__GraphContainer"]';
/** Where it is no layer itself, it closes by its own means, and everything else stays open. */
const kCalculationInfo = '[aria-labelledby="Calculation Info"], [aria-label="Calculation Info"]';

let comeToFront = () => {};

/** How this window gets the keyboard when another one of the program has it. */
export function supplyComeToFront(supplied: () => void): void {
  comeToFront = supplied;
}

class LayerStack {
  private layers: OpenLayer[] = [];
  /** What was on top when Escape went down. Fields inside may still take the key when it comes up again. */
  private underEscape: OpenLayer | undefined;
  private lastMousePress: MouseEvent | undefined;

  constructor(private readonly page: Document) {
    watchPresses(page, target => this.layers.findLast(({ current }) => current.element()?.contains(target)));
    watchFingerDrags(page);
    watchFinishedTyping(page, field => this.layers.some(({ current }) => current.element()?.contains(field)));
    page.addEventListener('mousedown', this.pressMouse, true);
  }

  add(layer: OpenLayer): void {
    if (this.layers.length === 0) this.listen();
    this.layers = [...this.layers, layer].sort((one, other) => one.order - other.order);
    const { box, takesKeyboard } = layer.current;
    layer.tookKeyboard = takesKeyboard;
    if (!takesKeyboard) return;
    if (this.page === document) comeToFront();
    this.lastMousePress?.preventDefault(); // the browser would move the focus to what was pressed
    const element = box?.();
    if (!element?.contains(this.page.activeElement)) element?.focus({ preventScroll: true });
  }

  /** While the elements are still there. */
  remove(layer: OpenLayer): void {
    const { activeElement } = this.page;
    // What was opened from inside closes with it.
    const within = this.layers.slice(this.layers.indexOf(layer));
    const hasKeyboard = this.hasNobodyKeyboard()
      ? layer.tookKeyboard
      : within.some(({ current }) => (current.box ?? current.element)()?.contains(activeElement));
    layer.hadKeyboard = layer.current.box && hasKeyboard;
    if (layer.current.element()?.contains(this.lastMousePress?.target as Node)) this.lastMousePress?.preventDefault();
    this.layers = this.layers.filter(other => other !== layer);
    if (this.layers.length === 0) this.unlisten();
  }

  /** Once the elements have gone, as fields may act on getting the focus. */
  giveKeyboardBack({ hadKeyboard, former }: OpenLayer): void {
    if (hadKeyboard && former?.isConnected && this.hasNobodyKeyboard()) {
      (former as HTMLElement).focus({ preventScroll: true });
    }
  }

  private hasNobodyKeyboard(): boolean {
    const { activeElement, body } = this.page;
    return !activeElement || activeElement === body;
  }

  /** Whether the target lies in a layer that opened after the one with this element. */
  isAbove(element: Element, target: Node): boolean {
    const at = this.layers.findIndex(({ current }) => current.element()?.contains(element));
    return this.layers.slice(at + 1).some(({ current }) => current.element()?.contains(target));
  }

  /** Keys then mean nothing to the page beneath. */
  get haveKeyboard(): boolean {
    const { activeElement } = this.page;
    return this.layers.some(({ current, tookKeyboard }) => tookKeyboard || current.element()?.contains(activeElement));
  }

  private listen(): void {
    this.page.addEventListener('keydown', this.press);
    this.page.addEventListener('keyup', this.release);
  }

  private unlisten(): void {
    this.page.removeEventListener('keydown', this.press);
    this.page.removeEventListener('keyup', this.release);
    this.underEscape = undefined;
  }

  private top(): OpenLayer | undefined {
    return this.layers.findLast(({ current }) => current.close);
  }

  private readonly press = (event: KeyboardEvent): void => {
    const top = this.top();
    if (event.key === 'Tab') this.bringBack(top, event);
    if (event.key !== 'Escape' || event.isComposing) return;
    this.underEscape = event.defaultPrevented ? undefined : top;
    if (top) event.preventDefault();
  };

  private readonly release = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape') return;
    const top = this.top();
    const isMeant = top !== undefined && top === this.underEscape;
    this.underEscape = undefined;
    if (!isMeant || event.defaultPrevented) return;
    event.stopPropagation();
    if (!this.isKeptByCalculations(top)) top.current.close?.('escape-key', event);
  };

  /** A control that went away has left the focus to the page. Tab must not go on from there, behind the box. */
  private bringBack(top: OpenLayer | undefined, event: KeyboardEvent): void {
    const box = top?.tookKeyboard && top.current.box?.();
    if (!box || !this.hasNobodyKeyboard()) return;
    box.focus({ preventScroll: true });
    constrainTab(box, event);
  }

  private isKeptByCalculations(top: OpenLayer): boolean {
    if (top.current.element()?.querySelector(kBuilderGraph)) return true;
    return [...this.page.querySelectorAll(`${kBuilderGraph}, ${kCalculationInfo}`)].some(
      keeper => !this.layers.some(({ current }) => current.element()?.contains(keeper)),
    );
  }

  private readonly pressMouse = (event: MouseEvent): void => {
    this.lastMousePress = event;
    const target = event.target as Node;
    this.settleBeside(target);
    for (const { current, tookKeyboard } of this.layers.toReversed()) {
      if (current.element()?.contains(target)) {
        // On the cover around a dialog, which can still be answered by key.
        if (tookKeyboard && !current.box?.()?.contains(target)) event.preventDefault();
        return;
      }
      if (!current.anchor?.()?.contains(target)) current.close?.('outside-press', event);
    }
  };

  /** The press may close the layer in which the user types, and the field would be gone before the focus leaves it. */
  private settleBeside(target: Node): void {
    const { activeElement: field } = this.page;
    const typedIn = this.layers.find(({ current }) => current.element()?.contains(field))?.current;
    if (!field || !typedIn || target === field || this.isAbove(field, target)) return;
    const { element, box = element } = typedIn;
    // What holds the field and was pressed itself is the ground around it.
    if (!box()?.contains(target) || target.contains(field)) settleTyping(this.page);
  }
}

const stacks = new WeakMap<Document, LayerStack>();

export function layersOf(page: Document): LayerStack {
  const stack = stacks.get(page) ?? new LayerStack(page);
  stacks.set(page, stack);
  return stack;
}

// A layer may open with the first press of all.
if (typeof document !== 'undefined') layersOf(document);

let opened = 0;

/** For a component that exists only while the layer is open. */
export function useLayer(layer: Layer, page: Document = document): void {
  // Both while drawing: what opens inside a layer at the same time is drawn after it but mounted before it, and a field in it
  // may take the focus as it is mounted.
  const [{ order, former }] = useState(() => ({ order: opened++, former: page.activeElement }));
  const entry = useRef<OpenLayer>({ order, former, current: layer });
  entry.current.current = layer;
  useLayoutEffect(() => {
    const stack = layersOf(page);
    stack.add(entry.current);
    return () => stack.remove(entry.current);
  }, []);
  useEffect(() => () => layersOf(page).giveKeyboardBack(entry.current), []);
}
