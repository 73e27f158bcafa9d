import { createCommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { useLayoutEffect } from 'react'
import { toast } from 'sonner'
import { useLocalRouter } from '../navigation/router.ts'
import type { OpenPaletteRequest } from '../shell-signals/signals.ts'
import type { CommandIntent, PaletteProvider } from './intents/command-intent.ts'
import { dispatchIntent } from './intents/dispatch-intent.ts'
import { OpenPalette } from './open-palette.tsx'
import { registerWebCommandProviders } from './providers/catalog.ts'
import { useFilledSearch } from '../search/use-filled-search.ts'
import { usePaletteActions } from './use-palette-actions.ts'

export const commandRegistry = createCommandRegistry<PaletteProvider>()

export interface Opening {
  /** Each opening has a number of its own, also when it replaces another. */
  number: number
  isOpen: boolean
  request: OpenPaletteRequest
}

export interface PaletteDialogProps {
  workspaceId: string
  opening: Opening
  open: (request: OpenPaletteRequest) => void
  close: () => void
}

/** Keeps the search ready, shows the palette while it is open, and does what is chosen there. */
export function PaletteDialog({ workspaceId, opening: { number, isOpen, request }, open, close }: PaletteDialogProps) {
  // Before the first question of a palette that is open already.
  useLayoutEffect(() => registerWebCommandProviders(commandRegistry), [])
  useFilledSearch(workspaceId)
  const router = useLocalRouter()
  const actions = usePaletteActions()

  function choose(intent: CommandIntent) {
    // While it fades out, a second Enter must not do everything again.
    if (!isOpen) return
    dispatchIntent(intent, {
      router,
      actions,
      snoozeTarget: (request.mode === 'snooze' && request.target) || null,
      closePalette: close,
      openMode: mode => open({ mode }),
      notify: toast,
    })
  }

  return (
    <Dialog open={isOpen} onOpenChange={next => !next && close()}>
      <DialogContent
        hideCloseButton
        finalFocus={false}
        className="top-[14dvh] bottom-auto max-h-[80dvh] max-w-[640px] gap-0 overflow-hidden p-0"
      >
        <OpenPalette
          key={number}
          workspaceId={workspaceId}
          registry={commandRegistry}
          request={request}
          onChoose={choose}
          onClose={close}
        />
      </DialogContent>
    </Dialog>
  )
}
