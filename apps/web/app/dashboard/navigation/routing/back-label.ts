import { canonicalPath } from '../location.ts'

const LABEL = 'Back'

const SECTIONS: Readonly<Record<string, string>> = {
  inbox: 'Inbox',
  home: 'Home',
  feed: 'Feed',
  groups: 'Groups',
  network: 'Network',
  reminders: 'Reminders',
  files: 'Files',
  settings: 'Settings',
}

/** Says where a step back leads, by the section whose own page that is. Null: to the parent. */
export function backLabel(previous: URL | null, parent: { href: string; label: string }): string {
  const path = previous && canonicalPath(previous.pathname)
  if (path === null || path === new URL(parent.href, previous!).pathname) return parent.label
  const [, section] = /^\/dashboard\/([^/]+)$/.exec(path) ?? []
  return (section && SECTIONS[section]) || LABEL
}
