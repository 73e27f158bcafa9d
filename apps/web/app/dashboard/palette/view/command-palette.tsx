import type { CommandMode } from '@zenqo/command-kit/command.ts'
import { SelectedPillRow } from '@zenqo/ui/forms/selected-pill-row.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { Command } from 'cmdk'
import { type KeyboardEvent, type ReactNode, useState } from 'react'
import type { CommandIntent } from '../intents/command-intent.ts'
import type { Answer } from '../use-picked-commands.ts'
import { CommandItemRow } from './command-item-row.tsx'
import { Footer } from './footer.tsx'
import { KeyCap } from '../../pieces/key-cap.tsx'
import { SEARCH_SCOPES, type SearchScope } from './search-scopes.ts'

const SearchGlyph = SEMANTIC_ICONS['navigation.search']
const COPY = {
  title: 'Command palette',
  scopes: 'Search scope',
  placeholders: {
    global: 'Search anything globally, or ↵ to Ask Qiro',
    mention: 'Insert mention…',
    snooze: 'Remind me about… (e.g. "next Tuesday at 3")',
  } satisfies Record<CommandMode, string>,
  nothing: {
    global: 'Nothing matches. Try a person, thread, or section name.',
    mention: 'No results.',
    snooze: 'No results.',
  } satisfies Record<CommandMode, string>,
}

export interface CommandPaletteProps {
  mode: CommandMode
  query: string
  onQueryChange: (query: string) => void
  answer: Answer
  /** Whether it answers what is asked now. The rows of an earlier one stay in sight, and can't be chosen. */
  isCurrent: boolean
  onSelect: (intent: CommandIntent) => void
  /** Enter was pressed before the answer came. */
  onEarlyEnter: () => void
  scope: SearchScope
  onScopeChange: (scope: SearchScope) => void
  /** Stands above the input. */
  header?: ReactNode
}

/** A search field and what it finds, whole by keyboard. */
export function CommandPalette({
  mode,
  query,
  onQueryChange,
  answer,
  isCurrent,
  onSelect,
  onEarlyEnter,
  scope,
  onScopeChange,
  header,
}: CommandPaletteProps) {
  const { question, groups } = answer
  const ids = groups.flatMap(({ items }) => items.map(({ id }) => id))
  // Each answer begins with its first row. The one that the user moved to stays as long as it is there.
  const [chosen, setChosen] = useState({ question, id: '' })
  const active = chosen.question === question && ids.includes(chosen.id) ? chosen.id : (ids[0] ?? '')

  function waitForAnswer(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || isCurrent) return
    event.preventDefault()
    onEarlyEnter()
  }

  const isVain = isCurrent && groups.length === 0 && query !== ''

  return (
    <Command
      label={COPY.title}
      shouldFilter={false}
      loop
      value={active}
      onValueChange={id => setChosen({ question, id })}
      onKeyDown={waitForAnswer}
      className="flex min-h-0 flex-col"
    >
      <DialogTitle className="sr-only">{COPY.title}</DialogTitle>
      <span className="absolute top-4 right-4">
        <KeyCap>esc</KeyCap>
      </span>
      {header && <div className="px-4 pt-4">{header}</div>}
      <div className="flex items-center gap-3 py-4 pr-14 pl-4">
        <SearchGlyph size={18} className="shrink-0 text-ink-3" />
        <Command.Input
          autoFocus
          value={query}
          onValueChange={onQueryChange}
          placeholder={COPY.placeholders[mode]}
          className="min-w-0 flex-1 bg-transparent text-body text-ink-1 outline-hidden placeholder:text-ink-4"
        />
      </div>
      {mode === 'global' && (
        <SelectedPillRow
          ariaLabel={COPY.scopes}
          options={SEARCH_SCOPES}
          value={scope}
          onChange={onScopeChange}
          size="compact"
          className="px-4 pb-3"
        />
      )}
      <Command.List
        hidden={groups.length === 0 && !isVain}
        className="max-h-[440px] min-h-0 overflow-y-auto border-t border-hairline p-2"
      >
        {isVain && <p className="type-secondary px-2 py-6 text-center text-ink-3">{COPY.nothing[mode]}</p>}
        {groups.map(({ providerId, label, items }) => (
          <Command.Group
            key={`${providerId}::${label}`}
            heading={label && <span className="section-label block px-2 pt-3 pb-1">{label}</span>}
          >
            {items.map(item => (
              <CommandItemRow key={item.id} item={item} onSelect={() => isCurrent && onSelect(item.intent)} />
            ))}
          </Command.Group>
        ))}
      </Command.List>
      <Footer mode={mode} />
    </Command>
  )
}
