import type { ShellSystem } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import type { Simulated } from './simulated.ts'

export interface SimulatedSystem extends Simulated<ShellSystem> {
  /** Addresses that the host handed to the system, oldest first. */
  opened: string[]
  isDockVisible: boolean
}

/** A Mac that nobody has left, whose user agrees to whatever is asked. */
export function createSimulatedSystem(): SimulatedSystem {
  const system: SimulatedSystem = {
    isDark: false,
    opened: [],
    isDockVisible: true,
    idleSeconds: () => 0,
    workArea: () => ({ x: 0, y: 25, width: 1440, height: 875 }),
    showDock: async () => void (system.isDockVisible = true),
    hideDock: () => void (system.isDockVisible = false),
    microphoneStatus: () => 'not-determined',
    askForMicrophone: async () => true,
    openExternal: async url => void system.opened.push(url),
    showSaveDialog: async ({ defaultPath }) => defaultPath,
    confirm: () => true,
    onSuspend: createShellEvent(),
    onResume: createShellEvent(),
    onUnlockScreen: createShellEvent(),
  }
  return system
}
