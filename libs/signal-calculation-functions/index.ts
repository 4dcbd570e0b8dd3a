/** The calculation functions of the window, for all who do not make a catalogue of their own. */
export * from './calculation-functions-access';
