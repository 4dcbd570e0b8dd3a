/**
 * Whether a plug-in may run. It is a program with all rights of this one, so those of the user run only after the user has
 * said so, for exactly the files that are there now. What comes with the program is trusted.
 */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { getPath } from 'libs/file-utility/path';
import { checkDeviceJSFileIntegrity } from 'libs/zorbel';
import { action, observable } from 'mobx';
import type { Path } from 'shell/host/host';
import { isBuiltIn, pluginFiles } from './plugin-storage';
import { type PluginFailure, pluginFailure } from './plugins-error';
import { PluginsIO } from './plugins-io';
import type { PluginDescriptor } from './plugins-util';

const kTrustedFiles = 'trustedfiles';
const kPerformIntegrityCheck = 'performintegritycheck';

/** As the engine answers them. */
export enum FileIntegrity {
  kPluginFileIntegrityOk = 0,
  kDeviceFileIntegrityErrorGeneral = 1,
  kDeviceFileIntegrityErrorSigMissing = 2,
  kPluginFileIntegrityErrorSigIncorrect = 3,
}

/** On unless a developer has turned it off: then every plug-in runs without a question. */
export class IntegrityCheckSetting {
  @observable accessor check = getUserPreferencesStore().getUserPreference(kPerformIntegrityCheck) !== false;

  @action toggleCheck(): void {
    this.check = !this.check;
    getUserPreferencesStore().setUserPreference(kPerformIntegrityCheck, this.check);
  }
}

export const getIntegrityCheckSetting = (): IntegrityCheckSetting => new IntegrityCheckSetting();

type Digests = Readonly<Record<Path, string>>;
const trustedDigests = (): Digests => (getUserPreferencesStore().getUserPreference(kTrustedFiles) ?? {}) as Digests;

export class PluginIntegrity {
  constructor(readonly io: PluginsIO) {}

  /** By its place and content, so that a file that has changed or moved is not. */
  isFileTrusted(file: Path): boolean {
    try {
      return trustedDigests()[file] === this.io.digestOf(file);
    } catch {
      return false;
    }
  }
  /** Does nothing for a file that cannot be read. */
  setFileAsTrusted(file: Path): void {
    try {
      const digest = this.io.digestOf(file);
      getUserPreferencesStore().setUserPreference(kTrustedFiles, { ...trustedDigests(), [file]: digest });
    } catch {
      // It stays untrusted.
    }
  }
  /** Always answers, also when the engine has no answer. */
  checkPluginJSFileIntegrity(file: Path): Promise<FileIntegrity> {
    if (!getIntegrityCheckSetting().check) return Promise.resolve(FileIntegrity.kPluginFileIntegrityOk);
    return new Promise(resolve => {
      const fail = (error: unknown) => {
        console.warn(`The file ${file} could not be checked:`, error);
        resolve(FileIntegrity.kDeviceFileIntegrityErrorGeneral);
      };
      try {
        checkDeviceJSFileIntegrity(file, (error, answer) => {
          if (answer) resolve(answer.resultOfCheck);
          else fail(error);
        });
      } catch (error) {
        fail(error);
      }
    });
  }
}

const kScripts = ['.ts', '.js'];

/** Everything that runs when the plug-in does, not its entry file alone. */
const filesToTrust = (descriptor: PluginDescriptor, io: PluginsIO): Path[] => filesOf(descriptor, kScripts, io);

function filesOf(descriptor: PluginDescriptor, endings: readonly string[], io: PluginsIO): Path[] {
  const { dirname, join } = getPath();
  const folder = dirname(descriptor.absolutePath);
  return pluginFiles(descriptor, endings, io).map(file => join(folder, file));
}

/** The user's word for the plug-in as it is now. */
export function trustPlugin(descriptor: PluginDescriptor, integrity = new PluginIntegrity(new PluginsIO())): void {
  for (const file of filesToTrust(descriptor, integrity.io)) integrity.setFileAsTrusted(file);
}

export type OnPluginSignWarning = (
  descriptor: PluginDescriptor,
  message: string,
  /** "stop" leaves the plug-in out; anything else is the user's word for it. */
  reply: (answer: string) => void,
) => void;

export type TrustResult = { readonly type: 'trust established' } | PluginFailure;

export async function establishTrustForPlugin(
  descriptor: PluginDescriptor,
  onPluginSignWarning?: OnPluginSignWarning,
  integrity = new PluginIntegrity(new PluginsIO()),
): Promise<TrustResult> {
  const trusted = { type: 'trust established' } as const;
  if (isBuiltIn(descriptor)) return trusted;
  const unknown = filesToTrust(descriptor, integrity.io).filter(file => !integrity.isFileTrusted(file));
  const codes = await Promise.all(unknown.map(file => integrity.checkPluginJSFileIntegrity(file)));
  if (codes.every(code => code === FileIntegrity.kPluginFileIntegrityOk)) return trusted;

  const message = codes.includes(FileIntegrity.kPluginFileIntegrityErrorSigIncorrect)
    ? 'File signature is incorrect'
    : 'File did not come from a trusted source or has since been modified. To use it, authorise it for use on this computer.';
  const refusal = pluginFailure(descriptor, 'authentication', message, '');
  if (!onPluginSignWarning) return refusal;
  const answer = await new Promise<string>(reply => onPluginSignWarning(descriptor, message, reply));
  if (answer === 'stop') return refusal;
  trustPlugin(descriptor, integrity);
  return trusted;
}

// What has been run before

const kTriedPlugins = 'triedplugins';

type Trials = Readonly<Record<Path, { digest: string; ends: boolean }>>;
const trials = (): Trials => (getUserPreferencesStore().getUserPreference(kTriedPlugins) ?? {}) as Trials;

/** Of all that makes the plug-in what it is: also its tables, but for those of devices, which may write them themselves. */
export function digestOfPlugin(descriptor: PluginDescriptor, io: PluginsIO): string {
  const { basename, dirname } = getPath();
  const isDevice = basename(dirname(dirname(descriptor.absolutePath))) === 'Devices';
  return io.fileMd5(
    filesOf(descriptor, isDevice ? kScripts : [...kScripts, '.json'], io)
      .map(file => `${file}\0${io.digestOf(file)}`)
      .join('\n'),
  );
}

/** Nothing for a plug-in that has never been run as it is now. */
export function rememberedTrial(descriptor: PluginDescriptor, io: PluginsIO): { ends: boolean } | undefined {
  const trial = trials()[descriptor.absolutePath];
  return trial?.digest === digestOfPlugin(descriptor, io) ? trial : undefined;
}

export function rememberTrial(descriptor: PluginDescriptor, io: PluginsIO, ends: boolean): void {
  const trial = { digest: digestOfPlugin(descriptor, io), ends };
  getUserPreferencesStore().setUserPreference(kTriedPlugins, { ...trials(), [descriptor.absolutePath]: trial });
}
