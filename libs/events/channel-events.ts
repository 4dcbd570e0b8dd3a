/** Half the width of the stem that marks an event in a channel; the event's rectangle starts this far to its left. */
export const kEventStemHalfWidthPixels = 0.5;

/** A model of the events drawn in channels that takes clicks and shows a popup. */
export interface ChannelsEventInteractivity {
  closeEventPopup(): void;
}

export const hasChannelsEventInteractivity = (object: unknown): object is ChannelsEventInteractivity =>
  typeof (object as Partial<ChannelsEventInteractivity> | null | undefined)?.closeEventPopup === 'function';
