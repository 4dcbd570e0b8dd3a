/** Stands before every value and time that is measured from the delta reference. */
export { kDeltaUISymbol } from 'libs/utility/time';
