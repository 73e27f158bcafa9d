import type { SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'

export interface NavigationItem {
  label: string
  href: string
  icon: SemanticIconName
  /** The beginnings of other pages' paths that belong to it. */
  matchPaths?: readonly string[]
}

export const mainNavigation: readonly NavigationItem[] = [
  { label: 'Home', href: '/dashboard/home', icon: 'navigation.home' },
  { label: 'Inbox', href: '/dashboard/inbox', icon: 'navigation.inbox' },
  { label: 'Feed', href: '/dashboard/feed', icon: 'navigation.feed' },
  {
    label: 'Network',
    href: '/dashboard/network',
    icon: 'navigation.network',
    matchPaths: ['/dashboard/companies', '/dashboard/profile'],
  },
  { label: 'Groups', href: '/dashboard/groups', icon: 'navigation.groups' },
  { label: 'Reminders', href: '/dashboard/reminders', icon: 'navigation.tasks' },
]

export const isActiveItem = ({ href, matchPaths = [] }: NavigationItem, path: string): boolean =>
  [href, ...matchPaths].some(start => path.startsWith(start))
