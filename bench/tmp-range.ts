/*
 * Passes on the measurement of the range table under a second name.
 */
import measure from './range-table';
export default measure;
