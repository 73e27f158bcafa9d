import { type ComponentType, lazy } from 'react'
import type { ContextPanelView, PanelProps } from '../../rail/views.ts'

type ViewType = ContextPanelView['type']
type PanelOf<Type extends ViewType> = ComponentType<PanelProps<Extract<ContextPanelView, { type: Type }>>>
export type Panel = ComponentType<PanelProps<ContextPanelView>>

interface PanelEntry {
  /** The panel itself once it has loaded, which renders without suspending. */
  component: Panel
  load(): Promise<unknown>
}

const entries = new Map<ViewType, PanelEntry>()

/** A panel's code loads when it is first shown or preloaded. A later registration replaces an earlier one. */
export function registerPanel<Type extends ViewType>(type: Type, loadPanel: () => Promise<PanelOf<Type>>): void {
  // React caches a lazy component's rejection, so a retry needs a new one.
  const defer = () => lazy(load)
  async function load() {
    try {
      entry.component = (await loadPanel()) as Panel
      return { default: entry.component }
    } catch (error) {
      entry.component = defer()
      throw error
    }
  }
  const entry: PanelEntry = { component: defer(), load }
  entries.set(type, entry)
}

export const getPanel = (type: ViewType): PanelEntry | undefined => entries.get(type)

/** A failure is ignored here: the panel loads again, and reports it, when it is shown. */
export const preloadPanels = (...types: ViewType[]): void =>
  void Promise.allSettled(types.map(type => entries.get(type)?.load()))
