/** Reads and writes stored actions. The records of an undo, which hold an action each, are made with `user-action-record`. */
export { readUserAction } from './stored-actions';
export { readSimpleUserAction, writeUserAction } from './user-action-record';
