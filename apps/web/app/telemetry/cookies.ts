import { WEB_HOSTS } from './place.ts'

const EXPIRED = 'Max-Age=0; Expires=Thu, 01 Jan 1970 00:00:00 GMT; Path=/'

const hasCookie = (name: string) => document.cookie.split(';').some(entry => entry.split('=')[0]!.trim() === name)

/** Removes the cookie if it is there, for this host and for the product's whole domain. */
export function expireCookie(name: string) {
  if (!hasCookie(name)) return
  document.cookie = `${name}=; ${EXPIRED}`
  document.cookie = `${name}=; ${EXPIRED}; Domain=.${WEB_HOSTS[0]}`
}

export function cleanUp(...steps: (() => void)[]) {
  for (const step of steps) {
    try {
      step()
    } catch {
      // Cookies or storage are unavailable, so they hold nothing either.
    }
  }
}
