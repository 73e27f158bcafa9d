export const SETTINGS_SECTION_META = {
  profile: { title: 'Profile', icon: 'placeholder.person' },
  vault: { title: 'Vault', icon: 'status.secure' },
  trusted: { title: 'Trusted people', icon: 'navigation.trustedPeople' },
  integrations: { title: 'Integrations', icon: 'action.link' },
  appearance: { title: 'Appearance', icon: 'action.appearance' },
  security: { title: 'Security', icon: 'action.security' },
  account: { title: 'Account', icon: 'action.settings' },
} as const
export type SettingsSectionId = keyof typeof SETTINGS_SECTION_META

export const SETTINGS_SECTION_IDS = Object.keys(SETTINGS_SECTION_META) as SettingsSectionId[]
export const SETTINGS_DEFAULT_SECTION = 'profile'

/** First segments that can't be resolved until vault membership is known. */
export const SETTINGS_VAULT_PATHS: readonly string[] = ['vault', 'agent']

export const SETTINGS_SUBPAGES = {
  'profile/card': 'Your card',
  'profile/timezone': 'Time zone',
  'profile/username': 'Username',
  'trusted/blocked': 'Blocked',
  'security/session': 'Where you are signed in',
  'account/workspace': 'Workspace',
  'account/invites': 'Invites',
  'account/delete': 'Delete account',
  'account/export': 'Export my data',
  'account/licenses': 'Licenses',
} as const
export type SettingsSubpage = keyof typeof SETTINGS_SUBPAGES

type Redirects = Readonly<Record<string, SettingsSectionId | SettingsSubpage>>

const SETTINGS_DEPRECATED_REDIRECTS: Redirects = {
  goal: 'profile',
  goals: 'profile',
  voice: 'profile',
  'agent/voice': 'profile',
  memory: 'profile',
  'agent/memory': 'profile',
  workspace: 'account/workspace',
  danger: 'account/delete',
  connections: 'integrations',
  invites: 'account/invites',
  storage: 'account',
  notifications: 'integrations',
}

const vaultRedirects = (vault: boolean): Redirects =>
  vault ? { agent: 'vault' } : { agent: 'profile', vault: 'profile' }

export interface SettingsRoute {
  section: SettingsSectionId
  subpage: SettingsSubpage | null
  /** The new path, when an old one was asked for. */
  redirect: string | null
}

export const isSettingsSectionId = (id: string, vault = false): id is SettingsSectionId =>
  Object.hasOwn(SETTINGS_SECTION_META, id) && (id !== 'vault' || vault)

const isSubpage = (path: string): path is SettingsSubpage => Object.hasOwn(SETTINGS_SUBPAGES, path)

/** `slug` holds the segments after "/dashboard/settings". Returns null when they name no page. */
export function resolveSettingsPath(slug: readonly string[], vault = false): SettingsRoute | null {
  const redirects = new Map(Object.entries({ ...SETTINGS_DEPRECATED_REDIRECTS, ...vaultRedirects(vault) }))
  const redirect = redirects.get(slug.join('/')) ?? null
  const segments = redirect?.split('/') ?? slug
  const [section = SETTINGS_DEFAULT_SECTION] = segments
  if (!isSettingsSectionId(section, vault)) return null
  if (segments.length < 2) return { section, subpage: null, redirect }
  const path = segments.join('/')
  return isSubpage(path) ? { section, subpage: path, redirect } : null
}

export const settingsSlug = (slug: string | readonly string[] | undefined): readonly string[] => [slug ?? []].flat()
