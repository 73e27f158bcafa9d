import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { PaletteCommand, PaletteProvider } from '../intents/command-intent.ts'
import { type SearchSession, searchSession } from '../search/search-session.ts'

interface EntityProviderOptions extends Pick<PaletteProvider, 'id' | 'label' | 'priority'> {
  modes?: PaletteProvider['modes']
  isActive?: NonNullable<PaletteProvider['isActive']>
  index: keyof SearchSession
  limit: number
  /** SQL of the rows with the ids of $2 in the workspace $1. It leaves out what must not be found. */
  sql: string
  /** Null for a row that can't be shown. */
  toItem(row: Row, isMention: boolean): Omit<PaletteCommand, 'id' | 'providerId' | 'group' | 'score'> | null
}

/** When some matches are gone, there can be thousands: after a mail account was removed, say. */
const MANY = 500

/** Finds records of the mirror: the index says which, and their rows how they look now. */
export const createEntityProvider = ({
  index,
  limit,
  sql,
  toItem,
  modes = ['global'],
  ...provider
}: EntityProviderOptions): PaletteProvider => ({
  ...provider,
  modes,
  async query(text, { db, workspaceId, mode }, signal) {
    const query = text.trim().toLowerCase()
    if (!query || !db) return []
    const searched = searchSession(db, workspaceId)[index]
    for (let room = limit; ; room = MANY) {
      const matches = searched.find(query, room)
      if (matches.length === 0) return []
      const { rows } = await db.query(sql, [workspaceId, matches.map(({ id }) => id)])
      if (signal.aborted) return []
      const byId = new Map(rows.map(row => [String(row['id']), row]))
      const found = matches.filter(({ id }) => byId.has(id))
      if (found.length < matches.length) searched.forget(matches.map(({ id }) => id).filter(id => !byId.has(id)))
      if (found.length < Math.min(limit, matches.length)) continue
      return found.slice(0, limit).flatMap(({ id, score }) => {
        const item = toItem(byId.get(id)!, mode === 'mention')
        const { id: providerId, label: group } = provider
        return item ? [{ ...item, id: `${providerId}:${id}`, providerId, group, score }] : []
      })
    }
  },
})
