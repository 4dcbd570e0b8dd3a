/** Gives datasets their annotations. To be imported once by a window that opens recordings, before it opens or saves one. */
import { setDatasetParts } from 'libs/chart-dataset/dataset-parts';
import './follow-subjects';
import { Annotation } from './annotation';
import { StandardAnnotations } from './standard-annotations';

setDatasetParts({
  annotations: {
    create: () => new StandardAnnotations(),
    makeAnnotation: options => new Annotation(options),
  },
});
