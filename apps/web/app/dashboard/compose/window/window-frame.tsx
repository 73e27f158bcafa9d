import { IconButton, type IconButtonProps } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type ComponentProps, type ReactNode, useLayoutEffect } from 'react'
import { returnFocusUnderneath } from '../../navigation/keep-focus.ts'
import { type ComposeSession, setComposeMaximized } from '../compose-sessions.ts'
import { tabToField } from '../keys/tab-to-field.ts'
import { wrapTab } from '../keys/wrap-tab.ts'
import { type ComposeLayout, useComposeLayout } from './layout.ts'

/** All are anchored at the bottom right, so that one layout can glide into another. */
const PLACEMENT: Record<ComposeLayout, string> = {
  docked: 'right-4 w-140',
  maximized: 'right-[calc(50vw-380px)] h-[calc(100dvh-64px)] w-190',
  narrow: 'right-4 h-[calc(100dvh-64px)] w-[calc(100vw-32px)]',
}

export const FIELD_ROW = 'flex min-h-10.25 shrink-0 items-center gap-2 border-b border-hairline px-4 text-sm'
export const FIELD_LABEL = 'w-12 shrink-0 text-left text-ink-3'
export const FIELD_INPUT = 'h-10 min-w-0 flex-1 bg-transparent text-ink-1 outline-hidden placeholder:text-ink-4'

/** A floating window. It stays mounted while its session is not open, so that its draft survives. */
export function WindowFrame({
  session,
  className,
  ...attributes
}: ComponentProps<'section'> & { session: ComposeSession }) {
  const layout = useComposeLayout(session.maximized)
  const isOpen = session.phase === 'open'
  useLayoutEffect(() => (isOpen ? returnFocusUnderneath : undefined), [isOpen])
  return (
    <>
      {layout === 'maximized' && (
        <div
          role="presentation"
          onClick={() => setComposeMaximized(session.id, false)}
          className="zenqo-motion-fade fixed inset-0 z-(--layer-popover) animate-overlay-enter bg-overlay-scrim"
        />
      )}
      <section
        role="dialog"
        aria-modal={layout === 'maximized'}
        hidden={!isOpen}
        tabIndex={-1}
        data-composer=""
        data-compose-layout={layout}
        onKeyDown={event => {
          if (layout === 'maximized' && event.key === 'Tab') wrapTab(event.nativeEvent, event.currentTarget)
          tabToField(event.nativeEvent, event.currentTarget)
        }}
        className={cn(
          'zenqo-motion-fade fixed bottom-4 z-(--layer-popover) flex max-h-[calc(100dvh-32px)] animate-overlay-enter flex-col rounded-xl bg-(--connect-sheet) text-ink-1 shadow-popover outline-hidden transition-[width,height,right] duration-220 [interpolate-size:allow-keywords] motion-reduce:transition-none',
          PLACEMENT[layout],
          className,
        )}
        {...attributes}
      />
    </>
  )
}

interface WindowHeaderProps {
  title: string
  detail?: string | null | undefined
  avatar?: ReactNode
  /** The controls. */
  children: ReactNode
}

export const WindowHeader = ({ title, detail, avatar, children }: WindowHeaderProps) => (
  <header className="flex min-h-12 shrink-0 items-center gap-0.5 border-b border-hairline py-2 pr-2 pl-4">
    {avatar}
    <div className="mr-2 min-w-0 flex-1 leading-snug">
      <h2 className="truncate text-sm font-semibold">{title}</h2>
      {detail && <p className="truncate text-xs text-ink-3">{detail}</p>}
    </div>
    {children}
  </header>
)

export function WindowControl({
  label,
  icon,
  ...attributes
}: IconButtonProps & { label: string; icon: SemanticIconName }) {
  const Glyph = SEMANTIC_ICONS[icon]
  return (
    <IconButton size="sm" aria-label={label} title={label} {...attributes}>
      <Glyph />
    </IconButton>
  )
}

export function MaximizeControl({ session: { id, maximized } }: { session: ComposeSession }) {
  if (useComposeLayout(maximized) === 'narrow') return null
  return (
    <WindowControl
      label={maximized ? 'Restore' : 'Maximize'}
      icon={maximized ? 'action.minimize' : 'action.maximize'}
      onClick={() => setComposeMaximized(id, !maximized)}
    />
  )
}
