/*
 * Boots the readout page, passing its dynamic import as a function.
 */
import { noteStart } from 'shell/host/noted-start';
import { startChildPage } from 'shell/page/boot-child';

noteStart(startChildPage(() => import('./main')));
