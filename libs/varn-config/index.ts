/** What the program knows of its computer, its user and its own build. */
import { getPath } from 'libs/file-utility/path';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { isProductionBuild } from './build-kind';
import webHosts from './web-hosts.json';

export {
  getAppDataPath,
  getAppPath,
  getLocalAppDataPath,
  getLoggingPath,
  getOsDocumentPath,
  getZorbelLoggingPath,
} from './app-paths';
export { getExecutablePath, isProductionBuild, overrideIsProductionBuild, PRODUCT_NAME } from './build-kind';

export type Platform = 'windows' | 'mac' | 'linux';

const platforms: Record<string, Platform> = { win32: 'windows', darwin: 'mac', linux: 'linux' };

export function getPlatform(): Platform {
  const { system } = getHost().facts;
  const platform = platforms[system];
  if (!platform) {
    const supported = Object.values(platforms).map(name => `"${name}"`);
    throw new Error(`Unsupported platform: ${system}. Tarvix only supports ${supported.join(' and ')}`);
  }
  return platform;
}

export const isMacArm64 = (): boolean => getPlatform() === 'mac' && getHost().facts.processor === 'arm64';

/** Stored with the user's saved actions. */
export function getUser(): string {
  const { USER, USERNAME } = getHost().facts.environment;
  return USER || USERNAME || '';
}

/** True only in builds that developers make for themselves. */
export const isDevelopment = (): boolean => getHost().facts.build.development;

/** True only while automatic tests drive the program. */
export const isTest = (): boolean => getHost().facts.build.test;

/** Where a native module lies; whether it exists is not looked at. */
export function findNativePackage(requested: string): Path {
  const path = getPath();
  const folder = isProductionBuild() ? 'native-packages~~' : path.join('build-native~~', 'Debug');
  return path.join(getHost().facts.program, folder, path.basename(requested));
}

/** The place of a file that comes with the release notes. */
export const getReleaseNotesPath = (file: string): Path => getPath().join(getHost().facts.program, file);

/** Help pages are found under this address by their file names; a changed page is published under a new one. */
export const kSupportUrlBase = `${webHosts.support}/varnel-tarvix/`;

/** Lists the Quellan models that work with the program. */
export const kDevicesOnlineSupportUrl = `${webHosts.support}/articles/supported-quellan-devices`;
