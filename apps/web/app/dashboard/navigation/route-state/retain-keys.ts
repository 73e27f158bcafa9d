const MAX_VIEWS = 8

/** The keys of the views to keep, with the active one last. */
export function retainKeys(keys: readonly string[], active: string | null, limit: number): readonly string[] {
  const others = keys.filter(key => key !== active)
  const count = Math.min(MAX_VIEWS, Math.max(1, Math.floor(limit)))
  return [...others, ...(active === null ? [] : [active])].slice(-count)
}
