import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'
import { billingCheckoutSchema, type BillingSnapshot, type Plan } from '@zenqo/contracts/settings/billing.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { defineRecord } from '../../records/records.ts'
import { DAY_MS } from '../../sample/world/moments.ts'
import { defineArea } from '../area.ts'

const PLANS: Plan[] = [
  { tier: 'free', name: 'Free', lookupKey: 'free', unitAmount: 0, currency: 'usd', interval: null },
  { tier: 'pro', name: 'Pro', lookupKey: 'pro_monthly', unitAmount: 2900, currency: 'usd', interval: 'month' },
  { tier: 'team', name: 'Team', lookupKey: null, unitAmount: null, currency: null, interval: null },
]

const Subscription = z.enum(['none', 'active', 'ending', 'past_due'])
const subscription = defineRecord<z.infer<typeof Subscription>>('billing.subscription', 'none')

export default defineArea(({ signedIn, record, time }) => ({
  'GET /api/billing': signedIn(() => {
    const state = record(subscription).get()
    const live = state !== 'none'
    const status = state === 'ending' ? 'active' : state
    return Response.json({
      tier: live ? 'pro' : 'free',
      live,
      status: live ? status : null,
      currentPeriodEnd: live ? new Date(time.now() + 20 * DAY_MS).toISOString() : null,
      cancelAtPeriodEnd: state === 'ending',
      hasCustomer: live,
      plans: PLANS,
    } satisfies BillingSnapshot)
  }),
  'POST /api/billing/checkout': signedIn(async ({ request }) => {
    const { lookupKey } = await readBody(request, billingCheckoutSchema)
    if (!PLANS.some(plan => plan.lookupKey === lookupKey && plan.unitAmount)) throw new HttpError(404)
    return Response.json({ url: `${API_ORIGIN}/billing/checkout` })
  }),
  'POST /api/billing/portal': signedIn(() => Response.json({ url: `${API_ORIGIN}/billing/portal` })),
  'GET /billing/checkout': () => new Response('Checkout. The sample server takes no payments.'),
  'GET /billing/portal': () => new Response('Billing portal. The sample server has no cards or invoices.'),
  'PUT /stand-in/subscription': async ({ request }) => {
    record(subscription).set(await readBody(request, Subscription))
    return noContent()
  },
}))
