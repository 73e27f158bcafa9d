import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { MODE_LOOKS } from '../../dock/mode-looks.ts'
import { MODES, type ReplyMode } from '../../dock/reply-prefill.ts'

const MoreGlyph = SEMANTIC_ICONS['action.more']
const StarGlyph = SEMANTIC_ICONS['status.favorite']
const UnreadGlyph = SEMANTIC_ICONS['action.markUnread']
const TrashGlyph = SEMANTIC_ICONS['action.delete']

export interface MessageMenuRecord {
  canReplyAll: boolean
  starred: boolean
  onReply: (mode: ReplyMode) => void
  onToggleStar: () => void
  onMarkUnread: () => void
  onTrash: () => void
}

export function MessageMenu({ fromLabel, menu }: { fromLabel: string; menu: MessageMenuRecord }) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton
          size="sm"
          tooltip="More"
          aria-label={`More, message from ${fromLabel}`}
          className="relative -my-1 -mr-1 size-6 pointer-coarse:after:absolute pointer-coarse:after:-inset-2"
        >
          <MoreGlyph />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="min-w-44 [&_svg]:text-ink-3">
        {MODES.filter(mode => mode !== 'reply-all' || menu.canReplyAll).map(mode => {
          const { label, Glyph } = MODE_LOOKS[mode]
          return (
            <DropdownMenuItem key={mode} onSelect={() => menu.onReply(mode)}>
              <Glyph size={16} />
              {label}
            </DropdownMenuItem>
          )
        })}
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={menu.onToggleStar}>
          <StarGlyph size={16} className={cn(menu.starred && '**:fill-current')} />
          {menu.starred ? 'Unstar' : 'Star'}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={menu.onMarkUnread}>
          <UnreadGlyph size={16} />
          Mark unread
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={menu.onTrash}>
          <TrashGlyph size={16} />
          Trash
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
