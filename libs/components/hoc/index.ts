/** The wrappers that views take from here. */
export { resizable } from './resizable';
export { withSizedContent } from './with-sized-content';
