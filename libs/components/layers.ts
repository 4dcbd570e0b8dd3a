/**
 * Everything that lies open above a page: popups, menus, tooltips and dialogs, in the order in which they opened. Escape
 * closes the topmost one, once for each press of the key, and no other part of the program gets that key. A press of the
 * mouse closes what it lies outside of, from the top down to the layer that it lies in.
 */
import { useLayoutEffect, useRef, useState } from 'react';

export interface Layer {
  /** All that the layer draws, a cover over the page included. */
  element(): Element | null | undefined;
  /** What opens and closes the layer itself: a press there is left to it. */
  anchor?(): Element | null | undefined;
  /** A mere hint has none: the key goes to the layer below. One that must not close now does nothing, and keeps it. */
  close?(reason: 'escape-key' | 'outside-press', event: Event): void;
}

interface OpenLayer {
  order: number;
  current: Layer;
}

/** The builder's graph keeps Escape from closing the dialog it lies in. */
const kBuilderGraph = '[class*="custom-calculation-builder__GraphContainer"]';
/** Where it is no layer itself, it closes by its own means, and everything else stays open. */
const kCalculationInfo = '[aria-labelledby="Calculation Info"], [aria-label="Calculation Info"]';

class LayerStack {
  private layers: OpenLayer[] = [];
  /** What was on top when Escape went down. Fields inside may still take the key when it comes up again. */
  private underEscape: OpenLayer | undefined;

  constructor(private readonly page: Document) {}

  add(layer: OpenLayer): () => void {
    if (this.layers.length === 0) this.listen();
    this.layers = [...this.layers, layer].sort((one, other) => one.order - other.order);
    return () => {
      this.layers = this.layers.filter(other => other !== layer);
      if (this.layers.length === 0) this.unlisten();
    };
  }

  /** Whether the target lies in a layer that opened after the one with this element. */
  isAbove(element: Element, target: Node): boolean {
    const at = this.layers.findIndex(({ current }) => current.element()?.contains(element));
    return this.layers.slice(at + 1).some(({ current }) => current.element()?.contains(target));
  }

  /** Whether the element lies in the layer that Escape closes. */
  isTopmost(element: Element): boolean {
    return Boolean(this.top()?.current.element()?.contains(element));
  }

  private listen(): void {
    this.page.addEventListener('keydown', this.press);
    this.page.addEventListener('keyup', this.release);
    this.page.addEventListener('mousedown', this.pressMouse, true);
  }

  private unlisten(): void {
    this.page.removeEventListener('keydown', this.press);
    this.page.removeEventListener('keyup', this.release);
    this.page.removeEventListener('mousedown', this.pressMouse, true);
    this.underEscape = undefined;
  }

  private top(): OpenLayer | undefined {
    return this.layers.findLast(({ current }) => current.close);
  }

  private readonly press = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.isComposing) return;
    const top = this.top();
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

  private isKeptByCalculations(top: OpenLayer): boolean {
    if (top.current.element()?.querySelector(kBuilderGraph)) return true;
    return [...this.page.querySelectorAll(`${kBuilderGraph}, ${kCalculationInfo}`)].some(
      keeper => !this.layers.some(({ current }) => current.element()?.contains(keeper)),
    );
  }

  private readonly pressMouse = (event: MouseEvent): void => {
    const target = event.target as Node;
    for (const { current } of this.layers.toReversed()) {
      if (current.element()?.contains(target)) return;
      if (!current.anchor?.()?.contains(target)) current.close?.('outside-press', event);
    }
  };
}

const stacks = new WeakMap<Document, LayerStack>();

export function layersOf(page: Document): LayerStack {
  const stack = stacks.get(page) ?? new LayerStack(page);
  stacks.set(page, stack);
  return stack;
}

let opened = 0;

/** For a component that exists only while the layer is open. */
export function useLayer(layer: Layer): void {
  // Counted while drawing, as what opens inside a layer at the same time is drawn after it but mounted before it.
  const [order] = useState(() => opened++);
  const entry = useRef<OpenLayer>({ order, current: layer });
  entry.current.current = layer;
  useLayoutEffect(() => layersOf(layer.element()?.ownerDocument ?? document).add(entry.current), []);
}
