import type { PreparedAskAct } from '@zenqo/contracts/chat/prepared-ask.ts'
import type { TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { ChatWorkingContext } from '@zenqo/contracts/chat/working-context.ts'
import { eventPageEntityRef } from '../chat-session/page-entity.ts'
import type { PendingAgentAction } from '../shell-signals/agent-panel.ts'

export const MAIL_REPLY_TEXT = 'Reply: this email'
const MAIL_REPLY_FALLBACK_TEXT = 'Draft a reply to the email I have open.'
const MEETING_PREP_TEXT = 'Prep: this meeting'

export const PREPARED_ACT_TEXT: Record<PreparedAskAct, string> = {
  ask_for_help: 'Ask for help',
  introduce: 'Draft the intro',
  draft_reply: 'Draft the reply',
  prep: 'Prep',
  reconnect: 'Reconnect',
  request_intro: 'Draft the intro request',
}

const PREPARED_SUBJECT_ENTITY = { contact: 'contact', company: 'company', thread: 'message', event: 'event' } as const

type ActionOf<Kind extends PendingAgentAction['kind']> = Extract<PendingAgentAction, { kind: Kind }>

interface ActionTurn {
  text: string
  context: TurnPageContext
}

/** Equal for two requests for the same thing. */
export function pendingActionKey(action: PendingAgentAction): string {
  switch (action.kind) {
    case 'prompt':
      return `prompt:${action.text}`
    case 'meeting_prep':
      return `meeting_prep:${action.eventId}`
    case 'mail_reply':
      return `mail_reply:${action.messageId}`
    case 'prepared_ask': {
      const { source, act, subject } = action
      return ['prepared_ask', source.tile, source.rowId, act, 'id' in subject ? subject.id : subject.personRef].join(
        ':',
      )
    }
  }
}

/** An action whose ids are not valid is still asked, in plain words and with the context of the current page. */
export function pendingActionTurn(action: PendingAgentAction, page: TurnPageContext): ActionTurn {
  switch (action.kind) {
    case 'prompt':
      return { text: action.text, context: page }
    case 'meeting_prep':
      return meetingPrepTurn(action, page)
    case 'mail_reply':
      return mailReplyTurn(action, page)
    case 'prepared_ask':
      return preparedAskTurn(action, page)
  }
}

function meetingPrepTurn({ eventId, title }: ActionOf<'meeting_prep'>, page: TurnPageContext): ActionTurn {
  const pageEntityRef = eventPageEntityRef(eventId, title)
  if (pageEntityRef)
    return { text: MEETING_PREP_TEXT, context: { pageContext: page.pageContext ?? 'other', pageEntityRef } }
  return { text: title === null ? 'Prep me for my next meeting.' : `Prep me for "${title}".`, context: page }
}

function mailReplyTurn({ messageId, accountId }: ActionOf<'mail_reply'>, page: TurnPageContext): ActionTurn {
  const asked = { version: 1, kind: 'inbox', messageId, ...(accountId && { accountId }), act: 'draft_reply' }
  const workingContext = ChatWorkingContext.safeParse(asked).data
  if (!workingContext) return { text: MAIL_REPLY_FALLBACK_TEXT, context: page }
  const pageEntityRef = { kind: 'message', id: messageId.toLowerCase() } as const
  return { text: MAIL_REPLY_TEXT, context: { pageContext: 'inbox', pageEntityRef, workingContext } }
}

function preparedAskTurn(action: ActionOf<'prepared_ask'>, page: TurnPageContext): ActionTurn {
  const { source, act, need, signal, peer, via } = action
  const text = PREPARED_ACT_TEXT[act]
  const workingContext = ChatWorkingContext.safeParse({
    version: 1,
    kind: 'home_row',
    tile: source.tile,
    rowId: source.rowId,
    subject: action.subject,
    act,
    ...(need && { need }),
    ...(signal && { signal }),
    ...(peer && { peer }),
    ...(via && { via }),
  }).data
  if (workingContext?.kind !== 'home_row') return { text, context: page }
  const { subject } = workingContext
  const context: TurnPageContext = { pageContext: 'home', workingContext }
  if ('id' in subject) context.pageEntityRef = { kind: PREPARED_SUBJECT_ENTITY[subject.kind], id: subject.id }
  return { text, context }
}
