/*
 * Gives the page's start a way to load the main module and turns `later` links into preloads.
 */
import { noteStart } from 'shell/host/noted-start';
import { startMainPage } from 'shell/page/boot-main';

noteStart(startMainPage(async () => (await import('./main')).started));
for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel=later]')) link.rel = 'modulepreload';
