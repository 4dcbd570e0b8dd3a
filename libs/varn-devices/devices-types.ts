/** The stored forms of a device's identity within its recording. */
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { settingPrimitive } from 'libs/serialiser/primitive';

export { DeviceProxyIdSchema } from 'libs/chart-dataset/output-subject';

/** For classes that the object-graph serialiser stores. */
export const DeviceProxyIdSchemaV1 = createSimpleSchema({
  className: settingPrimitive(),
  classGuid: settingPrimitive(),
  indexInClass: settingPrimitive(),
});
