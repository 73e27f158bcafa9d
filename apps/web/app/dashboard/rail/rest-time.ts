/** A row that the pointer leaves sooner was only crossed on the way to something else. */
export const REST_MS = 500
