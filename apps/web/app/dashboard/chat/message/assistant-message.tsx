import { useMemo } from 'react'
import { isReplaySafeToolTurn } from '../../chat-session/replay-safety.ts'
import { presentToolResultCards } from '../cards/present-cards.ts'
import { CardFocus } from '../cards/card-focus.tsx'
import { ThinkingIndicator } from '../cards/thinking-indicator.tsx'
import { ToolResultCard } from '../cards/tool-result-card.tsx'
import { ChatDocumentList } from '../files/chat-document-list.tsx'
import { ChatFileList } from '../files/chat-file-list.tsx'
import { chatSourceLinks } from '../markdown/source-links.ts'
import type { ChatMessageView, Presentation } from '../transcript/message-view.ts'
import { threadGapStyle, type ThreadRowKind } from '../transcript/thread-gap.ts'
import { ThreadRows, type ThreadRow } from '../transcript/thread-rows.tsx'
import { activityLabelForSteps } from '../transcript/work-steps.ts'
import { WorkStream } from '../transcript/work-stream.tsx'
import { ChatPersonActionsContext, type ChatMessageCallbacks } from './callbacks.ts'
import { CopyButton, FeedbackButtons, REVEAL_ON_HOVER, TryAgainButton } from './message-buttons.tsx'
import { PeopleAnswer, peopleAnswerOf } from './people-answer.tsx'
import { Prose } from './prose.tsx'
import { SourcePills } from './source-pills.tsx'

interface AssistantMessageProps {
  message: ChatMessageView
  callbacks: ChatMessageCallbacks
  presentation: Presentation
  latest: boolean
}

export function AssistantMessage(props: AssistantMessageProps) {
  const { message, callbacks, presentation, latest } = props
  const { onTryAgain, onVote } = callbacks
  const rows = useAnswerRows(props)
  const hasActions = !message.streaming && rows.some(row => row.kind === 'prose')
  // The same element for the latest answer and the earlier ones, so that a vote outlasts the next question. Under the
  // latest, it takes its space before the buttons are there.
  const actionsSlot = latest
    ? {
        'data-thread-row': 'actions',
        style: threadGapStyle(rows.at(-1)?.kind, 'actions'),
        className: '-ml-1.5 flex h-(--thread-actions) items-center gap-0.5',
      }
    : { className: `absolute top-full -left-1.5 flex h-7 gap-0.5 ${REVEAL_ON_HOVER}` }
  return (
    <div role="group" aria-label="Qiro" data-presentation={presentation} className="thread-text group/message relative">
      <ChatPersonActionsContext value={callbacks}>
        <ThreadRows rows={rows} />
      </ChatPersonActionsContext>
      <div {...actionsSlot}>
        {hasActions && (
          <>
            <CopyButton text={message.text} />
            {latest && onTryAgain && <TryAgainButton onTryAgain={onTryAgain} />}
            {onVote && <FeedbackButtons messageId={message.id} onVote={onVote} />}
          </>
        )}
      </div>
    </div>
  )
}

function useAnswerRows({ message, callbacks, presentation }: AssistantMessageProps): ThreadRow[] {
  const { toolParts, workSteps, streaming, documents, files } = message
  const { onOpenFile, onOpenPerson, renderPersonChip } = callbacks
  const canDispatchUserTurn = Boolean(callbacks.onDispatchUserTurn)
  const cards = useMemo(
    () => presentToolResultCards(toolParts, { canDispatchUserTurn }),
    [toolParts, canDispatchUserTurn],
  )
  const { text, links } = chatSourceLinks(message.text, toolParts)
  const references = message.semanticReferences?.references ?? message.peopleAnswer?.people
  const people = text ? undefined : peopleAnswerOf(message)
  const allowRetry = isReplaySafeToolTurn(toolParts)
  const isPanel = presentation === 'panel'

  const rows: ThreadRow[] = []
  const add = (kind: ThreadRowKind, key: string, node: ThreadRow['node']) => rows.push({ key, kind, node })
  if (streaming && !text) {
    add('working', 'working', <ThinkingIndicator current={activityLabelForSteps(workSteps)} compact={isPanel} />)
  }
  if (text) {
    add('prose', 'prose', <Prose text={text} streaming={streaming} references={references} callbacks={callbacks} />)
  }
  if (links.length > 0) add('file', 'sources', <SourcePills links={links} />)
  if (documents?.length) add('file', 'documents', <ChatDocumentList documents={documents} />)
  if (files?.length) {
    add('file', 'files', <ChatFileList files={files} onOpen={onOpenFile} presentation={presentation} />)
  }
  for (const { key, part } of cards) {
    add(
      'card',
      `card-${key}`,
      <CardFocus>
        <ToolResultCard part={part} allowRetry={allowRetry} callbacks={callbacks} />
      </CardFocus>,
    )
  }
  if (isPanel && !streaming && workSteps.length > 0) {
    add('card', 'work', <WorkStream steps={workSteps} live={false} presentation="fold" />)
  }
  if (people) {
    add(
      'people',
      'people',
      <PeopleAnswer answer={people} onOpenPerson={onOpenPerson} renderPersonChip={renderPersonChip} />,
    )
  }
  return rows
}
