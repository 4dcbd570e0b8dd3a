/** Tests of what takes part in properties views. */
export {
  isPropertiesPanelsContainer,
  type PropertiesPanelsContainer,
} from 'libs/varn-properties/models/panels-container';
export { isVarnViewModel as isPropertiesPanel } from './api-base';
