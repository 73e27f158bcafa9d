import { returnFocus } from '@zenqo/ui/layers/return-focus.ts'
import { useCallback, useEffect, useState } from 'react'
import { useIsForegroundDone } from '../../window/startup-session.tsx'
import { keepTypeAhead, stopTypeAhead } from '../compose/type-ahead.ts'
import { OPEN_COMMAND_PALETTE_EVENT, type OpenPaletteRequest } from '../shell-signals/signals.ts'
import { resolveMentionPicker } from '../shell-signals/mention-picker.ts'
import type { Opening } from './palette-dialog.tsx'

const GLOBAL: OpenPaletteRequest = { mode: 'global' }

/**
 * The search over everything, for one workspace: opened by Command+K, or by a window event. It listens from the
 * start, so that no request is lost; the rest of its code comes after the first screen.
 */
export function CommandPaletteMount({ workspaceId }: { workspaceId: string }) {
  const [opening, setOpening] = useState<Opening>({ number: 0, isOpen: false, request: GLOBAL })
  const open = useCallback((request: OpenPaletteRequest) => {
    // A field that waits for a mention gets null at once.
    if (request.mode !== 'mention') resolveMentionPicker(null)
    keepTypeAhead('[cmdk-root]')
    setOpening(last => ({ number: last.number + 1, isOpen: true, request }))
  }, [])
  const close = useCallback(() => {
    resolveMentionPicker(null)
    stopTypeAhead()
    // Not once the palette has faded: the words after a mention, for example, would be lost.
    returnFocus({ from: document.querySelector('[role=dialog]:has([cmdk-root])') })
    setOpening(last => ({ ...last, isOpen: false }))
  }, [])
  useEffect(() => () => resolveMentionPicker(null), [])
  useOpenRequests(open)
  useHotkey(opening.isOpen ? close : () => open(GLOBAL))

  const code = useDialogCode()
  return code && <code.PaletteDialog workspaceId={workspaceId} opening={opening} open={open} close={close} />
}

/** Not a lazy view: React holds that back for a moment after it has loaded, and what is typed meanwhile would be lost. */
function useDialogCode() {
  const isStarting = !useIsForegroundDone()
  const [code, setCode] = useState<typeof import('./palette-dialog.tsx') | null>(null)
  useEffect(() => {
    if (!isStarting) void import('./palette-dialog.tsx').then(setCode)
  }, [isStarting])
  return code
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
      if (!(event.metaKey || event.ctrlKey) || event.key.toLowerCase() !== 'k') return
      if (event.target instanceof Element && event.target.closest('[data-zenqo-shortcut-scope="off"]')) return
      event.preventDefault()
      toggle()
    }
    window.addEventListener('keydown', handle)
    return () => window.removeEventListener('keydown', handle)
  }, [toggle])
}
