import { FEED_HREF, HOME_HREF, NETWORK_HREF, REMINDERS_HREF, SETTINGS_HREF } from '../../navigation/addresses.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'
import type { PaletteProvider } from '../intents/command-intent.ts'
import { byScore, scoreOfTitle } from './score-of-title.ts'

const SECTION_ROUTES = [
  {
    id: 'home',
    title: 'Home',
    to: HOME_HREF,
    icon: 'Home01',
    keywords: ['today', 'actions', 'board', 'chat', 'ask', 'qiro', 'ai', 'assistant'],
    shortcut: 'N H',
  },
  {
    id: 'inbox',
    title: 'Inbox',
    to: INBOX_HREF,
    icon: 'Inbox01',
    keywords: ['mail', 'email', 'messages'],
    shortcut: 'N I',
  },
  {
    id: 'feed',
    title: 'Feed',
    to: FEED_HREF,
    icon: 'Signal03',
    keywords: ['activity', 'timeline'],
    shortcut: 'N F',
  },
  {
    id: 'network',
    title: 'Network',
    to: NETWORK_HREF,
    icon: 'Users01',
    keywords: ['contacts', 'people', 'connections'],
    shortcut: 'N N',
  },
  {
    id: 'tasks',
    title: 'Reminders',
    to: REMINDERS_HREF,
    icon: 'CheckSquare',
    keywords: ['todo', 'tasks'],
    shortcut: 'N T',
  },
  {
    id: 'settings',
    title: 'Settings',
    to: SETTINGS_HREF,
    icon: 'Settings01',
    keywords: ['preferences', 'account'],
    shortcut: 'N S',
  },
]

/** Leads to the sections. */
export const navigateProvider: PaletteProvider = {
  id: 'navigate',
  label: 'Navigate',
  priority: 70,
  modes: ['global'],
  query(text) {
    const query = text.trim().toLowerCase()
    return byScore(SECTION_ROUTES, section => (query ? scoreOfTitle(section, query) : 0.5)).map(
      ({ score, entry: { id, to, ...section } }) => ({
        ...section,
        id: `navigate:${id}`,
        providerId: 'navigate',
        group: 'Navigate',
        score,
        intent: { kind: 'navigate', to },
      }),
    )
  },
}
