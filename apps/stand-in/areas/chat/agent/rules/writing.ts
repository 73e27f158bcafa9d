/*
 * Drafts messages to contacts and replies to received mail, and leaves the sending to the user. A
 * new message resolves its contact by name and becomes a mail or a LinkedIn message; a reply
 * starts from the newest received mail of what is open. Both take their text from the same letter
 * layout, and both go through one helper that creates the draft and then reports it as a tool
 * call.
 */
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy } from '../../../../database/query.ts'
import type { Draft } from '../../../actions/drafts/drafts.ts'
import { createLinkedInDraft, createMailDraft } from '../../../actions/drafts/write-draft.ts'
import { contactEntity, contactReference, findOne } from '../lookup/people.ts'
import { rule } from '../play.ts'
import type { LiveTurn } from '../turn.ts'
import { capitalised, plain } from '../wording.ts'

const NOTHING_SENT =
  'It is a script’s plain wording, so make it your own. Nothing is sent until you send it from the composer.'

/**
 * Greets by the part of the name before the first space, so “Ann Lee” gives “Hi Ann,” and a single
 * name is used whole.
 */
export const letter = (turn: LiveTurn, name: string, text: string) =>
  `Hi ${name.split(' ')[0]},\n\n${text}\n\n${turn.server.owner.firstName}`

export const writeTo = rule<LiveTurn>(
  /^write to (.+?)( on linkedin)?(?: about (.+)|(?: that|:) (.+))?$|^(?:reconnect|ask for help)$/i,
  'Draft the message',
  async (turn, name, onLinkedIn, topic, statement) => {
    // “reconnect” and “ask for help” match the second half of the pattern, which captures no name,
    // so the lookup gets “this person” instead.
    const contact = await findOne(turn, name || 'this person')
    if (!contact) return
    const { fullName, email } = contact
    const request = `Do you have time for a call next week${topic && ` about ${topic}`}?`
    const bodyText = letter(turn, fullName, statement ? `${capitalised(statement)}.` : request)
    const subject = capitalised(topic) || (statement ? 'A quick note' : 'A call next week?')
    // LinkedIn is used on request, and also when the contact has no address. The subject is then
    // dropped, as that draft takes only a body.
    const isMail = email && !onLinkedIn
    await showDraft(turn, () =>
      isMail
        ? createMailDraft(turn.server, { to: [{ email, name: fullName }], subject, bodyText })
        : createLinkedInDraft(turn.server, contactEntity(contact), bodyText),
    )
    await turn.say(`I drafted ${isMail ? 'a mail' : 'a LinkedIn message'} to ${plain(fullName)}. ${NOTHING_SENT}`)
    turn.refer([contactReference(contact)])
  },
)

/**
 * The query keeps two of these from being null: coalesce gives the subject a string, and the
 * filter on from_email guarantees the address.
 */
interface Received {
  connectionId: string
  threadId: string | null
  headerId: string | null
  subject: string
  email: string
  name: string | null
}

export const reply = rule<LiveTurn>(/^(?:reply\b|draft (?:a|the) reply\b)/i, 'Draft the reply', async turn => {
  const { pageEntityRef, workingContext } = turn.request
  // An open inbox message goes before the page's entity. The id may name a message or a
  // conversation, so the query compares both columns. A null id equals nothing in SQL, which leads
  // to the answer that no mail is open.
  const id = workingContext?.kind === 'inbox' ? workingContext.messageId : (pageEntityRef?.id ?? null)
  const [mail] = await turn.query(sql<Received>`
    SELECT connection_id AS "connectionId", thread_id AS "threadId", rfc_message_id AS "headerId",
      coalesce(subject, '') AS subject, from_email AS email, from_name AS name
    FROM mailbox_messages m WHERE ${ownedBy(turn.account, 'm')} AND (id = ${id} OR conversation_id = ${id})
      AND NOT is_draft AND NOT is_outbound AND from_email IS NOT NULL ORDER BY received_at DESC LIMIT 1`)
  if (!mail) return turn.say('No received mail is open. Open one, and ask again.')
  const { connectionId, threadId, headerId, email, name } = mail
  // One leading “Re: ” is removed in any case before a new one is added, so “RE: Offer” becomes
  // “Re: Offer”. The thread and header fields are left out when null.
  await showDraft(turn, () =>
    createMailDraft(turn.server, {
      connectionId,
      to: [{ email, ...(name && { name }) }],
      subject: `Re: ${mail.subject.replace(/^Re: /i, '')}`,
      bodyText: letter(turn, name ?? 'there', 'Thank you for your mail. I will come back to you shortly.'),
      ...(threadId && { threadId }),
      ...(headerId && { inReplyTo: headerId, references: headerId }),
    }),
  )
  await turn.say(`I drafted a reply to ${plain(name ?? email)}. ${NOTHING_SENT}`)
})

/**
 * The draft has to exist before the tool call starts, because the action's name depends on the
 * channel of the finished part.
 */
async function showDraft(turn: LiveTurn, create: () => Promise<Draft>) {
  const { part } = await create()
  const action = part.channel === 'email' ? 'compose_email' : 'draft_dm'
  await turn.tool('take_action', { action }, 'Writing the draft', async () => part)
}
