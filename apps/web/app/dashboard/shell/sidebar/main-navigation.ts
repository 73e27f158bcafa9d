import type { SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  COMPANIES_PATH,
  FEED_HREF,
  GROUPS_HREF,
  HOME_HREF,
  NETWORK_HREF,
  PROFILES_PATH,
  REMINDERS_HREF,
} from '../../navigation/addresses.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'

export interface NavigationItem {
  label: string
  href: string
  icon: SemanticIconName
  /** The beginnings of other pages' paths that belong to it. */
  matchPaths?: readonly string[]
}

export const mainNavigation: readonly NavigationItem[] = [
  { label: 'Home', href: HOME_HREF, icon: 'navigation.home' },
  { label: 'Inbox', href: INBOX_HREF, icon: 'navigation.inbox' },
  { label: 'Feed', href: FEED_HREF, icon: 'navigation.feed' },
  {
    label: 'Network',
    href: NETWORK_HREF,
    icon: 'navigation.network',
    matchPaths: [COMPANIES_PATH, PROFILES_PATH],
  },
  { label: 'Groups', href: GROUPS_HREF, icon: 'navigation.groups' },
  { label: 'Reminders', href: REMINDERS_HREF, icon: 'navigation.tasks' },
]

export const isActiveItem = ({ href, matchPaths = [] }: NavigationItem, path: string): boolean =>
  [href, ...matchPaths].some(start => path.startsWith(start))
