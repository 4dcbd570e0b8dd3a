/**
 * Makes the records of earlier versions readable: loading a module below enters its classes in the object factory. To be
 * imported once by every window that opens documents.
 */
import './format/actions/action-bases';
import './format/actions/annotation-records';
import './format/actions/channel-records';
import './format/actions/device-records';
import './format/actions/meta-action';
import './format/actions/region-records';
import './format/actions/table-records';
import './format/legacy-dataset';
import './format/legacy-exported-recording-settings';
import './format/legacy-project';
import './format/legacy-recording';
import './format/legacy-signal-id';
import './format/legacy-subject-set';
import './format/legacy-subjects-collection';
import './format/legacy-undo-history';
import './format/readouts/legacy-time-readout-descriptor';
import './format/scheduler/legacy-recurring-interval-model';
import './format/scheduler/legacy-single-interval-model';
