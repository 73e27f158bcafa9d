/** A drawn portrait. */
export const PHOTO = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" fill="#c9d6c3"/>
  <circle cx="32" cy="26" r="12" fill="#8a5a44"/><path d="M8 64a24 22 0 0 1 48 0z" fill="#34506b"/></svg>`,
)}`
