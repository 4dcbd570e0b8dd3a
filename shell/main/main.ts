/** The program starts here, and ends with the code that tells how it went. */
import { tellFailedStart } from './failed-start';

process.exit(await import('./start').then(({ start }) => start()).then(() => 0, tellFailedStart));
