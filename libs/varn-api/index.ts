export { addToVarnStore, addVarnApi, getVarnApi, type VarnApi } from './varn-api';
export { recordingPerformanceMetrics, toggleRecordingPerformanceMetrics } from './varn-api-preferences';
