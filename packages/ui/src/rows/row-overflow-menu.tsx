import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import type { Glyph } from '../icons/glyph.ts'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../layers/dropdown-menu.tsx'
import { cn } from '../styles/class-names.ts'
import { HoverActionButton } from './hover-action-button.tsx'

const DEFAULT_LABEL = 'More actions'
const MoreGlyph = SEMANTIC_ICONS['action.more']

export interface RowAction {
  /** Unique in the menu. */
  readonly key: string
  readonly label: string
  readonly icon?: Glyph | undefined
  readonly disabled?: boolean | undefined
  /** Whether the action destroys something. */
  readonly danger?: boolean | undefined
  readonly onSelect: () => void
}

export interface RowOverflowMenuProps {
  actions: readonly RowAction[]
  /** Default: "More actions". */
  label?: string | undefined
}

/** The actions of a row that have no button of their own. */
export function RowOverflowMenu({ actions, label = DEFAULT_LABEL }: RowOverflowMenuProps) {
  if (actions.length === 0) return null
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <HoverActionButton aria-label={label} title={label}>
          <MoreGlyph />
        </HoverActionButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" data-row-action="" onClick={event => event.stopPropagation()}>
        {actions.map(({ key, label, icon: Icon, disabled, danger, onSelect }) => (
          <DropdownMenuItem
            key={key}
            data-row-action=""
            disabled={disabled}
            className={cn(danger && 'text-danger')}
            onSelect={onSelect}
          >
            {Icon && <Icon size={16} />}
            {label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
