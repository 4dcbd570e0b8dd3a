export { getUIStore } from './ui-store-access';
export { AppStatus } from './varn-state-interfaces';
