import { settingsHref } from '../navigation/addresses.ts'
import { notFound, redirect } from '../navigation/route-control.ts'
import { useLocalRouter, useMatchedParams } from '../navigation/router.ts'
import { TopBar } from '../pieces/top-bar.tsx'
import { SettingsShell } from './frame/settings-shell.tsx'
import { resolveSettingsPath, SETTINGS_VAULT_PATHS, settingsSlug } from './settings-paths.ts'
import { useVaultMember } from './vault/vault-index.ts'
import { VaultLoadError } from './vault/vault-section.tsx'

export default function SettingsPage() {
  const { search, hash } = useLocalRouter()
  const slug = settingsSlug(useMatchedParams()['slug'])
  const { isMember, hasFailed, retry } = useVaultMember()

  if (isMember === null && SETTINGS_VAULT_PATHS.includes(slug[0] ?? '')) {
    if (!hasFailed) return null
    return (
      <>
        <TopBar aria-hidden="true" />
        <div className="mx-auto max-w-130">
          <VaultLoadError onRetry={retry} />
        </div>
      </>
    )
  }
  const vault = isMember === true
  const route = resolveSettingsPath(slug, vault) ?? notFound()
  if (route.redirect) redirect(settingsHref(route.redirect) + search + hash)
  return <SettingsShell section={route.section} subpage={route.subpage} vault={vault} />
}
