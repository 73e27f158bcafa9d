import { type ComponentType, lazy } from 'react'
import type { ContextPanelView, PanelProps } from '../../rail/views.ts'

type ViewType = ContextPanelView['type']
type PanelOf<Type extends ViewType> = ComponentType<PanelProps<Extract<ContextPanelView, { type: Type }>>>
export type Panel = ComponentType<PanelProps<ContextPanelView>>

interface PanelEntry {
  /** The panel itself once it has loaded, which renders without suspending. */
  component: Panel
  isLoaded: boolean
  load: () => Promise<{ default: Panel }>
}

const entries = new Map<ViewType, PanelEntry>()

/** A panel's code loads when it is first shown or preloaded. A later registration replaces an earlier one. */
export function registerPanel<Type extends ViewType>(type: Type, loadPanel: () => Promise<PanelOf<Type>>): void {
  const entry: PanelEntry = { component: lazy(load), isLoaded: false, load }
  async function load() {
    entry.component = (await loadPanel()) as Panel
    entry.isLoaded = true
    return { default: entry.component }
  }
  entries.set(type, entry)
}

/** React caches a lazy component's rejection, so trying again needs a new one. */
export function forgetFailedLoads(): void {
  for (const entry of entries.values()) if (!entry.isLoaded) entry.component = lazy(entry.load)
}

export const getPanel = (type: ViewType): PanelEntry | undefined => entries.get(type)

/** A failure is ignored here: the panel loads again, and reports it, when it is shown. */
export const preloadPanels = (...types: ViewType[]): void =>
  void Promise.allSettled(types.map(type => entries.get(type)?.load()))
