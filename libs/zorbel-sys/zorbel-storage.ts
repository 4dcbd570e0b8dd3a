/** How the engine opens and keeps the files of projects and recordings. */
export { QelLockBytesFlags, QelStorageSysMode } from 'engine/protocol/enums';
