import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useDispatchDraftSave } from '@zenqo/hooks/local-actions/mail.ts'
import { useEffect } from 'react'
import { saveUnsavedDrafts, unsavedDraftsKey } from './core/unsaved-drafts.ts'

/** Saves the edits that a closed composer left behind: once the database is open, or at once in another window. */
export function useUnsavedDrafts(): void {
  const scope = useDashboardScope()
  // Another function each time that the database opens.
  const saveDraft = useDispatchDraftSave()
  useEffect(() => {
    if (!scope) return undefined
    const save = () => {
      saveUnsavedDrafts(scope, saveDraft).catch(error => console.warn('Kept drafts stay unsaved', error))
    }
    save()
    const controller = new AbortController()
    const onStorage = ({ key, newValue }: StorageEvent) => void (newValue && key === unsavedDraftsKey(scope) && save())
    window.addEventListener('storage', onStorage, controller)
    return () => controller.abort()
  }, [scope, saveDraft])
}
