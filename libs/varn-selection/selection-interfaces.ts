/** The properties view shows a selection under this id. */
export const kSelectionPropertiesId = 'SelectionProperties';
