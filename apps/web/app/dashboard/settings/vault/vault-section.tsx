/*
 * Lists the sites at which Qiro is signed in and lets the user sign out of them, below a note on
 * the Vault and a button for the iPhone app. The store's `sites` is 'loading', 'failed' or a list,
 * and decides what is rendered. A sign-out goes through the store, which reloads the list, and
 * sites still signing out are then polled until a list comes without them.
 */
import type { VaultSite } from '@zenqo/contracts/settings/vault.ts'
import { ActionPill } from '@zenqo/ui/buttons/action-pill.tsx'
import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { QrCode } from '../../../sign-in/qr-code/qr-code.tsx'
import { websiteUrl } from '../../../window/website.ts'
import { SettingsGroup } from '../../pieces/settings-rows.tsx'
import { useSettingsPanelActive, useSettingsViewReady, useWhenShown } from '../frame/settings-panel.tsx'
import { Note, SettingsLoadError, StatusLine, TRY_LATER } from '../parts/notices.tsx'
import { Icon, Tile, TileRow } from '../parts/rows.tsx'
import { useViewStore } from '../store/use-view-store.ts'
import { createVaultIndex } from './vault-index.ts'

const APP_PAGE_URL = websiteUrl('/app')
const SIGN_OUT_POLL_MS = 3000

const VAULT_EMPTY_COPY = {
  title: 'Your logins and cards stay local on your mobile device.',
  body: 'Sent securely and never seen by zenqo. Only for tasks you approve.',
}
const COPY = {
  loading: 'Loading your Vault…',
  failed: "Couldn't load your Vault",
  getApp: 'Get the iPhone app',
  scan: 'Scan with your iPhone camera.',
  sites: 'Qiro is signed in to',
  signOut: 'Sign out',
  signingOut: 'Signing out…',
  accepted: (label: string) => `Signing out of ${label}.`,
  refused: 'That didn’t go through. Try again in a moment.',
}

const isSigningOut = (site: VaultSite) => site.state === 'signing_out'

export function VaultSection() {
  const [{ sites }, vault] = useViewStore(createVaultIndex)
  const isShown = useSettingsPanelActive()
  useSettingsViewReady(Array.isArray(sites))
  useWhenShown(vault.load)
  // The section stays mounted, so without polling a finished sign-out would read "Signing out…" for good.
  useEffect(() => {
    // Each timer fires once. A new list changes `sites`, which runs the effect again and sets the
    // next timer if a site is still signing out. Hiding the panel clears the timer through the
    // cleanup.
    if (!isShown || !Array.isArray(sites) || !sites.some(isSigningOut)) return
    const timer = setTimeout(vault.load, SIGN_OUT_POLL_MS)
    return () => clearTimeout(timer)
  }, [isShown, sites, vault])

  // True can also mean that the answer was lost but the reloaded list shows the site gone or
  // signing out, so the toast says that the sign-out is under way, not that it is finished.
  async function signOut({ origin, label }: VaultSite) {
    if (await vault.signOut(origin)) toast(COPY.accepted(label))
    else toast.error(COPY.refused)
  }

  if (sites === 'loading') return <StatusLine>{COPY.loading}</StatusLine>
  if (sites === 'failed') return <VaultLoadError onRetry={vault.load} />
  return (
    <>
      <p className="type-body px-1 text-ink-1">{VAULT_EMPTY_COPY.title}</p>
      <Note className="mt-1 mb-4">{VAULT_EMPTY_COPY.body}</Note>
      <GetIphoneApp />
      {sites.length > 0 && (
        <SettingsGroup title={COPY.sites}>
          {sites.map((site, index) => (
            <SiteRow key={site.origin} index={index} site={site} onSignOut={() => void signOut(site)} />
          ))}
        </SettingsGroup>
      )}
    </>
  )
}

/**
 * Being a component of its own, it reports the view as ready with an error only while it is
 * mounted. `VaultSection` itself reports readiness only for a list.
 */
export function VaultLoadError({ onRetry }: { onRetry(): unknown }) {
  useSettingsViewReady(true, 'error')
  return <SettingsLoadError title={COPY.failed} body={TRY_LATER} onRetry={onRetry} />
}

function SiteRow({ index, site, onSignOut }: { index: number; site: VaultSite; onSignOut(): void }) {
  // Spreading the label splits it by code points, so an emoji at the start is not cut in half as
  // `label[0]` would do. An empty label leaves the tile empty.
  const row = { index, label: site.label, tile: <Tile>{[...site.label][0]}</Tile> }
  // Without a menu, a second sign-out cannot be started from this row while the first one runs.
  if (isSigningOut(site)) return <TileRow {...row} value={COPY.signingOut} />
  const item = { key: 'signout', label: COPY.signOut, icon: <Icon name="action.retry" />, onSelect: onSignOut }
  return <TileRow {...row} menu={{ header: site.label, items: [item] }} />
}

function GetIphoneApp() {
  const [showsCode, setShowsCode] = useState(false)
  if (!showsCode) return <ActionPill onClick={() => setShowsCode(true)}>{COPY.getApp}</ActionPill>
  return (
    <div className="flex items-center gap-3 px-1">
      <div className="size-24 shrink-0 rounded-lg bg-white p-1.5 ring-1 ring-hairline">
        <QrCode data={APP_PAGE_URL} />
      </div>
      <StatusLine>{COPY.scan}</StatusLine>
    </div>
  )
}
