import { useOnline } from '@zenqo/hooks/use-online.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { useRef, useState, type ReactNode } from 'react'
import { toast } from 'sonner'
import { useConnectionToast } from '../../connections/connection-toast.tsx'
import { useLocalRouter } from '../../navigation/router.ts'
import { useSettingsPanelActive, useSettingsViewReady } from '../frame/settings-panel.tsx'
import { ErrorLine, StatusLine } from '../parts/notices.tsx'
import { useLoadedViewStore } from '../store/use-view-store.ts'
import { CARD_TITLE, CardHeading } from './card-parts.tsx'
import { CardPhoneView } from './card-phone-view.tsx'
import { CardView } from './card-view.tsx'
import { createOwnerCard } from './owner-card.ts'
import { useCardFields } from './use-card-fields.ts'
import { UsernameView } from './username-view.tsx'

const COPY = {
  loading: 'Loading your card…',
  changed: (handle: string) => `Username changed to @${handle}.`,
  notSaved: 'Your card was not saved. Open it to try again.',
}

export interface PublicCardEditorProps {
  /** Default: a plain button. */
  trigger?: (open: () => void) => ReactNode
  /** Opens with every visit of the page, also from the page itself. */
  defaultOpen?: boolean
}

const defaultTrigger = (open: () => void) => (
  <Button variant="secondary" onClick={open}>
    {CARD_TITLE}
  </Button>
)

/** Nothing loads before the first opening. From then on the dialog stays mounted, with its data and its saves. */
export function PublicCardEditor({ trigger = defaultTrigger, defaultOpen = false }: PublicCardEditorProps) {
  const [stage, setStage] = useState<'unseen' | 'open' | 'closed'>(defaultOpen ? 'open' : 'unseen')
  const { key: visit } = useLocalRouter()
  const [openedVisit, setOpenedVisit] = useState(visit)
  if (defaultOpen && visit !== openedVisit) {
    setOpenedVisit(visit)
    setStage('open')
  }
  const isShown = useSettingsPanelActive()
  return (
    <>
      {trigger(() => setStage('open'))}
      {stage !== 'unseen' && <CardDialog open={stage === 'open' && isShown} onClose={() => setStage('closed')} />}
    </>
  )
}

function CardDialog({ open, onClose }: { open: boolean; onClose(): void }) {
  const [state, store] = useLoadedViewStore(createOwnerCard)
  const fields = useCardFields(store.enqueue)
  const [view, setView] = useState<'card' | 'username' | 'phone'>('card')
  const [savedToast, flash] = useConnectionToast()
  const popup = useRef<HTMLDivElement>(null)
  const online = useOnline()
  const locked = !online || state.stale || fields.stale
  const { card, changes, error } = state
  const isLoaded = card !== null && fields.values !== null
  useSettingsViewReady(isLoaded || error !== null || fields.error !== null, isLoaded ? 'content' : 'error')

  function showCard() {
    setView('card')
    // The focused control goes away with its view.
    popup.current?.focus()
  }

  async function close() {
    onClose()
    // Escape closes the dialog without blurring the field first.
    const areFieldsSaved = await Promise.all([fields.saveField('name'), fields.saveField('city')])
    // Waits for the save of a switch that was turned just before. An error that the dialog has shown is not repeated.
    const failure = await store.enqueue(async () => store.getState().error)
    if (areFieldsSaved.includes(false) || (failure && failure !== error)) toast.error(COPY.notSaved)
  }

  async function changeUsername(handle: string) {
    const isSaved = await store.saveCard({ handle })
    if (!isSaved) return
    showCard()
    flash(COPY.changed(handle))
  }

  function body() {
    if (!card) {
      return (
        <>
          <CardHeading />
          {error ? <ErrorLine onRetry={store.load}>{error}</ErrorLine> : <StatusLine>{COPY.loading}</StatusLine>}
        </>
      )
    }
    if (view === 'username') {
      return (
        <UsernameView
          locked={locked}
          error={error}
          current={card.handle}
          onBack={showCard}
          onEdit={() => {
            if (!state.stale) store.setError(null)
          }}
          onChange={changeUsername}
        />
      )
    }
    if (view === 'phone') {
      return (
        <CardPhoneView
          initial={{ ...card, ...changes }}
          online={online}
          onBack={showCard}
          onKeep={change => {
            showCard()
            void store.saveCard(change.phone === null ? { ...change, disclosePhone: false } : change)
          }}
        />
      )
    }
    return (
      <CardView
        {...state}
        card={card}
        store={store}
        fields={fields}
        online={online}
        locked={locked}
        onOpenView={setView}
      />
    )
  }

  return (
    <>
      <Dialog
        open={open}
        onOpenChange={isOpen => {
          if (!isOpen) void close()
        }}
        onOpenChangeComplete={isOpen => {
          if (!isOpen) setView('card')
        }}
      >
        <DialogContent ref={popup} initialFocus={() => focusTarget(popup.current)} className="max-w-110 *:shrink-0">
          {body()}
        </DialogContent>
      </Dialog>
      {savedToast}
    </>
  )
}

/** The dialog itself, unless a field has taken the focus already. */
const focusTarget = (popup: HTMLElement | null) => (popup?.contains(document.activeElement) ? false : popup)
