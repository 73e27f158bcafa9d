interface Reader {
  query<Row>(sql: string, params: unknown[]): Promise<{ rows: Row[] }>
}

/** `wanted`, or else `wanted` with the smallest number from 2 that none of the user's groups bears, in any letter case. */
export async function findFreeGroupName(db: Reader, userId: string, wanted: string): Promise<string> {
  const { rows } = await db.query<{ name: string }>('SELECT name FROM contact_lists WHERE user_id = $1', [userId])
  const fold = (name: string) => name.trim().toLowerCase()
  const taken = new Set(rows.map(({ name }) => fold(name)))
  for (let number = 1; ; number++) {
    const name = number === 1 ? wanted : `${wanted} ${number}`
    if (!taken.has(fold(name))) return name
  }
}
