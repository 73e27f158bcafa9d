export interface Query {
  sql: string
  params: readonly unknown[]
}

/** Queries with equal texts and parameters are the same. */
export const queryKey = ({ sql, params }: Query) => JSON.stringify([sql, params])
