export { PhysicalDeviceInfoModel } from './physical-device-info';
