/** The 32-bit FNV-1a of a text's UTF-16 code units, as eight hexadecimal digits. */
export function fnv1a32(text: string): string {
  let hash = 2_166_136_261
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16_777_619)
  return (hash >>> 0).toString(16).padStart(8, '0')
}

/** Names a mirror's shape: its types and tables, in whatever order. */
export const schemaHash = (schema: { enumStatements: readonly string[]; tableStatements: readonly string[] }) =>
  fnv1a32([...new Set([...schema.enumStatements, ...schema.tableStatements])].sort().join('\n'))
