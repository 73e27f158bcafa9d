import type { DesktopShell, Holdable, Listen, ShellWindow, WindowOptions } from '../desktop-shell.ts'
import type { Site } from './site.ts'

export interface CaseTools {
  shell: DesktopShell
  /** A site on this machine that answers to nobody but the case. */
  site: Site
  /** A hidden window with the contract's bridge script, on a session that serves `app://zenqo`. */
  openWindow(options?: Partial<WindowOptions>): ShellWindow
}

/** What a host can observe of any provider. It throws when the provider does otherwise. */
export type ContractCase = (tools: CaseTools) => Promise<void>
export type ContractCases = Record<string, ContractCase>

/** The first event from now on that is the one looked for. */
export function next<Event>(listen: Listen<Event>, isIt: (event: Event) => boolean = () => true): Promise<Event> {
  return new Promise(resolve => {
    const stop = listen(event => {
      if (!isIt(event)) return
      stop()
      resolve(event)
    })
  })
}

/** Holds back what happens while `work` runs, and then emits it. */
export async function holding<Event extends Holdable>(listen: Listen<Event>, work: () => Promise<unknown>) {
  const held = next(listen)
  const stop = listen(event => event.preventDefault())
  await work()
  const event = await held
  stop()
  return event
}
