const CURRENCY_SYMBOLS: Readonly<Record<string, string>> = { USD: '$', EUR: '€', GBP: '£' }

/** "$2.5M"; null for no amount. Other currencies than these three get no symbol. */
export function formatAmount(amount: number | null, currency: string | null): string | null {
  if (!amount || amount <= 0) return null
  const symbol = CURRENCY_SYMBOLS[currency ?? ''] ?? ''
  if (amount >= 1e9) return `${symbol}${(amount / 1e9).toFixed(1)}B`
  if (amount >= 1e6) return `${symbol}${(amount / 1e6).toFixed(1)}M`
  return amount >= 1e3 ? `${symbol}${(amount / 1e3).toFixed(0)}K` : `${symbol}${amount}`
}

export function formatHeadcount(count: number): string {
  if (count >= 1e6) return `${(count / 1e6).toFixed(1)}M`
  return count >= 1e3 ? `${(count / 1e3).toFixed(count < 1e4 ? 1 : 0)}K` : String(count)
}
