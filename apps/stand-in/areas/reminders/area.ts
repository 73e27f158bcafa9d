import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { momentText } from '../../sample/world/local-time.ts'
import { defineArea } from '../area.ts'
import { writeContext } from '../mail/conversations.ts'
import { savedPreferences } from '../preferences/preferences.ts'
import { fireDueSnoozes } from './snoozes.ts'
import { type Wake, wakeRecords } from './wakes.ts'

const SNOOZE_CHECK_MS = 30_000
const SCOPED = { requiresScope: true }
const Move = z.object({ at: z.iso.datetime() })
const Complete = z.object({ action: z.literal('complete') })

export default defineArea(({ signedIn, database, records, record, time, owner }) => {
  time.every(SNOOZE_CHECK_MS, () => database.write(tx => fireDueSnoozes(writeContext(tx, owner, time.now()))))

  const wakes = records(wakeRecords)
  const view = (wake: Wake) => ({
    ...wake,
    local: momentText(new Date(wake.at), record(savedPreferences).get().timezone),
  })
  function find(id = '') {
    const wake = wakes.get(id)
    if (!wake) throw new HttpError(404, { error: 'not_found' })
    return wake
  }
  return {
    'GET /api/reminders/wakes': signedIn(
      () =>
        Response.json({
          wakes: wakes
            .values()
            .sort((a, b) => Date.parse(a.at) - Date.parse(b.at))
            .map(view),
        }),
      SCOPED,
    ),
    'PATCH /api/reminders/wakes/:id': signedIn(async ({ request, parameters }) => {
      const { at } = await readBody(request, Move)
      const wake = { ...find(parameters['id']), at }
      wakes.set(wake.id, wake)
      return Response.json({ wake: view(wake) })
    }, SCOPED),
    'DELETE /api/reminders/wakes/:id': signedIn(({ parameters }) => {
      wakes.delete(find(parameters['id']).id)
      return Response.json({ cancelled: true })
    }, SCOPED),
    'POST /api/reminders/wakes/:id': signedIn(async ({ request, parameters }) => {
      await readBody(request, Complete)
      const wake = find(parameters['id'])
      if (!wake.completable) throw new HttpError(409, { error: 'not_completable' })
      wakes.delete(wake.id)
      return Response.json({ completed: true })
    }, SCOPED),
  }
})
