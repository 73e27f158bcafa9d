import { approvalStatusSchema } from '@zenqo/contracts/chat/approval.ts'
import { asText, DAY_MS } from '../../../../sample/world/moments.ts'
import { approvalRecords, type Effect, propose } from '../../../actions/approval-records.ts'
import { decideApproval } from '../../../actions/decide-approval.ts'
import { scheduledSends } from '../../../actions/drafts/scheduled-sends.ts'
import { proposeSend } from '../../../actions/drafts/send-approval.ts'
import { REFUSED_ADDRESS } from '../../../mail/send.ts'
import { contactEntity } from '../lookup/people.ts'
import { draftTo } from './drafts.ts'
import { castOf, pick, scene, showCards } from './scene.ts'

const SOON_MS = 5000
const NO_DRAFT: Effect = {
  kind: 'respond',
  httpStatus: 409,
  answer: { ok: false, message: 'There is no draft to send.' },
  thenStatus: 'pending',
}

export const sendScenes = [
  scene('send', async turn => {
    const { server } = turn
    const { people } = await castOf(turn)
    const person = pick(people)

    const full = await draftTo(turn, person, 'The berth plan', {
      cc: [{ email: pick(people, 1).email }],
      bcc: [{ email: server.owner.personal.email }],
      bodyText: 'Here is the berth plan for Friday.',
      bodyHtml: '<p>Here is the <strong>berth plan</strong> for Friday.</p>',
      attachments: [
        { id: crypto.randomUUID(), filename: 'berth-plan.pdf', mimeType: 'application/pdf', size: 1_250_000 },
      ],
    })
    showCards(turn, proposeSend(server, full))

    for (const status of approvalStatusSchema.options) {
      const label = `A mail in status “${status}”`
      const preview = {
        channel: 'email' as const,
        to: [contactEntity(person)],
        subject: label,
        body: 'No draft is behind this one.',
      }
      showCards(
        turn,
        propose(server, NO_DRAFT, {
          action: 'send_email',
          title: 'Send email',
          subject: { type: 'draft', id: status, label },
          preview,
          status,
        }),
      )
    }

    async function schedule(subject: string, afterMs: number, email = person.email) {
      const draft = await draftTo(turn, { ...person, email }, subject, { scheduledFor: asText(turn.now + afterMs) })
      const { approvalId } = proposeSend(server, draft)
      const { scheduledEmailId } = await decideApproval(server, { operation: 'confirm', approvalId })
      showCards(turn, server.records(approvalRecords).get(approvalId)?.part)
      return scheduledEmailId!
    }
    await schedule('Goes out in a moment', SOON_MS)
    await schedule('Fails in a moment', SOON_MS, REFUSED_ADDRESS)
    server.shared(scheduledSends).cancelAt(await schedule('Is cancelled in a moment', DAY_MS), turn.now + SOON_MS)
    await schedule('Waits for a year', 365 * DAY_MS)
    await turn.say('The first has a draft behind it. The last four are really scheduled.')
  }),
]
