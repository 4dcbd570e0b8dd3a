/** Annotations of a subject stay with its signals when the subject gets another name. */
import { findRenamedSubjects } from 'libs/chart-dataset/renamed-signals';
import { registerNameKeeper } from 'libs/undohistory/name-keepers';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import { z } from 'zod';

const RenamedSubjectsSchema = z.array(
  z.object({ recordingId: z.string(), from: z.string(), to: z.string(), annotationIds: z.array(z.string()) }),
);

registerNameKeeper({
  key: 'subjects of annotations',
  schema: RenamedSubjectsSchema,
  follow: changes => {
    const renamed: z.infer<typeof RenamedSubjectsSchema> = [];
    for (const recordingId of new Set(changes.flatMap(change => (change.of === 'signal' ? change.recordingId : [])))) {
      const { dataset } = lookupRecordingFromDataset({ id: recordingId }) ?? {};
      if (!dataset) continue;
      for (const { from, to } of findRenamedSubjects(dataset, changes)) {
        if (from === '' || to === '') continue;
        const annotationIds = dataset.annotations.map(annotations => annotations.renameSubject(from, to)).unwrapOr([]);
        renamed.push({ recordingId, from, to, annotationIds }); // also without any: some may come
      }
    }
    return renamed.length > 0 ? renamed : undefined;
  },
  putBack: renamed => {
    for (const { recordingId, from, to, annotationIds } of renamed) {
      const { dataset } = lookupRecordingFromDataset({ id: recordingId }) ?? {};
      if (!dataset) continue;
      // Those made since would be left without their subject.
      const isGone = !dataset.signals.items.some(({ subject }) => subject.nameMatches(to));
      dataset.annotations.map(annotations => annotations.renameSubject(to, from, isGone ? undefined : annotationIds));
    }
  },
});
