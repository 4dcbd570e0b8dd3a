export { AnnotationBar } from './annotation-bar';
export { InteractiveAnnotationBar, InteractivePreviewAnnotationBar } from './interactive-annotation-bar';
export { LaneAnnotation, LaneAnnotations } from './lane-annotations';
