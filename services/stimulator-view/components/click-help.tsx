import { HelpContent, hoverHelp } from 'libs/varn-help/index';

/** For controls whose help says only what a click does. */
export const clickHelp = (title: string, content: string) =>
  hoverHelp(<HelpContent title={title} content={[{ icon: 'click', content }]} />);
