/*
 * Turns raw company signals into display text and links. Signal metadata is untyped, so each value
 * passes a type check before it reaches the describers or a link.
 */
import type { CompanySignal } from '@zenqo/contracts/company-detail.ts'
import { describeFunding, describeHeadcount } from '../../feed/signal-describers.ts'

/**
 * A value of the wrong type becomes null and isn't converted: the string "12" is no count here.
 */
const asNumber = (value: unknown) => (typeof value === 'number' ? value : null)
const asText = (value: unknown) => (typeof value === 'string' ? value : null)

/**
 * Null, zero and negative amounts all give null. An amount of 1500000 without a currency becomes
 * "1,500,000 USD" in a US locale.
 */
export const amountWithCurrency = (amount: number | null, currency: string | null): string | null =>
  amount && amount > 0 ? `${amount.toLocaleString()} ${currency || 'USD'}` : null

export function pressLink({ changeType, metadata }: CompanySignal): { url: string; source: string | null } | null {
  const url = asText(metadata?.['url'])
  return changeType === 'press' && url && /^https?:\/\//.test(url)
    ? { url, source: asText(metadata?.['source']) }
    : null
}

export const companySignalPresentation = (signal: CompanySignal) => ({
  kind: signal.changeType === 'funding' ? 'company_funding' : 'company_headcount_change',
  title: signal.title || defaultTitle(signal),
  /** An explicit null means that there is none. */
  detail: signal.detail === undefined ? signal.newValue : signal.detail,
})

function defaultTitle({ changeType, title, metadata }: CompanySignal): string {
  const { previousCount, newCount, direction, roundType, newAmount, currency } = metadata ?? {}
  if (changeType === 'headcount') {
    return describeHeadcount({
      previousCount: asNumber(previousCount),
      newCount: asNumber(newCount),
      direction: asText(direction),
    })
  }
  if (changeType === 'funding') {
    const amount = amountWithCurrency(asNumber(newAmount), asText(currency))
    return `Raised ${describeFunding({ round: asText(roundType), amount })}`
  }
  // Without a title the type itself is made readable: "people_joined" becomes "People joined".
  return title ?? changeType.replace(/[_-]+/g, ' ').replace(/^./, first => first.toUpperCase())
}
