/*
 * Renders one connection as a list row: a tile, a name and, at the end, either a menu button or a
 * still glyph. The lock and the row's state decide which, since a locked or syncing row offers no
 * menu. The label for screen readers is built from the same row data, so the state is also told in
 * words.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useState } from 'react'
import { SettingsRowMenu } from '../../pieces/settings-row-menu.tsx'
import { RowBody } from '../../pieces/settings-rows.tsx'
import { ConnectionTile } from '../connection-tile.tsx'
import type { ConnectedRowData } from '../controller/connected-rows.ts'
import { DotsIcon, RemoveIcon, SpinIcon, SyncIcon, WarnIcon } from '../icons.tsx'
import { CONNECTION_NAMES } from '../kinds.ts'
import { LockIcon, TRAIL } from './notices.tsx'

const KeyGlyph = SEMANTIC_ICONS['status.secure']
const MENU_ICONS = { remove: <RemoveIcon />, sync: <SyncIcon />, key: <KeyGlyph size={16} /> }
const STATE_WORDS = { syncing: ', syncing', attention: ', needs attention', synced: '' }
const LOCKED = 'Locked'

/**
 * Puts the kind's name first unless the row's name already equals it. If the kind is called
 * `Slack`, a row named `Acme` that needs attention gives `Slack Acme, needs attention options`,
 * while a synced one named `Slack` gives `Slack options`.
 */
function menuLabel({ kind, name, state }: ConnectedRowData): string {
  const kindName = CONNECTION_NAMES[kind]
  const fullName = kind === 'assistant' || name === kindName ? name : `${kindName} ${name}`
  return `${fullName}${STATE_WORDS[state]} options`
}

export function ConnectedRow({ row, index, locked }: { row: ConnectedRowData; index: number; locked: boolean }) {
  const [isMenuOpen, setMenuOpen] = useState(false)
  const hasMenu = !locked && row.state !== 'syncing'
  // Without this, a menu that was open when a sync or lock began would reopen by itself
  // afterwards, since the flag would still be true. React renders again at once, and the condition
  // is then false, so it does not loop.
  if (isMenuOpen && !hasMenu) setMenuOpen(false)
  return (
    <li className={cn('flex min-h-13 items-center gap-3 pl-4 transition-colors', isMenuOpen && 'bg-surface-2')}>
      <ConnectionTile kind={row.kind} assistant={row.name} attention={row.state === 'attention'} />
      <RowBody index={index}>
        <span className="type-row-dense min-w-0 flex-1 truncate text-ink-1">{row.name}</span>
        {hasMenu ? (
          <span className={TRAIL}>
            <SettingsRowMenu
              label={menuLabel(row)}
              open={isMenuOpen}
              onOpenChange={setMenuOpen}
              trigger={<Trail row={row} />}
              header={row.header}
              wide={row.hasWideMenu === true}
              items={row.items.map(item => ({ ...item, icon: !row.hasWideMenu && MENU_ICONS[item.icon] }))}
            />
          </span>
        ) : (
          <span role="img" aria-label={locked ? LOCKED : menuLabel(row)} className={TRAIL}>
            {locked ? <LockIcon /> : <SpinIcon />}
          </span>
        )}
      </RowBody>
    </li>
  )
}

/**
 * Rendered only as the menu's trigger, so a syncing row does not get here. Attention tints the
 * dots of a wide menu and otherwise replaces them with a warning glyph.
 */
function Trail({ row: { state, hasWideMenu } }: { row: ConnectedRowData }) {
  if (state !== 'attention') return <DotsIcon />
  const className = 'text-(--state-attention)'
  return hasWideMenu ? (
    <DotsIcon className={className} />
  ) : (
    <WarnIcon size={18} cut="var(--surface-1)" className={className} />
  )
}
