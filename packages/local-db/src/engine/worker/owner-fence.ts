import { LeaderChangedError } from './leader-changed-error.ts'

/** Work that began under one owner, and must not go on under another. */
export interface OwnerScope {
  generation: number
}

/** Counts the owners that a window has seen, so that work which began under one never goes on under the next. */
export function createOwnerFence() {
  let ownerId: string | undefined
  let generation = 0
  const scopes = new Set<OwnerScope>()
  return {
    get ownerId() {
      return ownerId
    },
    get generation() {
      return generation
    },
    /** Returns whether this owner is a new one. */
    announce(id: string | undefined): boolean {
      if (id !== undefined && id === ownerId) return false
      ownerId = id
      generation++
      return true
    },
    /** Takes the id of an owner that answered before anyone announced it. */
    adopt(id: string) {
      ownerId = id
    },
    begin(): OwnerScope {
      const scope = { generation }
      scopes.add(scope)
      return scope
    },
    end(scope: OwnerScope) {
      scopes.delete(scope)
    },
    /** Fails after an owner change, and then until all that began before it has come to its end. */
    assert(since?: number) {
      const seen = [...scopes].map(scope => scope.generation)
      if (since !== undefined) seen.push(since)
      if (seen.some(since => since !== generation)) throw new LeaderChangedError()
    },
  }
}
