/** How long typing has to pause until a field hands over its text by itself. */
export const kCommitDelayMs = 300;
