import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import {
  createContext,
  use,
  useEffect,
  useId,
  useState,
  type Dispatch,
  type ReactNode,
  type SetStateAction,
} from 'react'
import { useSettingsPanelActive } from './settings-panel.tsx'

/** What a form gives the save bar and the unsaved-changes guard. Its two functions must be stable. */
export interface SaveController {
  isDirty: boolean
  saving: boolean
  save(): void
  discard(): void
}

/** The form that was shown last comes last. */
type Registrations = readonly { formId: string; controller: SaveController }[]

const ControllerContext = createContext<SaveController | null>(null)
const RegisterContext = createContext<Dispatch<SetStateAction<Registrations>>>(() => {})

export function SettingsDirtyProvider({ children }: { children: ReactNode }) {
  const [registrations, setRegistrations] = useState<Registrations>([])
  return (
    <RegisterContext value={setRegistrations}>
      <ControllerContext value={registrations.at(-1)?.controller ?? null}>{children}</ControllerContext>
    </RegisterContext>
  )
}

export const useSettingsDirtyController = () => use(ControllerContext)

/** Two forms can be mounted at once. The visible one rules, and neither removes the other's controller. */
export function useRegisterSaveController({ isDirty, saving, save, discard }: SaveController): void {
  const formId = useId()
  const setRegistrations = use(RegisterContext)
  const isShown = useSettingsPanelActive()
  useEffect(() => {
    const own = { formId, controller: { isDirty, saving, save, discard } }
    setRegistrations(all => {
      const others = all.filter(form => form.formId !== formId)
      return isShown ? [...others, own] : [own, ...others]
    })
  }, [setRegistrations, formId, isShown, isDirty, saving, save, discard])
  useLifetimeEffect(() => () => setRegistrations(all => all.filter(form => form.formId !== formId)), [])
}

/** Has the host ask before the window closes or reloads, also while the settings are hidden behind another page. */
export function useUnloadVeto(hasUnsavedEdits: () => boolean): void {
  useLifetimeEffect(() => {
    const veto = (event: Event) => hasUnsavedEdits() && event.preventDefault()
    window.addEventListener('beforeunload', veto)
    return () => window.removeEventListener('beforeunload', veto)
  }, [hasUnsavedEdits])
}
