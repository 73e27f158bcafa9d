import { createContext, use, useEffect, useState, type Dispatch, type ReactNode, type SetStateAction } from 'react'
import { useSettingsPanelActive } from './settings-panel.tsx'

/** What a form gives the save bar and the unsaved-changes guard. Its two functions must be stable. */
export interface SaveController {
  isDirty: boolean
  saving: boolean
  save(): void
  discard(): void
}

const ControllerContext = createContext<SaveController | null>(null)
const RegisterContext = createContext<Dispatch<SetStateAction<SaveController | null>>>(() => {})

export function SettingsDirtyProvider({ children }: { children: ReactNode }) {
  const [controller, setController] = useState<SaveController | null>(null)
  return (
    <RegisterContext value={setController}>
      <ControllerContext value={controller}>{children}</ControllerContext>
    </RegisterContext>
  )
}

export const useSettingsDirtyController = () => use(ControllerContext)

/** A hidden form keeps its edits and registers nothing: a bar without its form could not show why a save failed. */
export function useRegisterSaveController({ isDirty, saving, save, discard }: SaveController): void {
  const setController = use(RegisterContext)
  const isShown = useSettingsPanelActive()
  useEffect(() => {
    if (!isShown) return
    const own = { isDirty, saving, save, discard }
    setController(own)
    return () => setController(current => (current === own ? null : current))
  }, [setController, isShown, isDirty, saving, save, discard])
}
