import { z } from 'zod'
import type { MenuItem } from '../../desktop-shell.ts'
import type { ShellControl } from '../chromium-shell.ts'

const Order = z.object({
  id: z.number(),
  order: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('read-menu') }),
    z.object({ kind: z.literal('press'), label: z.string() }),
    /** The next check for updates finds it. */
    z.object({ kind: z.literal('offer-release'), version: z.string() }),
    /** Every save dialog answers it from now on; null cancels. */
    z.object({ kind: z.literal('choose-file'), path: z.string().nullable() }),
  ]),
})
type Order = z.infer<typeof Order>['order']

/** Lets the process that started this one play the system and its user. */
export function obeyStarter(control: ShellControl): void {
  process.on('message', message => {
    const { id, order } = Order.parse(message)
    const answer = (answer: object) => process.send?.({ id, ...answer })
    try {
      answer({ value: obey(control, order) })
    } catch (error) {
      answer({ error: String(error) })
    }
  })
}

function obey({ trays, updater, system }: ShellControl, order: Order) {
  const tray = trays.created.findLast(tray => !tray.isDestroyed)
  switch (order.kind) {
    case 'read-menu':
      tray?.openMenu()
      return tray?.menu.map(describe)
    case 'press':
      return tray?.press(order.label)
    case 'offer-release':
      updater.feed = { version: order.version }
      return null
    case 'choose-file':
      system.showSaveDialog = async () => order.path
      return null
  }
}

const describe = (item: MenuItem) =>
  item.kind === 'action' ? { label: item.label, secondLine: item.secondLine, enabled: item.enabled ?? true } : item
