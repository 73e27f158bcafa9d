import { openSchedule } from '../../../records/schedule.ts'
import type { AreaContext } from '../../area.ts'
import { saveOpenWork } from './turn-rows.ts'

/** Ends the work that a turn has left open, by the turn's id. */
export const openWorkSchedule = (server: AreaContext) =>
  openSchedule<'completed' | 'failed'>(server, 'chat.open-work', (state, turnId) =>
    server.database.write(transaction => saveOpenWork(transaction, turnId, { state }, server.time.now())),
  )
