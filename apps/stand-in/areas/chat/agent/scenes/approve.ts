/*
 * Plays one scene of approval cards whose confirmations end in different ways. The cast supplies
 * the mail, task, group and people; a local helper pairs each effect with a preview and records it
 * as a proposal. One card comes before a slowly spoken sentence and four after it. Some effects
 * carry an action to apply, the others a fixed answer.
 */
import type { ChatActionKey } from '@zenqo/contracts/chat/action-catalogue.ts'
import type { ApprovalAnswer, ApprovalStatus } from '@zenqo/contracts/chat/approval.ts'
import { type Effect, fieldsPreview, propose } from '../../../actions/approval-records.ts'
import { actOnMail } from '../../../actions/receipts/changes.ts'
import type { Action } from '../../../actions/receipts/receipts.ts'
import { addMembersAction } from '../rules/groups.ts'
import { joined } from '../wording.ts'
import { castOf, pick, scene, showCards } from './scene.ts'

const WORDS_MEANWHILE =
  'The first card is already here, and can be confirmed while these words are still arriving, slowly, one after the other.'

/**
 * The HTTP status and the answer are what a confirmation gets back, while thenStatus is where the
 * approval ends up. They are set apart because they don't follow from each other: below, the 422
 * leaves its approval pending and the 409 leaves it rejected.
 */
const respond = (httpStatus: number, answer: ApprovalAnswer, thenStatus: ApprovalStatus): Effect => ({
  kind: 'respond',
  httpStatus,
  answer,
  thenStatus,
})

export const approveScenes = [
  scene('approve', async turn => {
    const { people, emails, tasks, groups } = await castOf(turn)
    // slice(-3) takes the last three people, or as many as there are if the cast is smaller.
    const [email, task, newcomers] = [pick(emails), pick(tasks), people.slice(-3)]
    const applying = (action: Action): Effect => ({ kind: 'apply', turnId: turn.request.turnId, action })
    const approval = (
      action: ChatActionKey,
      title: string,
      subject: Action['subject'],
      effect: Effect,
      fields: Record<string, string>,
    ) => propose(turn.server, effect, { action, title, subject, preview: fieldsPreview(fields) })

    const spam = actOnMail(email, 'spam')
    showCards(
      turn,
      approval(
        'mark_spam',
        'Move to spam',
        spam.entity,
        applying({ action: 'mail.spam', subject: spam.entity, changes: [spam] }),
        { From: email.fromName, Subject: spam.entity.label },
      ),
    )
    // Divides a fixed 10,000 by the number of words, so rewording the sentence keeps the overall
    // length. Its 21 words give about 476 each.
    await turn.say(WORDS_MEANWHILE, 10_000 / WORDS_MEANWHILE.split(' ').length)

    const members = await addMembersAction(turn, pick(groups), newcomers)
    const subject = { type: 'task', id: task.id, label: task.title } as const
    // The undo names the same task id as the change it reverses, so both act on one task.
    const completion = applying({
      action: 'task.complete',
      subject,
      changes: [
        { entity: subject, apply: ['task.complete', { id: task.id }], undo: ['task.uncomplete', { id: task.id }] },
      ],
    })
    // Has to be recorded before the effect below, whose 409 answer carries it. It isn't shown with
    // the other cards and reaches the user only through that answer.
    const replacement = approval('update_task', 'Complete task', subject, completion, {
      Task: task.title,
      Status: 'Done',
    })
    const replaced = respond(
      409,
      { ok: false, approval: replacement, message: 'The task changed, so here is a new proposal.' },
      'rejected',
    )
    // Only the first of these four applies an action when confirmed. The next brings the
    // replacement, the third succeeds as a request yet resolves to rejected, and the last fails
    // and stays pending, so it can be answered again. The line break in Note puts a value of two
    // lines into the preview.
    showCards(
      turn,
      approval('add_to_list', 'Add to group', members.subject, applying(members), {
        Group: members.subject.label,
        People: joined(newcomers.map(({ fullName }) => fullName)),
      }),
      approval('update_task', 'This one gets replaced', subject, replaced, {
        Task: task.title,
        Priority: 'High',
        Note: 'On\ntwo lines',
      }),
      approval(
        'delete_task',
        'The server declines this one',
        subject,
        respond(200, { ok: true, resolved: 'rejected' }, 'rejected'),
        {},
      ),
      approval(
        'delete_task',
        'The server refuses this one',
        subject,
        respond(422, { ok: false, message: 'This task can’t be deleted.' }, 'pending'),
        {},
      ),
    )
  }),
]
