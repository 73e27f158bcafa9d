import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'

const ICON_MAP: Readonly<Record<string, SemanticIconName>> = {
  Inbox01: 'navigation.inbox',
  Signal03: 'status.signal',
  MessageChatCircle: 'navigation.chat',
  Users01: 'status.people',
  CheckSquare: 'action.task',
  Clock: 'status.time',
  Settings01: 'navigation.settings',
  LogOut01: 'action.signOut',
  Briefcase01: 'status.role',
  Archive: 'action.archive',
  Edit05: 'action.edit',
  Mail01: 'action.email',
  PencilLine: 'action.edit',
  Star01: 'status.favorite',
  Stars01: 'status.ai',
  Home01: 'navigation.home',
  AskQiro: 'navigation.chat',
}

/** The glyph of a row's icon; none for a key that has none. */
export function resolveIcon(key: string | undefined) {
  const name = key === undefined ? undefined : ICON_MAP[key]
  return name && SEMANTIC_ICONS[name]
}
