/** The engine as the models reach it: facades with promises, its module functions, its numbers and shared records. */
export * from 'engine/objects/zorbel';
export * from 'libs/zorbel-sys/zorbel-enums';
export {
  IChannelCalcs,
  IDatasetServices,
  type InterfaceMarker,
  ISetDatasetSamplingFakeSys,
  kISetDatasetSamplingFakeSysId,
  queryCast,
  requireCast,
} from 'libs/zorbel-sys/zorbel-interfaces';
export * from 'libs/zorbel-sys/zorbel-types';
export * from './apply-signal-calculation';
export * from './device-actions';
export * from './project-factory';
export * from './zorbel-device-manager';
export { type SessionResult, ZorbelProjectImpl } from './zorbel-project';
export * from './zorbel-recording';
export { reportZorbelResources } from './zorbel-resource-tracking';
