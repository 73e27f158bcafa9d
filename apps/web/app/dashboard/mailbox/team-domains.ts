import { domainOf } from '@zenqo/contracts/domain-of.ts'

/** Free-mail services: everybody at one of them is not a team. */
const PERSONAL_DOMAINS = new Set(
  `gmail.com googlemail.com outlook.com hotmail.com hotmail.co.uk hotmail.fr live.com msn.com yahoo.com yahoo.co.uk
  yahoo.fr ymail.com icloud.com me.com mac.com aol.com proton.me protonmail.com pm.me gmx.com gmx.de gmx.net web.de
  mail.com yandex.com zoho.com fastmail.com`.split(/\s+/),
)
const COMPOUND_SUFFIX = /\.(co|com|net|org|gov|ac)\.(uk|au|nz|br|jp|in)$/

/** "mail.example.co.uk" gives "example.co.uk". */
function registrableDomain(host: string): string {
  const labels = host
    .trim()
    .toLowerCase()
    .replace(/^www\./, '')
    .split('.')
    .filter(Boolean)
  return labels.slice(COMPOUND_SUFFIX.test(labels.join('.')) ? -3 : -2).join('.')
}

/** The company's domain in an address; empty for a free-mail address. */
export function teamDomainFromAddress(address: string): string {
  const at = address.lastIndexOf('@')
  const domain = at > 0 ? registrableDomain(address.slice(at + 1)) : ''
  return PERSONAL_DOMAINS.has(domain) ? '' : domain
}

/** The whole domain of an address at a company; null for a free-mail address: who writes from yahoo.com doesn't work there. */
export const companyDomainOf = (email: string | null | undefined): string | null =>
  email && teamDomainFromAddress(email) ? domainOf(email) : null

export const parseDomains = (text: string): string[] => [
  ...new Set(
    text
      .toLowerCase()
      .split(/[\s,;]+/)
      .filter(Boolean),
  ),
]
