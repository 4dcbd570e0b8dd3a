/*
 * Shows the versions of the program, the browser engine and Node.js in a message box.
 */
import { PRODUCT_NAME } from 'libs/varn-config/build-kind';
import { getHost } from 'shell/host/current-host';
import { getShell } from 'shell/page/current-shell';

export async function showAboutDialog(): Promise<void> {
  const { build, nodeVersion } = getHost().facts;
  // `Chrome/120.0` becomes `Chrome 120.0`. Without a match this is undefined, and `filter` drops
  // its line.
  const browser = /(?:Edg|Chrome)\/[\d.]+/.exec(navigator.userAgent)?.[0].replace('/', ' ');
  await getShell().dialogs.messageBox({
    type: 'info',
    title: `About ${PRODUCT_NAME}`,
    message: `${PRODUCT_NAME} ${build.version}`,
    detail: [`Build ${build.buildNumber}`, browser, `Node.js ${nodeVersion}`].filter(Boolean).join('\n'),
    buttons: ['OK'],
  });
}
