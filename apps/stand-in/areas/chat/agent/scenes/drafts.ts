/*
 * Plays a scene of draft cards in different states: revised, addressed to two people, already
 * sent, and in conflict with a newer text. The drafts are created and edited through the same
 * functions that the writing rules and the server's actions use, and the cards show the parts
 * these return.
 */
import { changeDraftState, readDraft } from '../../../actions/drafts/drafts.ts'
import { createLinkedInDraft, createMailDraft, editDraft, type NewMail } from '../../../actions/drafts/write-draft.ts'
import { contactEntity } from '../lookup/people.ts'
import { letter } from '../rules/writing.ts'
import type { LiveTurn } from '../turn.ts'
import { castOf, pick, scene, showCards } from './scene.ts'

/**
 * The extra fields are spread last, so they can replace the defaults. The introduction uses this
 * to address two people, while its letter still greets only the first.
 */
export const draftTo = (
  turn: LiveTurn,
  { fullName, email }: { fullName: string; email: string },
  subject: string,
  more: Partial<NewMail> = {},
) =>
  createMailDraft(turn.server, {
    to: [{ email, name: fullName }],
    subject,
    bodyText: letter(turn, fullName, 'Shall we find half an hour next week?'),
    ...more,
  })

export const draftScenes = [
  scene('drafts', async turn => {
    const { server } = turn
    const { people } = await castOf(turn)
    const [first, second] = [pick(people), pick(people, 1)]

    // The edit changes this same draft, and the pause lets its first version be seen before the
    // revised card follows.
    const revised = await draftTo(turn, first, 'Revised once')
    showCards(turn, revised.part)
    await turn.pause(1000)
    showCards(
      turn,
      (await editDraft(server, revised, { body: letter(turn, first.fullName, 'Does Tuesday at ten suit you?') })).part,
    )

    const message = await createLinkedInDraft(
      server,
      contactEntity(second),
      letter(turn, second.fullName, 'Congratulations on the new role!'),
    )
    const introduction = await draftTo(turn, first, 'An introduction', {
      to: [first, second].map(({ email, fullName }) => ({ email, name: fullName })),
    })
    // Added only to the part that is shown; the stored draft doesn't get these notes.
    const disclosedNotes = [first, second].map(({ fullName }) => ({ contactName: fullName }))
    // Only the id is kept, because this part was made before the state changed. The draft is read
    // again below to show it as sent.
    const { draftId: sentId } = (
      await createLinkedInDraft(server, contactEntity(first), 'This one has gone out already.')
    ).part
    changeDraftState(server, sentId, { status: 'sent' })
    // The conflict card is put together by hand: this edit goes through, and its result stands in
    // the card as the current draft.
    const contested = await editDraft(server, await draftTo(turn, second, 'Edited elsewhere'), {
      body: 'This is the newer text.',
    })
    showCards(turn, message.part, { ...introduction.part, disclosedNotes }, (await readDraft(server, sentId))?.part, {
      kind: 'draft_edit_conflict',
      currentDraft: contested.part,
    })
    await turn.say('The mails among these are in your Drafts as well.')
  }),
]
