export { localise } from './localise';
