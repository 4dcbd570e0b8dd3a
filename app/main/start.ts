import { startMainPage } from 'shell/page/boot-main';

void startMainPage(() => import('./main'));
