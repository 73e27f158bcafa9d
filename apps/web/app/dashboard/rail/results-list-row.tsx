import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import type { ReactNode } from 'react'
import { formatDue } from './format-due.ts'
import type { ResultsListItem } from './views.ts'

const ExternalGlyph = SEMANTIC_ICONS['action.external']

export interface ResultsListRowProps {
  item: ResultsListItem
  onSelect: (item: ResultsListItem) => void
}

export const ResultsListRow = ({ item, onSelect }: ResultsListRowProps) => (
  <InteractiveRow as="button" onActivate={() => onSelect(item)} className="flex items-center gap-3 rounded-md p-2">
    {renderRow(item)}
  </InteractiveRow>
)

function renderRow(item: ResultsListItem) {
  switch (item.kind) {
    case 'contact': {
      const portrait = <PersonAvatar size="sm" name={item.name} seed={item.id} src={item.photoUrl} />
      return <Body picture={portrait} name={item.name} lines={[item.title, item.subtitle]} />
    }
    case 'company': {
      const logo = <CompanyAvatar size="sm" src={item.logoUrl} alt={item.name} />
      return <Body picture={logo} name={item.name} lines={[item.industry]} />
    }
    case 'email': {
      const tile = <Tile icon={SEMANTIC_ICONS['action.email']} />
      return <Body picture={tile} name={item.subject} lines={[item.fromName, item.snippet]} />
    }
    case 'task':
      return <TaskBody task={item} />
    case 'feed-event': {
      const picture = item.contactPhotoUrl ? (
        <PersonAvatar size="sm" name={item.contactName} alt={item.contactName} src={item.contactPhotoUrl} />
      ) : (
        <Tile icon={SEMANTIC_ICONS['status.ai']} />
      )
      return <Body picture={picture} name={item.contactName} lines={[item.label]} />
    }
    case 'external-person': {
      const portrait = <PersonAvatar size="sm" name={item.name} src={item.photoUrl} />
      const mark = <ExternalGlyph size={12} className="shrink-0 text-ink-4" />
      return <Body picture={portrait} name={item.name} mark={mark} lines={[item.headline]} />
    }
  }
}

function TaskBody({ task }: { task: Extract<ResultsListItem, { kind: 'task' }> }) {
  const due = formatDue(task.dueAt, useTimezone().timezone, useLiveNowMs())
  const line = [task.contactName, due].filter(Boolean).join(' · ')
  return <Body picture={<Tile icon={SEMANTIC_ICONS['status.calendar']} />} name={task.title} lines={[line]} />
}

const Tile = ({ icon: Icon }: { icon: Glyph }) => (
  <span className="grid size-8 shrink-0 place-items-center rounded-md bg-surface-2 text-ink-3">
    <Icon size={16} />
  </span>
)

interface BodyProps {
  picture: ReactNode
  name: string
  mark?: ReactNode
  lines: readonly (string | null | undefined)[]
}

const Body = ({ picture, name, mark, lines }: BodyProps) => (
  <>
    {picture}
    <span className="flex min-w-0 flex-1 flex-col">
      <span className="type-row-dense flex items-center gap-1.5 text-ink-1">
        <span className="truncate">{name}</span>
        {mark}
      </span>
      {lines.filter(Boolean).map((line, index) => (
        <span key={index} className="type-caption truncate text-ink-3">
          {line}
        </span>
      ))}
    </span>
  </>
)
