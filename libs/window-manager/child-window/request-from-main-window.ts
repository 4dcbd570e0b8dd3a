import { getErrorObject } from 'libs/varn-errors/handle-error';
import { getShell } from 'shell/page/current-shell';
import { kRequestChannel, type RequestResult, type WindowRequestInfo } from '../proxy-protocol';

/** Answered before it returns. Fails with the main window's error, or when the record cannot be copied to it. */
export function requestFromMainWindow(record: WindowRequestInfo): RequestResult | string[] {
  try {
    return getShell().messages.requestNow(kRequestChannel, record) as RequestResult | string[];
  } catch (thrown) {
    const error = getErrorObject(thrown);
    console.error(error.name, error.message);
    if (error.name !== 'DataCloneError' && error.message !== 'An object could not be cloned.') throw thrown;
    console.error(record);
    throw new Error(describeCloneFailure(error, record));
  }
}

const describeCloneFailure = ({ name, message }: Error, record: WindowRequestInfo): string =>
  [
    'Failed to send IPC request to main window.',
    '',
    'If you see this error, please report the following information to support and include',
    'steps of what you were doing at the time.',
    '',
    'Information for developers:',
    '',
    'Data being sent failed to be cloned. This can happen if you new up objects in the child window that',
    'are too complicated to send over to the main window (such as containing symbols).',
    'You may need to restructure how your code works such that this gets created within the',
    'main window instead (such as by creating the object from within a function call on a',
    'model that exists on the main window).',
    '',
    'Additional information from original error:',
    '',
    `Name: ${name}`,
    `Message: ${message}`,
    '',
    describeRecord(record),
  ].join('\n');

function describeRecord(record: WindowRequestInfo): string {
  try {
    return `Information attempted to send to main window: ${JSON.stringify(record)}`;
  } catch {
    return '';
  }
}
