import { createCommandRegistry } from '@zenqo/command-kit/command-registry.ts'
import { Dialog, DialogContent } from '@zenqo/ui/layers/dialog.tsx'
import { useCallback, useEffect, useMemo, useState } from 'react'
import { toast } from 'sonner'
import { useLocalRouter } from '../navigation/router.ts'
import { OPEN_COMMAND_PALETTE_EVENT, type OpenPaletteRequest } from '../shell/signals.ts'
import type { CommandIntent, PaletteProvider } from './intents/command-intent.ts'
import { dispatchIntent } from './intents/dispatch-intent.ts'
import { resolveMentionPicker } from './mention-picker.ts'
import { OpenPalette } from './open-palette.tsx'
import { catalog } from './providers/catalog.ts'
import { useFilledSearch } from './search/use-fresh-search.ts'
import { usePaletteActions } from './use-palette-actions.ts'

export const commandRegistry = createCommandRegistry<PaletteProvider>()

interface Opening {
  /** Each opening has a number of its own, also when it replaces another. */
  number: number
  isOpen: boolean
  request: OpenPaletteRequest
}

const GLOBAL: OpenPaletteRequest = { mode: 'global' }
const nothing = () => {}

/** The search over everything, for one workspace: opened by Command+K, or by whoever asks for it. */
export function CommandPaletteMount({ workspaceId }: { workspaceId: string }) {
  const [{ number, isOpen, request }, setOpening] = useState<Opening>({ number: 0, isOpen: false, request: GLOBAL })
  const open = useCallback((next: OpenPaletteRequest) => {
    // A field that waits for a mention hears at once that none will come.
    if (next.mode !== 'mention') resolveMentionPicker(null)
    setOpening(last => ({ number: last.number + 1, isOpen: true, request: next }))
  }, [])
  const close = useCallback(() => {
    resolveMentionPicker(null)
    setOpening(last => ({ ...last, isOpen: false }))
  }, [])

  useEffect(() => {
    const leave = catalog.providers.map(provider => commandRegistry.register(provider))
    return () => {
      leave.forEach(unregister => unregister())
      resolveMentionPicker(null)
    }
  }, [])
  useOpenRequests(open)
  useHotkey(isOpen ? close : () => open(GLOBAL))

  const filled = useFilledSearch(workspaceId)

  const router = useLocalRouter()
  const actions = usePaletteActions()
  const snoozeTarget = (request.mode === 'snooze' && request.target) || null
  const choose = useMemo(
    () => (intent: CommandIntent) =>
      dispatchIntent(intent, {
        router,
        actions,
        snoozeTarget,
        closePalette: close,
        openMode: mode => open({ mode }),
        notify: toast,
      }),
    [router, actions, snoozeTarget, close, open],
  )

  return (
    <Dialog open={isOpen} onOpenChange={next => !next && close()}>
      <DialogContent
        hideCloseButton
        className="top-[14dvh] bottom-auto max-h-[80dvh] max-w-[640px] gap-0 overflow-hidden p-0"
      >
        <OpenPalette
          key={number}
          workspaceId={workspaceId}
          registry={commandRegistry}
          request={request}
          filled={filled}
          // While it fades out, a second Enter must not do everything again.
          onChoose={isOpen ? choose : nothing}
        />
      </DialogContent>
    </Dialog>
  )
}

function useOpenRequests(open: (request: OpenPaletteRequest) => void) {
  useEffect(() => {
    const handle = (event: Event) => open((event as CustomEvent<OpenPaletteRequest | null>).detail ?? GLOBAL)
    window.addEventListener(OPEN_COMMAND_PALETTE_EVENT, handle)
    return () => window.removeEventListener(OPEN_COMMAND_PALETTE_EVENT, handle)
  }, [open])
}

/** Command+K or Control+K, but where a view has the keys to itself. */
function useHotkey(toggle: () => void) {
  useEffect(() => {
    const handle = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return
      if (event.target instanceof Element && event.target.closest('[data-zenqo-shortcut-scope="off"]')) return
      event.preventDefault()
      toggle()
    }
    window.addEventListener('keydown', handle)
    return () => window.removeEventListener('keydown', handle)
  }, [toggle])
}
