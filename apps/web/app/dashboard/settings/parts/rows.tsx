import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState, type ComponentProps, type ReactNode } from 'react'
import { Link } from '../../navigation/link.tsx'
import { SettingsRowMenu, type RowMenuItem } from '../../pieces/settings-row-menu.tsx'
import { RowBody, SettingsRow, type SettingsRowProps } from '../../pieces/settings-rows.tsx'

const PRESSABLE = `block w-full cursor-pointer text-left transition-colors -outline-offset-2 first:rounded-t-[inherit] last:rounded-b-[inherit] hover:bg-surface-2/60 focus-visible:bg-surface-2/60 disabled:pointer-events-none [&_label]:cursor-[inherit] ${focusRing}`

export function Icon({ name, className }: { name: keyof typeof SEMANTIC_ICONS; className?: string }) {
  const Glyph = SEMANTIC_ICONS[name]
  return <Glyph size={16} aria-hidden="true" className={cn('shrink-0', className)} />
}

export const Chevron = () => <Icon name="navigation.disclosure" className="text-ink-4" />

export const Tile = ({ className, children }: { className?: string; children: ReactNode }) => (
  <span
    aria-hidden="true"
    className={cn('type-meta grid size-7 shrink-0 place-items-center rounded-md bg-surface-2 text-ink-2', className)}
  >
    {children}
  </span>
)

export const RowValue = ({ children }: { children: ReactNode }) => (
  <span className="type-secondary max-w-60 truncate text-ink-3">{children}</span>
)

export const LinkRow = ({ href, children, ...row }: SettingsRowProps & { href: string }) => (
  <Link href={href} className={PRESSABLE}>
    <SettingsRow {...row}>
      {children}
      <Chevron />
    </SettingsRow>
  </Link>
)

export interface ButtonRowProps extends SettingsRowProps, Pick<ComponentProps<'button'>, 'onClick' | 'disabled'> {
  /** Default: a chevron. */
  trail?: ReactNode
}

export const ButtonRow = ({ onClick, disabled, children, trail = <Chevron />, ...row }: ButtonRowProps) => (
  <button type="button" disabled={disabled} onClick={onClick} className={PRESSABLE}>
    <SettingsRow {...row}>
      {children}
      {trail}
    </SettingsRow>
  </button>
)

export interface TileRowProps {
  index: number
  tile?: ReactNode
  label: string
  sub?: string
  value?: string | undefined
  menu?: { header: string; items: readonly RowMenuItem[] } | undefined
  children?: ReactNode
}

/** A row of a list of people or sites. It is highlighted while its menu is open. */
export function TileRow({ index, tile, label, sub, value, menu, children }: TileRowProps) {
  const [isOpen, setOpen] = useState(false)
  return (
    <div
      className={cn('flex items-center gap-3 pl-4', sub ? 'min-h-15' : 'min-h-13', menu && isOpen && 'bg-surface-2/60')}
    >
      {tile}
      <RowBody index={index}>
        <div className="min-w-0 flex-1">
          <p className="type-row-dense truncate text-ink-1">{label}</p>
          {sub && <p className="type-secondary truncate text-ink-3">{sub}</p>}
        </div>
        <div className={cn('flex items-center gap-2', menu ? 'pr-2' : 'pr-4')}>
          {value && <RowValue>{value}</RowValue>}
          {children}
          {menu && (
            <SettingsRowMenu
              {...menu}
              label={`${label} options`}
              open={isOpen}
              onOpenChange={setOpen}
              trigger={<Icon name="action.more" />}
            />
          )}
        </div>
      </RowBody>
    </div>
  )
}
