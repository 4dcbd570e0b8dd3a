export { HelpContent } from './help-components';
export { hoverHelp } from './with-help';
