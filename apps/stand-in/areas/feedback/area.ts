import {
  FEEDBACK_PATH,
  type FeedbackRequest,
  feedbackRequestSchema,
} from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineRecord, defineRecords } from '../../records/records.ts'
import { defineArea } from '../area.ts'

const Outcome = z.enum(['sent', 'queued', 'delivery_failed', 'delivery_expired'])
/** How new feedback is answered. */
const nextOutcome = defineRecord<z.infer<typeof Outcome>>('feedback.outcome', 'sent')
/** By request id. */
const savedDeliveries = defineRecords<FeedbackRequest & { deliveryId: string }>('feedback.deliveries')

export default defineArea(({ record, records, signedIn }) => {
  const outcome = record(nextOutcome)
  const deliveries = records(savedDeliveries)
  return {
    [`POST ${FEEDBACK_PATH}`]: signedIn(
      async ({ request }) => {
        const feedback = await readBody(request, feedbackRequestSchema)
        let delivery = deliveries.get(feedback.requestId)
        if (!delivery) {
          const status = outcome.get()
          if (status === 'queued') return Response.json({ status }, { status: 202 })
          if (status !== 'sent') return Response.json({ error: { code: status } }, { status: 409 })
          delivery = { ...feedback, deliveryId: crypto.randomUUID() }
          deliveries.set(feedback.requestId, delivery)
          console.log(`[stand-in] feedback (${feedback.kind}): ${JSON.stringify(feedback.message)}`)
        }
        return Response.json({ status: 'sent', deliveryId: delivery.deliveryId })
      },
      { requiresScope: true },
    ),
    'GET /stand-in/feedback': () => Response.json([...deliveries.values()]),
    'PUT /stand-in/feedback/outcome': async ({ request }) => {
      outcome.set(await readBody(request, Outcome))
      return noContent()
    },
  }
})
