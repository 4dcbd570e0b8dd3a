import { noteStart } from 'shell/host/noted-start';
import { startMainPage } from 'shell/page/boot-main';

noteStart(startMainPage(async () => (await import('./main')).started));
