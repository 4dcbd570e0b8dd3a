/** The thread that has the files, on a drive for which each commit takes a second. */
import { DatabaseFile } from 'engine/service/storage/database-file';

const { transaction } = DatabaseFile.prototype;
DatabaseFile.prototype.transaction = function (work) {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000);
  transaction.call(this, work);
};
void import('engine/service/files-thread/main');
