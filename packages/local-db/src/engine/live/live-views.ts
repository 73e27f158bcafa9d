/*
 * Opens the view of a live query in one transaction: it creates the view, finds the tables behind
 * it, sees to their triggers, listens on their channels and runs the first reads. Tables once
 * known to have triggers are shared by all views made here.
 */
import type { Engine } from '../engine.ts'
import { formatQuery } from '../statements/format-query.ts'
import type { BackendMessage } from '../statements/backend-message.ts'
import { changeChannel, ensureTriggers, prepareTriggers, tableKey } from './notification-triggers.ts'
import { tablesOfView } from './tables-of-view.ts'
import type { LiveViews } from './view-request.ts'

export function createLiveViews(engine: Engine): LiveViews {
  /** Keys of the tables that are known to have change notifications. */
  const seen = new Set<string>()
  const remember = (keys: readonly string[]) => keys.forEach(key => seen.add(key))
  return {
    async prepare() {
      remember(await engine._zenqoLiveSubscriptionTransaction(prepareTriggers))
    },
    async open({ name, query, params, isStrict, script, isReadFirst, reads }, onRows) {
      const { added, channels, replies } = await engine._zenqoLiveSubscriptionTransaction(async tx => {
        // A view cannot take parameters, so their values are put into the text first.
        const text = await formatQuery(engine, query, params, tx)
        if (isReadFirst) onRows?.(await tx.queryRaw(text))
        await tx.query(`CREATE OR REPLACE TEMP VIEW ${name} AS ${text}`)
        const tables = await tablesOfView(tx, name)
        const added = await ensureTriggers(tx, tables, seen, isStrict)
        const channels = tables.map(table => changeChannel(tableKey(table)))
        // LISTEN takes effect at the commit, so a failed opening leaves no listening behind.
        await tx.exec([script, ...channels.map(channel => `LISTEN "${channel}"`)].join(';\n'))
        const replies: BackendMessage[][] = []
        for (const read of reads) replies.push(await tx.queryRaw(read))
        return { added, channels, replies }
      })
      // Only after the commit, since a rollback takes the new triggers away.
      remember(added)
      return { channels, replies }
    },
    run: script => engine._zenqoLiveSubscriptionTransaction(async tx => void (await tx.exec(script))),
  }
}
