import type { PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { memo, useMemo, type ReactNode } from 'react'
import { groupHref, taskHref } from '../navigation/addresses.ts'
import { mailHref, threadHref } from '../navigation/mail-address.ts'
import { useLocalRouter } from '../navigation/router.ts'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { PanelColumn } from '../rail/panel-column.tsx'
import { useChatTab } from './chat-tab.tsx'
import { MentionedPeopleRail } from './chips/mentioned-people-rail.tsx'
import { ObjectIcon } from './chips/object-chip.tsx'
import { openChatPerson } from './host/chat-navigation.ts'
import { selectMentionedPeople } from './rail/mentioned-people.ts'
import { selectRailWork } from './rail/rail-work.ts'
import { type RailObject, selectReferencedObjects } from './rail/referenced-objects.ts'
import { useRailTurns } from './rail/use-rail-turns.ts'
import { WorkStream } from './transcript/work-stream.tsx'

const COPY = { work: 'Thoughts', objects: 'Referenced objects' }
const OBJECT_HREF = { email: mailHref, email_thread: threadHref, group: groupHref, task: taskHref }

/** The rail beside Home's conversation: the assistant's steps, and the people and things that it named. */
export function ChatConversationContextPanel() {
  const { railTab, historyPreview, readingTurnId } = useChatTab()
  const { showProfile } = useContextPanelDispatch()
  const turns = useRailTurns()
  const work = useMemo(() => selectRailWork(turns, readingTurnId), [turns, readingTurnId])
  const people = useMemo(() => selectMentionedPeople(turns), [turns])
  const objects = useMemo(() => selectReferencedObjects(turns), [turns])
  const openPerson = (person: PersonReference) => openChatPerson(showProfile, person)

  if (railTab === 'history') {
    if (!historyPreview?.people.length) return null
    return (
      <PanelColumn key={historyPreview.conversationId}>
        <MentionedPeopleRail people={historyPreview.people} onOpenPerson={openPerson} />
      </PanelColumn>
    )
  }
  return (
    <PanelColumn>
      {work && (
        <RailSection title={COPY.work}>
          <WorkStream presentation="rail" {...work} />
        </RailSection>
      )}
      {people.length > 0 && <MentionedPeopleRail people={people} onOpenPerson={openPerson} />}
      {objects.length > 0 && (
        <RailSection title={COPY.objects}>
          <ul className="-mx-2">
            {objects.map(object => (
              <ObjectRow key={object.key} object={object} />
            ))}
          </ul>
        </RailSection>
      )}
    </PanelColumn>
  )
}

const RailSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <h3 className="section-label mb-3">{title}</h3>
    {children}
  </section>
)

const ObjectRow = memo(function ObjectRow({ object: { kind, id, title } }: { object: RailObject }) {
  const { push } = useLocalRouter()
  const rail = useContextPanelDispatch()
  function open() {
    if (kind === 'company') rail.showCompany(id, title)
    else if (kind === 'event') rail.showEventDetails(id)
    else push(OBJECT_HREF[kind](id))
  }
  return (
    <li>
      <button
        type="button"
        onClick={open}
        className={cn(
          'flex w-full items-center gap-2.5 rounded-md px-2 py-1.5 text-left hover:bg-surface-1',
          focusRing,
        )}
      >
        <span className="grid size-(--plate) shrink-0 place-items-center rounded-md bg-surface-2 text-ink-3">
          <ObjectIcon kind={kind} size={15} />
        </span>
        <span className="type-row truncate text-ink-1">{title}</span>
      </button>
    </li>
  )
})
