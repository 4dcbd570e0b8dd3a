import { getPath } from 'libs/file-utility/path';
import { getCompiledPluginsFolderPath } from 'libs/varn-config/app-paths';
import { allSupportedQelTestDeviceClassNames } from 'libs/varn-devices/devices-interfaces';
import { PluginsIO } from 'libs/varn-plugins/plugins-io';
import { addOpenDeviceJSFile, enableMultipleMockSerialPorts } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';

/** Brings the classes alone: the devices wait at the engine's mock serial ports. */
const kTestDevice = `exports.getDeviceClasses = () =>
  ${JSON.stringify(allSupportedQelTestDeviceClassNames)}.map(name => ({ getDeviceClassName: () => name }));
`;

/** A worker of the engine loads the test device plug-in. The next search finds its devices. */
export async function addTestDeviceToWorker(): Promise<void> {
  const file = getPath().join(getCompiledPluginsFolderPath(), 'TestDevice.js');
  getHost().writeText(file, kTestDevice);
  // The engine runs no plug-in that was not offered.
  await getHost().offerScript(file, new PluginsIO().fileMd5(kTestDevice));
  enableMultipleMockSerialPorts();
  addOpenDeviceJSFile(file);
}
