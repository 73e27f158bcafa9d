import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PanelRowControls } from '@zenqo/ui/panels/panel-row-controls.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode } from 'react'

export const SETTINGS_HEADING = 'type-label mb-2.5 px-1 text-ink-1'
export const SETTINGS_CARD = 'overflow-hidden rounded-lg border border-hairline bg-surface-1'

export interface SettingsGroupProps {
  title?: ReactNode
  description?: ReactNode
  children: ReactNode
  className?: string | undefined
}

export const SettingsGroup = ({ title, description, children, className }: SettingsGroupProps) => (
  <section className={cn(title ? 'mt-8' : 'mt-4', 'first:mt-0', className)}>
    {title && <h3 className={cn(SETTINGS_HEADING, description ? 'mb-1' : null)}>{title}</h3>}
    {description && <p className="type-secondary mb-2.5 px-1 text-ink-3">{description}</p>}
    <SettingsCard>{children}</SettingsCard>
  </section>
)

export const SettingsCard = ({ children }: { children: ReactNode }) => (
  <div
    className={cn(
      SETTINGS_CARD,
      '[&>:last-child>[data-settings-divider]:last-child]:border-b-0 [&>[data-settings-divider]:last-child]:border-b-0',
    )}
  >
    {children}
  </div>
)

export interface SettingsRowProps {
  label?: ReactNode
  /** The id of the control that the label names. */
  htmlFor?: string | undefined
  description?: ReactNode
  /** Follows the label on its line. */
  qualifier?: ReactNode
  icon?: keyof typeof SEMANTIC_ICONS | undefined
  /** Takes the icon's place. */
  leading?: ReactNode
  /** The controls. Without a label they take the whole width. */
  children?: ReactNode
  className?: string | undefined
}

export function SettingsRow(props: SettingsRowProps) {
  const { label, htmlFor, description, qualifier, icon, children, className } = props
  const leading = props.leading ?? (icon && <IconTile icon={icon} />)
  return (
    <div
      data-settings-divider
      className={cn('flex min-h-13 items-center gap-3 border-b border-hairline px-4 py-2.5', className)}
    >
      {leading && <span className="flex size-7 shrink-0 items-center justify-center">{leading}</span>}
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-4 gap-y-2">
        {label && (
          <div className="min-w-0 flex-1 basis-24">
            <div className="flex items-center gap-2">
              <label htmlFor={htmlFor} className="type-row-dense text-ink-1">
                {label}
              </label>
              {qualifier}
            </div>
            {description && <div className="type-secondary text-ink-3">{description}</div>}
          </div>
        )}
        <div className={label ? 'flex max-w-full items-center gap-2 empty:hidden' : 'w-full'}>
          <PanelRowControls>{children}</PanelRowControls>
        </div>
      </div>
    </div>
  )
}

function IconTile({ icon }: { icon: keyof typeof SEMANTIC_ICONS }) {
  const Glyph = SEMANTIC_ICONS[icon]
  return (
    <span className="flex size-7 items-center justify-center rounded-md bg-surface-2 text-ink-3">
      <Glyph size={16} />
    </span>
  )
}

/** What follows the tile in a row of a titled card list. Its line separates the rows and leaves the tiles free. */
export const RowBody = ({ index, children }: { index: number; children: ReactNode }) => (
  <div className={cn('flex min-w-0 flex-1 items-center gap-3 self-stretch', index > 0 && 'border-t border-hairline')}>
    {children}
  </div>
)
