import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { PaletteCommand, PaletteProvider } from '../intents/command-intent.ts'
import { searchSession } from '../search/search-session.ts'
import { isFound, type Searched } from '../search/searched.ts'
import { readTogether } from './read-together.ts'

interface EntityProviderOptions extends Pick<PaletteProvider, 'id' | 'label' | 'priority'> {
  modes?: PaletteProvider['modes']
  isActive?: NonNullable<PaletteProvider['isActive']>
  searched: Searched
  limit: number
  /** SQL of what `toItem` takes, beside `id`. */
  columns: string
  /** SQL that brings in other tables. Default: none. */
  join?: string
  /** Null for a row that can't be shown. */
  toItem(row: Row, isMention: boolean): Omit<PaletteCommand, 'id' | 'providerId' | 'group' | 'score'> | null
}

/** Finds records of the mirror: the index says which, and their rows how they look now, or that they are gone. */
export const createEntityProvider = ({
  searched,
  limit,
  columns,
  join = '',
  toItem,
  modes = ['global'],
  ...provider
}: EntityProviderOptions): PaletteProvider => ({
  ...provider,
  modes,
  async query(text, { db, workspaceId, mode }, signal) {
    const query = text.trim().toLowerCase()
    if (!query || !db) return []
    const matches = searchSession(db, workspaceId).find(searched, query, limit)
    if (matches.length === 0) return []
    const rows = await readTogether(db, workspaceId, {
      sql: ids => `
        SELECT searched.id, ${columns} FROM ${searched.table} AS searched ${join}
        WHERE searched.id = ANY(${ids}::uuid[]) AND ${isFound(searched)}`,
      value: matches.map(({ id }) => id),
    })
    if (signal.aborted) return []
    return matches.flatMap(({ id, score }) => {
      const row = rows.find(row => row['id'] === id)
      const item = row && toItem(row, mode === 'mention')
      const { id: providerId, label: group } = provider
      return item ? [{ ...item, id: `${providerId}:${id}`, providerId, group, score }] : []
    })
  },
})
