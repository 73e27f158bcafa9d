/** The label of a file's tile: up to four letters of its extension, or "FILE". */
export function fileKind(name: string): string {
  const dot = name.lastIndexOf('.')
  return (dot > 0 && name.slice(dot + 1, dot + 5).toUpperCase()) || 'FILE'
}
