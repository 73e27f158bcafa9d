// The addresses of the dashboard's pages. Those of mail and conversations are in the files beside this one.

export const HOME_HREF = '/dashboard/home'
export const FEED_HREF = '/dashboard/feed'
export const NETWORK_HREF = '/dashboard/network'
export const GROUPS_HREF = '/dashboard/groups'
export const REMINDERS_HREF = '/dashboard/reminders'
export const FILES_HREF = '/dashboard/files'
export const SETTINGS_HREF = '/dashboard/settings'
export const PROFILES_PATH = '/dashboard/profile'
export const COMPANIES_PATH = '/dashboard/companies'

/** Parameters without a value are left out. */
export type Query = Readonly<Record<string, string | null | undefined | false>>

export function withQuery(path: string, query: Query = {}): string {
  const search = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) if (typeof value === 'string') search.set(name, value)
  return search.size > 0 ? `${path}?${search}` : path
}

const recordHref = (root: string) => (id: string, query?: Query) =>
  withQuery(`${root}/${encodeURIComponent(id)}`, query)

export const profileHref = recordHref(PROFILES_PATH)
export const companyHref = recordHref(COMPANIES_PATH)
export const groupHref = recordHref(GROUPS_HREF)
export const fileHref = recordHref(FILES_HREF)

export const networkHref = (tab: string) => withQuery(NETWORK_HREF, { tab })
export const feedEventHref = (eventId: string) => withQuery(FEED_HREF, { event: eventId })
export const taskHref = (taskId: string, query?: Query) => withQuery(REMINDERS_HREF, { task: taskId, ...query })

/** `section` may name a subpage, as in "account/invites". */
export const settingsHref = (section: string, query?: Query) => withQuery(`${SETTINGS_HREF}/${section}`, query)
export const integrationsHref = (query?: Query) => settingsHref('integrations', query)
