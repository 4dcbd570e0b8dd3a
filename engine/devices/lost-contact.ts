/** Why a device cannot sample until it is connected, or switched on, once more. */
const kNoContact = 'There is a problem communicating';
const kNoAnswer = 'Unable to start sampling because a device is not responding';

export const communicationProblem = (name: string, hint = 'Check its cable and power.'): string =>
  `${kNoContact} with ${name}. ${hint}`;
export const kNotResponding = `${kNoAnswer}. Switch it off and on.`;

/** Such a reason is shown against the device, and again when it is connected anew. */
export const isLostContact = (reason: string): boolean =>
  [kNoContact, kNoAnswer].some(start => reason.startsWith(start));
