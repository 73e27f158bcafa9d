import type { PaletteProvider } from '../intents/command-intent.ts'

const EMPTY_SUBTITLE = 'Ask anything across your network, inbox & calendar'

/** Leads every search: Enter hands what was typed to the assistant. */
export const askQiroProvider: PaletteProvider = {
  id: 'ask-qiro',
  label: '',
  priority: 100,
  modes: ['global'],
  query(text) {
    const query = text.trim()
    return [
      {
        id: 'ask-qiro:open',
        providerId: 'ask-qiro',
        title: 'Ask Qiro',
        subtitle: query ? `“${query}”` : EMPTY_SUBTITLE,
        icon: 'AskQiro',
        score: 1,
        shortcut: 'N Q',
        intent: { kind: 'ask-qiro', query },
      },
    ]
  },
}
