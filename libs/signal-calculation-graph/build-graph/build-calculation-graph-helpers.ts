/** What the texts of calculations can do to the nodes of their diagram while it is read. */
export { exposeMetadataToJs } from 'libs/signal-calculation-functions/function-results';
