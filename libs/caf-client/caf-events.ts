/** Hears events of subjects through the window's event map. */
export interface CAFObserver {
  onCAFEvent(subject: object, eventId: string, data: unknown): void;
}
