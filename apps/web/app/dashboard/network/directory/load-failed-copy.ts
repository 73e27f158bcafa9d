/**
 * Wording for a directory that failed before any rows were known.
 */
export const LOAD_FAILED_COPY = { title: 'This view could not load', body: 'Try opening this view again.' }
