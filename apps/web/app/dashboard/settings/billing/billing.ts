import {
  billingAddressSchema,
  billingSnapshotSchema,
  type BillingSnapshot,
  type Plan,
} from '@zenqo/contracts/settings/billing.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'

const BILLING_PATH = '/api/billing'
const LOAD_TIMEOUT_MS = 20_000

const COPY = {
  loadFailed: 'Plans could not be loaded.',
  openFailed: 'Billing could not be opened. Try again.',
  pastDue: 'Payment due. Update your card in Manage billing.',
}

export const PORTAL = 'portal'

export function formatPlanPrice({ unitAmount, currency, interval }: Plan, locale?: string): string | null {
  if (unitAmount === null || !currency) return null
  const format = new Intl.NumberFormat(locale, { style: 'currency', currency: currency.toUpperCase() })
  const price = format.format(unitAmount / 10 ** (format.resolvedOptions().maximumFractionDigits ?? 2))
  return interval ? `${price} per ${interval}` : price
}

export function currentPlanNote({ status, live, currentPeriodEnd, cancelAtPeriodEnd }: BillingSnapshot): string | null {
  if (status === 'past_due') return COPY.pastDue
  if (!live || !currentPeriodEnd) return null
  const date = new Date(currentPeriodEnd).toLocaleDateString(undefined, { dateStyle: 'medium' })
  return `${cancelAtPeriodEnd ? 'Ends' : 'Renews'} ${date}`
}

interface BillingState {
  snapshot: BillingSnapshot | null
  error: string | null
  /** The tier whose checkout is being opened, or `PORTAL`. */
  pending: string | null
}

export function createBilling({ call, lifetime }: StoreContext, openAddress: (url: string) => void) {
  const { update, ...store } = createViewState<BillingState>({ snapshot: null, error: null, pending: null })
  const nextLoadSignal = supersedingSignals(lifetime)

  async function load() {
    const signal = nextLoadSignal()
    const request = { signal, timeoutMs: LOAD_TIMEOUT_MS, schema: billingSnapshotSchema }
    const snapshot = await call(BILLING_PATH, request).catch(() => null)
    if (signal.aborted) return
    if (!snapshot) return update({ error: COPY.loadFailed })
    const { error } = store.getState()
    // Why a checkout did not open is still to be read.
    update({ snapshot, error: error === COPY.loadFailed ? null : error })
  }

  async function open(pending: string, route: string, body: object) {
    update({ pending, error: null })
    try {
      const { url } = await call(`${BILLING_PATH}/${route}`, { body, signal: lifetime, schema: billingAddressSchema })
      openAddress(url)
      update({ pending: null })
    } catch {
      update({ pending: null, error: COPY.openFailed })
    }
  }

  return {
    ...store,
    load,
    openCheckout: ({ tier, lookupKey }: Plan) => open(tier, 'checkout', { lookupKey }),
    openPortal: () => open(PORTAL, 'portal', {}),
  }
}
