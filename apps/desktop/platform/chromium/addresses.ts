/**
 * The browser serves no scheme of an application's own. It shows `app://zenqo/…` as `http://zenqo.localhost/…`, which
 * keeps its origin over restarts and counts as secure. Nothing but this provider ever sees the second form.
 */
export interface Addresses {
  /** Sets the application's scheme. */
  declare(scheme: string): void
  toBrowser(url: string): string
  toHost(url: string): string
  /** Translates every address of the application's own in a text, such as a policy. */
  translate(text: string): string
}

export function createAddresses(): Addresses {
  let own = /(?!)/
  let ownScheme = ''
  return {
    declare(scheme) {
      ownScheme = scheme
      own = new RegExp(`\\b${scheme}://([a-z0-9-]+)(?![:\\w.-])`, 'g')
    },
    toBrowser: url =>
      url.startsWith(`${ownScheme}://`) ? url.replace(/^[^/]+\/\/([^/?#]+)/, 'http://$1.localhost') : url,
    toHost: url => (ownScheme ? url.replace(/^http:\/\/([a-z0-9-]+)\.localhost(?=[/?#]|$)/, `${ownScheme}://$1`) : url),
    translate: text => text.replace(own, 'http://$1.localhost'),
  }
}
