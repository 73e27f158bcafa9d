/** A component that others speak of before it exists. */
export interface Late<Component> {
  /** Null until the component has arrived. */
  readonly current: Component | null
  /** Does the work now, or as soon as the component has arrived. */
  whenReady(work: (component: Component) => void): void
  arrive(component: Component): void
}

export function createLate<Component>(): Late<Component> {
  let current: Component | null = null
  const waiting: ((component: Component) => void)[] = []
  return {
    get current() {
      return current
    },
    whenReady(work) {
      if (current) work(current)
      else waiting.push(work)
    },
    arrive(component) {
      current = component
      for (const work of waiting.splice(0)) work(component)
    },
  }
}
