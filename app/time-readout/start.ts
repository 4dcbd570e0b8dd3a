import { startChildPage } from 'shell/page/boot-child';

void startChildPage(() => import('./main'));
