/** What keys do while the chart is the view in use, and how its selection is copied. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { getProject } from 'libs/varn-project/project-access';
import { copyAsText } from 'libs/varn-selection/copy-as-text';
import type { Selection } from 'libs/varn-selection/selection';
import type { ChartViewImpl } from '../chart-view-impl';
import { jumpToEndOfFile, jumpToNextBlock, jumpToPreviousBlock, jumpToStartOfFile } from './block-jumps';
import type { kChartKeys } from './chart-keys';
import { kLargeNudge, kSmallNudge, nudgeScroll, zoomAroundSelection } from './components/pane-scrollbar';

const kIgnoreInputTags: readonly string[] = ['INPUT', 'TEXTAREA'];

const getActiveChartView = (): ChartViewImpl | undefined =>
  getProject()?.anyActiveChartView as ChartViewImpl | undefined;

export function onDocumentKeyPress(event: KeyboardEvent): void {
  const { target } = event;
  if (!(target instanceof Element) || kIgnoreInputTags.includes(target.tagName)) return;
  const { scrollbar, main } = getActiveChartView() ?? {};
  if (scrollbar && handleKeyDown(event, scrollbar.blocksView, main?.shownSelection)) event.preventDefault();
}

type Keys = Pick<KeyboardEvent, 'code' | 'altKey' | 'ctrlKey' | 'shiftKey'>;

/** Answers whether the key is one of the chart's, also where it has nothing to do. */
export function handleKeyDown(keys: Keys, blocksView: BlocksView, selection: Selection | undefined): boolean {
  const { code, altKey, ctrlKey, shiftKey } = keys;
  const nudge = shiftKey ? kLargeNudge : kSmallNudge;
  const zoom = (direction: 'in' | 'out') => {
    if (ctrlKey) direction === 'in' ? blocksView.scrollable?.zoomIn() : blocksView.scrollable?.zoomOut();
    else if (altKey && selection) zoomAroundSelection(direction, blocksView, selection);
  };
  const actions: Record<keyof typeof kChartKeys, () => void> = {
    ArrowLeft: () => {
      if (altKey) jumpToPreviousBlock(blocksView);
      else if (ctrlKey) jumpToStartOfFile(blocksView);
      else nudgeScroll('left', blocksView, nudge);
    },
    ArrowRight: () => {
      if (altKey) jumpToNextBlock(blocksView);
      else if (ctrlKey) jumpToEndOfFile(blocksView);
      else nudgeScroll('right', blocksView, nudge);
    },
    Equal: () => zoom('in'),
    Minus: () => zoom('out'),
  };
  if (!Object.hasOwn(actions, code)) return false;
  actions[code as keyof typeof actions]();
  return true;
}

/** Leaves the event alone while a field has the focus or a text is marked, and without a selection. */
export function onDocumentCopy(event: ClipboardEvent): void {
  // Where the event arrives says only where the last press was.
  const isInField = document.activeElement?.matches('input, textarea, select, [contenteditable]');
  if (isInField || document.getSelection()?.isCollapsed === false) return;
  const { main } = getActiveChartView() ?? {};
  const selection = main?.shownSelection;
  if (!selection) return;
  void copyAsText(main.dataset, selection);
  event.preventDefault();
}
