import { z } from 'zod';
import { answers, defineCall, definePost } from './message';

/** Its answer comes behind every event sent before. */
export const kPing = defineCall('service.ping', z.object({}), answers<undefined>());

/** Tests what happens when the service dies. */
export const kKillService = definePost('service.kill', z.object({}));

/** The service's log stands under this name, for whoever looks why it died. */
export const kNameLog = definePost('service.log', z.object({ fileName: z.string() }));

/** What a page's worker is told at its start; answered when the service is ready to work for it. */
export const kStartWorker = defineCall(
  'service.worker',
  z.looseObject({ isSampling: z.boolean(), compiledPluginsFolder: z.string(), disabledClasses: z.array(z.string()) }),
  answers<undefined>(),
);
