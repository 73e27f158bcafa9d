import { parseUrl } from '@zenqo/contracts/parse-url.ts'

const BETWEEN_WORDS = /[\s"'“”‘’«»<>()[\],;!]+/
/** Endings with which a word reads as an address even without a scheme, other than "Node.js" or "plan.pdf". */
const DOMAIN = /\.(?:com|net|org|edu|gov|info|biz|bank|app|dev|(?![jt]s$)[a-z]{2})$/

function hostIn(word: string): string | null {
  if (!word.includes('.')) return null
  const hasScheme = /^https?:/i.test(word)
  const host = parseUrl(hasScheme ? word : `https://${word}`)?.hostname.replace(/\.$/, '')
  return host && (hasScheme || host.startsWith('www.') || DOMAIN.test(host)) ? host.replace(/^www\./, '') : null
}

/** Whether the text of a link reads as an address, but of another host than the one that it opens. */
export function namesAnotherHost(label: string, href: string): boolean {
  const target = parseUrl(href)?.hostname
  if (!target) return false
  return label.split(BETWEEN_WORDS).some(word => {
    const host = hostIn(word)
    return host !== null && target !== host && !target.endsWith(`.${host}`)
  })
}
