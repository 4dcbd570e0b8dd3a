import { getHost } from 'shell/host/current-host';

/**
 * The folder that holds the program's support files: built-in plug-ins, worker scripts and hardware files. Apart from
 * the other settings because it is read while this module loads, before which the host must be set.
 */
export const kRootPackagePath = getHost().facts.program;
