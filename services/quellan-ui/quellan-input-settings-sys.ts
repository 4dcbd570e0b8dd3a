/** What can be plugged into an input of a Quellan. The engine tells it with the input's settings. */
export { InputHWType } from 'engine/protocol/enums';
