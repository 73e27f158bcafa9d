export const cspWith = (images: string) =>
  [
    "default-src 'none'",
    "script-src 'none'",
    "style-src 'unsafe-inline'",
    `img-src ${images}`,
    "font-src 'none'",
    "media-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join('; ')

/** For documents that are only measured: an unopened mail must not tell its sender anything. */
export const PROBE_CSP = cspWith("'none'")
export const READING_CSP = cspWith('https: data: blob: zenqo-mail-attachment:')
