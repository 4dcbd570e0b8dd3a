/** The streams in which the files of projects and recordings keep their documents. Stored names: never change one. */
export const kSnapshotStreamName = 'snapshot';
export const kAuditHistoryStreamName = 'audit-history';
/** Of projects that came from a folder of an earlier version. */
export const kLegacyHistoryStreamName = 'legacy-history';
/** What was done since the snapshot, one action a line. */
export const kIncrementalStreamName = 'incremental';
