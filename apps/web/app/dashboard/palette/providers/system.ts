import { toast } from 'sonner'
import { SETTINGS_HREF } from '../../navigation/addresses.ts'
import { REFUSED_ELSEWHERE } from '../../../session/ending/prepare-departure.ts'
import { runSignOut } from '../../../session/ending/sign-out.ts'
import { leaveUnlessEditing } from '../../account/discard-question.tsx'
import { dispatchOpenAgentPanel } from '../../shell-signals/agent-panel.ts'
import type { CommandIntent, PaletteProvider } from '../intents/command-intent.ts'
import { byScore, scoreOfTitle } from './score-of-title.ts'

const REFUSED = "Couldn't sign you out. You're still signed in — try again."

async function signOut() {
  const outcome = await leaveUnlessEditing(runSignOut)
  if (outcome === 'refused') toast.error(REFUSED)
  if (outcome === 'refused-elsewhere') toast.error(REFUSED_ELSEWHERE)
}

const SYSTEM_COMMANDS: readonly {
  id: string
  title: string
  icon: string
  keywords: readonly string[]
  shortcut?: string
  intent: CommandIntent
}[] = [
  {
    id: 'ask-qiro',
    title: 'Ask Qiro',
    icon: 'Stars01',
    keywords: ['agent', 'ai', 'chat', 'assistant', 'sparkle'],
    shortcut: 'N Q',
    intent: { kind: 'callback', run: () => dispatchOpenAgentPanel({ source: 'cmd-k' }) },
  },
  {
    id: 'settings',
    title: 'Settings',
    icon: 'Settings01',
    keywords: ['preferences', 'account', 'configuration'],
    intent: { kind: 'navigate', to: SETTINGS_HREF },
  },
  {
    id: 'sign-out',
    title: 'Sign out',
    icon: 'LogOut01',
    keywords: ['logout', 'sign off', 'exit'],
    intent: { kind: 'callback', run: () => void signOut() },
  },
]

/** What concerns the application as a whole. It stays out of the way until someone asks for it. */
export const systemProvider: PaletteProvider = {
  id: 'system',
  label: 'System',
  priority: 20,
  modes: ['global'],
  query(text) {
    const query = text.trim().toLowerCase()
    if (!query) return []
    return byScore(SYSTEM_COMMANDS, command => scoreOfTitle(command, query)).map(
      ({ score, entry: { id, ...command } }) => ({
        ...command,
        id: `system:${id}`,
        providerId: 'system',
        group: 'System',
        score,
      }),
    )
  },
}
