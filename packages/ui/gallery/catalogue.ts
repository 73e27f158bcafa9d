import type { ComponentType } from 'react'

/** One component of the kit with its examples. */
export interface Entry {
  /** Names the entry in the address: "buttons/button". */
  readonly id: string
  readonly group: string
  readonly title: string
  readonly examples: readonly Example[]
}

export interface Example {
  readonly title: string
  readonly View: ComponentType
}

const files = import.meta.glob<Record<string, ComponentType>>('./examples/*/*.tsx', { eager: true })

/** Every file under examples/ shows one component, and each component that it exports is one example. */
export const catalogue: readonly Entry[] = Object.entries(files).map(([path, views]) => {
  const [group = '', name = ''] = path.slice('./examples/'.length, -'.tsx'.length).split('/')
  return {
    id: `${group}/${name}`,
    group: words(group),
    title: words(name),
    examples: Object.entries(views).map(([view, View]) => ({ title: words(view), View })),
  }
})

/** "IconButton" and "icon-button" read "Icon button". */
function words(name: string): string {
  const spaced = name
    .replaceAll('-', ' ')
    .replace(/(?<=[a-z0-9])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/g, ' ')
    .toLowerCase()
  return spaced.charAt(0).toUpperCase() + spaced.slice(1)
}
