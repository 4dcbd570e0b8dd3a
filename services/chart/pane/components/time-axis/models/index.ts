export { TimeAxisModel } from './time-axis';
