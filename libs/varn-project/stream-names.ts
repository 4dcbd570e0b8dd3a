/** The streams in which the files of projects and recordings keep their documents. Stored names: never change one. */
export const kSnapshotStreamName = 'snapshot';
export const kAuditHistoryStreamName = 'audit-history';
/** Of projects that came from a folder of an earlier version. */
export const kLegacyHistoryStreamName = 'legacy-history';
/** What was done since the snapshot, one action a line. */
export const kIncrementalStreamName = 'incremental';
/** Lines of the incremental stream that this program could not read, kept for one that can. */
export const kUnreadActionsStreamName = 'unread-actions';
/** Of a recording: names the last line that its snapshot contains, for comparison with the project's lines. */
export const kSnapshotPositionStreamName = 'snapshot-position';
/** Of a project: the ids of recordings that have left it, and whose files wait for the trash. */
export const kDepartedStreamName = 'departed';
/** Of a project: the ids of recordings that lie in its folder and are not in it, as the user was told. */
export const kToldStreamName = 'told';
/** Of a project: recordings whose own places other programs have taken, with those where they go on. */
export const kPlacesStreamName = 'places';
/** Of a project: the names that recordings were given and that their files do not have yet. */
export const kWishedNamesStreamName = 'wished-names';
