/** What the help panel says while the pointer is over parts of the chart. */
import { kChartViewTitle } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { HelpContent } from 'libs/varn-help';

/**
 * An entry for the content list of a HelpContent, not a help text that can be shown by itself.
 */
export const addAllChannelAnnotation = {
  icon: 'doubleclick',
  content: 'Double click to add an all-channel annotation.',
};

export const allChannelSelection = {
  icon: 'drag-horizontal',
  content: 'Drag left and right to create an all-channel selection.',
};

/**
 * The ${0} stands in plain quotes on purpose: localise fills it with the title of the chart. In
 * backticks it would become the number 0 before localise sees it.
 */
export const verticalScrollbarHelp = (
  <HelpContent
    title="Vertical Scroll"
    content={[
      {
        icon: 'scrollwheel-5',
        content: localise('chart-pane-help.scroll.help', 'Mouse wheel to vertically scroll the ${0}.', kChartViewTitle),
      },
      {
        icon: 'scrollwheel-5',
        shortcut: 'ctrl',
        content: localise(
          'chart-pane-help.scroll-with-control.help',
          'Mouse wheel with control in the ${0} to vertically scroll.',
          kChartViewTitle,
        ),
      },
    ]}
  />
);
