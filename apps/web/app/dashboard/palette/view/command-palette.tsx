import type { CommandMode } from '@zenqo/command-kit/command.ts'
import type { CommandGroup } from '@zenqo/command-kit/rank-commands.ts'
import { SelectedPillRow } from '@zenqo/ui/forms/selected-pill-row.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { Command } from 'cmdk'
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { KeyCap } from '../../pieces/key-cap.tsx'
import type { CommandIntent } from '../intents/command-intent.ts'
import { CommandItemRow } from './command-item-row.tsx'
import { Footer } from './footer.tsx'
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
  groups: readonly CommandGroup<CommandIntent>[]
  /** Whether the groups are the results of the current query. */
  isCurrent: boolean
  activeId: string | null
  onActiveChange: (itemId: string) => void
  /** Without an id, the active row was chosen. */
  onSelect: (itemId?: string) => void
  scope: SearchScope
  onScopeChange: (scope: SearchScope) => void
  /** Stands above the input. */
  header?: ReactNode
}

/** A search field and its results. Everything can be done by keyboard. */
export function CommandPalette({
  mode,
  query,
  onQueryChange,
  groups,
  isCurrent,
  activeId,
  onActiveChange,
  onSelect,
  scope,
  onScopeChange,
  header,
}: CommandPaletteProps) {
  const input = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const topIsActive = activeId === groups[0]?.items[0]?.id
  useEffect(() => {
    if (topIsActive && isCurrent) list.current?.scrollTo({ top: 0 })
  }, [topIsActive, isCurrent])

  // The menu's own Enter misses a row that has only just come, and takes the key from the pills.
  function handleKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (event.target instanceof HTMLButtonElement) event.target.click()
    else onSelect()
  }

  function narrow(next: SearchScope) {
    onScopeChange(next)
    input.current?.focus()
  }

  const hasNoResults = isCurrent && groups.length === 0 && query !== ''

  return (
    <Command
      label={COPY.title}
      shouldFilter={false}
      loop
      value={activeId ?? ''}
      onValueChange={onActiveChange}
      onKeyDown={handleKey}
      className="flex min-h-0 flex-col"
    >
      <DialogTitle className="sr-only">{COPY.title}</DialogTitle>
      <span className="absolute top-[18px] right-4 flex">
        <KeyCap>esc</KeyCap>
      </span>
      {header && <div className="px-4 pt-4">{header}</div>}
      <div className="flex items-center gap-3 py-4 pr-14 pl-4">
        <SearchGlyph size={18} className="mx-[3px] shrink-0 text-ink-3" />
        <Command.Input asChild ref={input} value={query} onValueChange={onQueryChange}>
          <input
            autoFocus
            // The menu names a row only when a key has moved there.
            aria-activedescendant={activeId ?? undefined}
            placeholder={COPY.placeholders[mode]}
            className="min-w-0 flex-1 bg-transparent text-body text-ink-1 outline-hidden placeholder:text-ink-4"
          />
        </Command.Input>
      </div>
      {mode === 'global' && (
        <SelectedPillRow
          ariaLabel={COPY.scopes}
          options={SEARCH_SCOPES}
          value={scope}
          onChange={narrow}
          size="compact"
          className="px-4 pb-3"
        />
      )}
      <Command.List
        ref={list}
        hidden={groups.length === 0 && !hasNoResults}
        // A press beside an entry must not take the keyboard from the search field.
        onMouseDown={event => event.preventDefault()}
        className="max-h-[440px] min-h-0 scroll-py-2 overflow-y-auto border-t border-hairline p-2"
      >
        {hasNoResults && <p className="type-secondary px-2 py-6 text-center text-ink-3">{COPY.nothing[mode]}</p>}
        {groups.map(({ providerId, label, items }) => (
          <Command.Group
            key={`${providerId}::${label}`}
            heading={label && <span className="section-label block px-2 pt-3 pb-1">{label}</span>}
          >
            {items.map(item => (
              <CommandItemRow key={item.id} item={item} onSelect={() => onSelect(item.id)} />
            ))}
          </Command.Group>
        ))}
      </Command.List>
      <Footer mode={mode} />
    </Command>
  )
}
