import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { PaletteCommand, PaletteProvider } from '../intents/command-intent.ts'
import type { Match } from '../../search/best-matches.ts'
import { searchSession } from '../../search/search-session.ts'
import type { Searched } from '../../search/searched.ts'

interface EntityProviderOptions extends Pick<PaletteProvider, 'id' | 'label' | 'priority'> {
  modes?: PaletteProvider['modes']
  isActive?: NonNullable<PaletteProvider['isActive']>
  searched: Searched
  /** How many of the best matches it takes. */
  limit: number
  /** Which of them are shown, in their order. Default: all, as they are. */
  narrow?: (matches: Match[]) => Match[]
  /** Null for a row that can't be shown. */
  toItem(
    row: Row,
    isMention: boolean,
    timezone: string,
  ): Omit<PaletteCommand, 'id' | 'providerId' | 'group' | 'score'> | null
}

/** Finds records of the mirror. It asks the index alone, so a key never waits for a database that is busy. */
export const createEntityProvider = ({
  searched,
  limit,
  narrow = matches => matches,
  toItem,
  modes = ['global'],
  ...provider
}: EntityProviderOptions): PaletteProvider => ({
  ...provider,
  modes,
  query(text, { db, workspaceId, mode, timezone }) {
    const query = text.trim()
    if (!query || !db) return []
    return narrow(searchSession(db, workspaceId).find(searched, query, limit)).flatMap(({ id, score, row }) => {
      const item = toItem(row, mode === 'mention', timezone)
      const { id: providerId, label: group } = provider
      return item ? [{ ...item, id: `${providerId}:${id}`, providerId, group, score }] : []
    })
  },
})
