/*
 * Holds the state of the workspace name form: the workspace as the server last gave it, beside the
 * draft of its name. `load` and `save` share one chain of signals in which a new request
 * supersedes the one before. `save` sends the loaded revision along, so after a conflict a reload
 * has to come before the next attempt can succeed.
 */
import {
  workspaceRenameSchema,
  workspaceSettingsSchema,
  type WorkspaceSettings,
} from '@zenqo/contracts/settings/workspace.ts'
import { errorStatus, isRefusal } from '@zenqo/hooks/server/server-error.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'

const WORKSPACE_PATH = '/api/workspace'

const COPY = {
  loadFailed: 'Your workspace could not be loaded. Try again.',
  invalid: 'Enter a workspace name of 1 to 255 characters.',
  stale: 'Your workspace changed elsewhere. Reload the saved details, then review your name before saving again.',
  saveFailed: 'Your workspace was not saved. Try again.',
}

export interface WorkspaceFormState {
  workspace: WorkspaceSettings | null
  /** The draft. */
  name: string
  saving: boolean
  error: string | null
}

export function createWorkspaceForm({ scope, call, lifetime }: StoreContext) {
  const { update, ...store } = createViewState<WorkspaceFormState>({
    workspace: null,
    name: '',
    saving: false,
    error: null,
  })
  const nextSignal = supersedingSignals(lifetime)
  // A workspace with another id than the scope's does not pass, so it cannot end up in the form.
  const schema = workspaceSettingsSchema.refine(({ id }) => id === scope.workspaceId)

  // Compares the trimmed draft, so " Dock " over a saved "Dock" is clean. Nothing is dirty before
  // the first load or without the right to rename.
  function isDirty() {
    const { workspace, name } = store.getState()
    return workspace !== null && workspace.canRename && name.trim() !== workspace.name
  }

  /** Keeps a draft that is dirty when the response arrives. */
  async function load() {
    // A load now would take the next signal and so abort the save.
    if (store.getState().saving) return
    const signal = nextSignal()
    update({ error: null })
    const workspace = await call(WORKSPACE_PATH, { signal, schema }).catch(() => null)
    if (signal.aborted) return
    if (!workspace) update({ error: COPY.loadFailed })
    else update(isDirty() ? { workspace } : { workspace, name: workspace.name })
  }

  async function save() {
    const { workspace, name, saving } = store.getState()
    if (!workspace?.canRename || saving) return
    const { data: body } = workspaceRenameSchema.safeParse({ name, revision: workspace.revision })
    if (!body) return update({ error: COPY.invalid })
    // This aborts a running load, whose late response could otherwise bring the old name back.
    const signal = nextSignal()
    update({ saving: true, error: null })
    try {
      const saved = await call(WORKSPACE_PATH, { method: 'PATCH', body, signal, schema })
      update({ workspace: saved, name: saved.name, saving: false })
    } catch (error) {
      // Without an answer the name may still be saved.
      const current = isRefusal(error) ? null : await call(WORKSPACE_PATH, { signal, schema }).catch(() => null)
      // A saved name that equals the one sent counts as success, even though the request failed.
      // After a refusal `current` is null, and the draft stays with an error.
      if (current?.name === body.name) return update({ workspace: current, name: current.name, saving: false })
      update({ error: errorStatus(error) === 409 ? COPY.stale : COPY.saveFailed, saving: false })
    }
  }

  return {
    ...store,
    isDirty,
    load,
    save,
    setName: (name: string) => update({ name }),
    // Goes back to the name loaded last, without a request.
    discard: () => update({ name: store.getState().workspace?.name ?? '', error: null }),
  }
}
