import type { ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { useMemo, useSyncExternalStore } from 'react'
import { settleDraftSaves } from '../mailbox/settle-draft-saves.ts'
import { useLatest } from '../navigation/use-latest.ts'
import {
  ASK_OPEN_FAILED,
  askInvite,
  askMessages,
  messageIssue,
  openAskDraft,
  refreshAskComposer,
} from './ask-drafts.ts'
import { chatComposeInitial, prepareChatComposer } from './sending/chat-composer.ts'
import {
  askComposeKey,
  type ComposeRequest,
  composeSessions,
  draftComposeKey,
  openCompose,
  useComposeSessions,
} from './compose-sessions.ts'
import { keptNames } from './core/typed-names.ts'
import { saveHeldDraft, takeOverDraft } from './core/draft-holders.ts'
import { keepTypeAhead, stopTypeAhead } from './type-ahead.ts'

const COPY = {
  noAccount: 'Your account is unavailable. Your draft is still here.',
  busy: 'A draft is already opening. Keep the current selection until it finishes.',
  notSaved: 'Could not save this draft. Your edits are still here.',
  unknownPerson: 'Check the addresses.',
  accountChanged: 'Your account changed. Your draft is still here.',
}

async function loadDraft(owner: AccountScope, draft: OutboundDraft, handoff?: ComposerHandoff) {
  const result = await prepareChatComposer({ ...owner, draft, handoff })
  if (!result.ok) throw new Error(result.message)
  return { initial: chatComposeInitial(result.handoff) }
}

async function loadAsk(
  owner: AccountScope,
  askId: string,
  release: (owner: AccountScope, draftId: string) => Promise<void>,
): Promise<ComposeRequest> {
  const read = async () => (await askMessages(askId)) ?? []
  for (const { draftId } of await read()) await release(owner, draftId)
  // Those saves may have made newer revisions.
  const messages = await read()
  const [first] = messages
  const invite = first ? null : await askInvite(askId)
  if (invite) return { invite }
  const handoff = first && (await openAskDraft({ askId, draftId: first.draftId, revision: first.revision, owner }))
  if (!handoff) throw new Error(ASK_OPEN_FAILED)
  return { ask: { askId, drafts: messages.map(({ draftId }) => draftId) }, initial: chatComposeInitial(handoff) }
}

function createOpener(scope: AccountScope | null, getDb: () => LocalDb | null) {
  const opened = createObservable<readonly string[]>([])
  let isOpening = false
  let isCurrent = true

  async function open(keyOf: (owner: AccountScope) => string, load: (owner: AccountScope) => Promise<ComposeRequest>) {
    if (!scope) throw new Error(COPY.noAccount)
    if (isOpening) throw new Error(COPY.busy)
    const key = keyOf(scope)
    let request: ComposeRequest = {}
    const hasWindow = composeSessions().some(session => session.key === key)
    if (hasWindow) stopTypeAhead()
    else {
      isOpening = true
      keepTypeAhead()
      try {
        request = await load(scope)
        if (!isCurrent) throw new Error(COPY.accountChanged)
      } catch (error) {
        stopTypeAhead()
        throw error
      } finally {
        isOpening = false
      }
    }
    const id = openCompose({ ...request, key })
    const remaining = opened.getState().filter(known => composeSessions().some(session => session.id === known))
    opened.setState([...remaining, id])
  }

  /**
   * The draft's thread or window may hold it, with words that the server doesn't have yet. They are saved, and by
   * default the holder also lets go of the draft.
   */
  async function release(owner: AccountScope, draftId: string, saveHeld = takeOverDraft) {
    if (!(await saveHeld(draftId))) throw new Error(COPY.notSaved)
    const db = getDb()
    if (db && (await settleDraftSaves(db, owner, draftId)) !== 'settled') throw new Error(COPY.notSaved)
  }

  return {
    opened,
    retire() {
      isCurrent = false
    },
    openComposer(draft: OutboundDraft, handoff?: ComposerHandoff) {
      // An open window may show the text before the assistant's last change.
      refreshAskComposer(draft.draftId)
      return open(
        owner => draftComposeKey(owner, draft.draftId),
        async owner => {
          await release(owner, draft.draftId)
          return loadDraft(owner, draft, handoff)
        },
      )
    },
    openAskComposer: (askId: string) =>
      open(
        owner => askComposeKey(owner, askId),
        owner => loadAsk(owner, askId, release),
      ),
    /**
     * Saves and checks the ask's mails, so that an approval sends neither an older text than the user sees nor a mail
     * that its window would refuse. Throws as the other operations do.
     */
    async saveAskDrafts(askId: string) {
      if (!scope) return
      for (const { draftId } of (await askMessages(askId)) ?? []) {
        await release(scope, draftId, saveHeldDraft)
        if (keptNames(scope, draftId)) throw new Error(COPY.unknownPerson)
      }
      const issue = (await askMessages(askId))?.map(messageIssue).find(Boolean)
      if (issue) throw new Error(issue)
    },
  }
}

const Marker = () => null
const MARKER = <Marker />

/**
 * Opens the assistant's drafts and asks in compose windows, one at a time. All operations reject with a message for
 * the user. `composer` renders nothing, and is null once every window opened here has closed.
 */
export function useChatComposer() {
  const { userId, workspaceId } = useDashboardScope() ?? {}
  const latestDb = useLatest(useLocalDb().db)
  const opener = useMemo(
    () => createOpener(userId && workspaceId ? { userId, workspaceId } : null, () => latestDb.current),
    [userId, workspaceId, latestDb],
  )
  useLifetimeEffect(() => opener.retire, [opener])
  const opened = useSyncExternalStore(opener.opened.subscribe, opener.opened.getState)
  const hasWindow = useComposeSessions().some(({ id }) => opened.includes(id))
  return {
    openComposer: opener.openComposer,
    openAskComposer: opener.openAskComposer,
    saveAskDrafts: opener.saveAskDrafts,
    composer: hasWindow ? MARKER : null,
  }
}
