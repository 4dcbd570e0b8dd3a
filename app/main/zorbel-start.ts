import { getPath } from 'libs/file-utility/path';
import { findNativePackage, isProductionBuild } from 'libs/varn-config';
import { handleError } from 'libs/varn-errors/handle-error';
import { registerSegFaultHandler, setPathToQuellanEnablers } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';

let crashHandlerIsSet = false;

/** First of all, so that a crash during the start is noted too. A failure is shown on the error screen. */
export function startZorbel(): void {
  tellProcessId();
  handleError(
    () => {
      connectSegFaultHandler();
      configureZorbel();
    },
    { type: 'fatal', errorMessage: message => `Tarvix could not load a required module: Zorbel. Error: ${message}` },
  );
}

/** For debuggers; those who build the engine themselves also find it in a file beside it. */
function tellProcessId(): void {
  const { processId } = getHost().facts;
  console.log(`Renderer process id: ${processId}. This is the process you should attach to when debugging Zorbel.`);
  const file = findNativePackage('renderer.pid');
  if (isProductionBuild() || !getHost().exists(getPath().dirname(file))) return;
  handleError(() => getHost().writeText(file, String(processId)));
}

function connectSegFaultHandler(): void {
  if (crashHandlerIsSet) return;
  registerSegFaultHandler('crash.log', exitCode => console.error('SegFault with code:', exitCode));
  crashHandlerIsSet = true;
}

const configureZorbel = (): void => setPathToQuellanEnablers(findNativePackage('Quellan'));
