/** Every service of the program, in the alphabetical order of their folders. */
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';

const units = import.meta.glob('../../services/*/*-service.{ts,tsx}');

/** One that cannot be loaded is missing, and the others are there. */
export async function loadServices(): Promise<void> {
  for (const [file, load] of Object.entries(units)) {
    const name = file.split('/').at(-2);
    await handleErrorAsync(load, {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: `The '${name}' feature is not working`,
      errorMessage: message => `Problem encountered when loading: ${message}`,
    });
  }
}
