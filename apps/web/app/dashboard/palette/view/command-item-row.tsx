import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Command } from 'cmdk'
import { createElement } from 'react'
import { KeyCap } from '../../pieces/key-cap.tsx'
import type { PaletteCommand } from '../intents/command-intent.ts'
import { resolveIcon } from './icons.ts'

export const CommandItemRow = ({ item, onSelect }: { item: PaletteCommand; onSelect: () => void }) => (
  <Command.Item asChild value={item.id} onSelect={onSelect}>
    <div
      id={item.id}
      className="flex cursor-default items-center gap-3 rounded-lg px-2 py-1.5 text-ink-2 select-none data-[selected=true]:bg-tab-pill data-[selected=true]:text-ink-1"
    >
      <Picture item={item} />
      <span className="min-w-0 flex-1">
        <span className="type-row block truncate">{item.title}</span>
        {item.subtitle && <span className="type-caption block truncate text-ink-3">{item.subtitle}</span>}
      </span>
      {item.hint && <span className="type-caption shrink-0 text-ink-3">{item.hint}</span>}
      {item.shortcut && <KeyCap>{item.shortcut}</KeyCap>}
    </div>
  </Command.Item>
)

function Picture({ item: { title, avatar, icon } }: { item: PaletteCommand }) {
  if (avatar) return <PersonAvatar name={title} initials={avatar.initials} src={avatar.src} size="xs" />
  const glyph = resolveIcon(icon)
  return (
    <span className="grid size-6 shrink-0 place-items-center text-ink-3">
      {glyph && createElement(glyph, { size: 16 })}
    </span>
  )
}
