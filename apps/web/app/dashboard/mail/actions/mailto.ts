import { decodeLeniently } from '@zenqo/contracts/mail/content-id.ts'

/** What a `mailto:` link fills in. */
export function readMailto(url: URL) {
  // In an address a plus sign is itself; in a subject, senders often mean a space by it.
  const addresses = new URLSearchParams(url.search.replaceAll('+', '%2B'))
  return {
    to: decodeLeniently(url.pathname),
    cc: addresses.get('cc') ?? '',
    bcc: addresses.get('bcc') ?? '',
    subject: url.searchParams.get('subject') ?? '',
    bodyText: url.searchParams.get('body') ?? '',
  }
}
