import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { lazy, Suspense, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useAdmission } from '../../../session/admission-state.ts'
import { keepWhileLoading } from '../../compose/type-ahead.ts'
import { AttentionDot } from '../../pieces/attention-dot.tsx'
import { sidebarRow } from '../sidebar/sidebar-row.ts'
import { OPEN_FEEDBACK_EVENT, requestFeedback } from '../../shell-signals/signals.ts'
import { useConnectionsNeedAttention } from '../../connections/connections-store.tsx'
import { isTypingTarget } from '../../shell-signals/typing-target.ts'

const AccountGlyph = SEMANTIC_ICONS['navigation.accountMenu']
const COPY = { account: 'Account', needsAttention: 'Account, connections need attention' }

const AccountMenuLayer = lazy(() => import('./account-menu-layer.tsx'))
const FeedbackDialog = lazy(() => import('../../feedback/feedback-dialog.tsx'))

/** The foot of the sidebar: who is signed in, and the menu with their settings, feedback and sign-out. */
export function AccountMenu() {
  const { email } = useAdmission().context
  const needsAttention = useConnectionsNeedAttention()
  // "never" until the first opening, which loads the code.
  const [open, setOpen] = useState<boolean | 'never'>('never')
  const [isFeedbackOpen, setFeedbackOpen] = useState<boolean | 'never'>('never')
  const button = useRef<HTMLButtonElement>(null)

  const openFeedback = useEffectEvent(() => {
    if (open === true) setOpen(false)
    keepWhileLoading('[role=dialog]')
    setFeedbackOpen(true)
  })
  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    window.addEventListener(OPEN_FEEDBACK_EVENT, () => openFeedback(), { signal })
    const press = (event: KeyboardEvent) => {
      if (!isFeedbackShortcut(event)) return
      event.preventDefault()
      openFeedback()
    }
    window.addEventListener('keydown', press, { signal })
    return () => controller.abort()
  }, [])

  return (
    <>
      <button
        ref={button}
        type="button"
        aria-label={needsAttention ? COPY.needsAttention : COPY.account}
        aria-haspopup="menu"
        aria-expanded={open === true}
        onClick={() => setOpen(true)}
        className={cn(sidebarRow, 'text-ink-3 aria-expanded:bg-tab-pill aria-expanded:text-ink-1')}
      >
        <span className="relative -mx-px flex">
          <AccountGlyph size={18} />
          {needsAttention && <AttentionDot label={null} className="absolute -top-0.5 -right-0.5" />}
        </span>
        <span className="truncate">{email}</span>
      </button>
      {open !== 'never' && (
        <Suspense>
          <AccountMenuLayer open={open} onOpenChange={setOpen} anchor={button} onFeedback={requestFeedback} />
        </Suspense>
      )}
      {isFeedbackOpen !== 'never' && (
        <Suspense>
          <FeedbackDialog open={isFeedbackOpen} onOpenChange={setFeedbackOpen} finalFocus={button} />
        </Suspense>
      )}
    </>
  )
}

const isFeedbackShortcut = (event: KeyboardEvent): boolean =>
  event.key.toLowerCase() === 'f' &&
  event.shiftKey &&
  (event.metaKey || event.ctrlKey) &&
  !event.altKey &&
  !event.defaultPrevented &&
  !isTypingTarget(event.target)
