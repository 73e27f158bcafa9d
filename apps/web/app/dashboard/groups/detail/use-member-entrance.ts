import { useCallback, useEffect, useRef } from 'react'
import type { GroupMember } from '../data/member-queries.ts'

const ENTRANCE = { opacity: [0, 1], transform: ['translateY(6px)', 'none'] }
const TIMING = { duration: 220, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' }

/** A ref for rows with a `data-member-id`: it animates those of members who joined after the first load, once. */
export function useMemberEntrance(members: readonly GroupMember[], isLoading: boolean) {
  const seen = useRef<Set<string | undefined>>(null)
  useEffect(() => {
    if (isLoading) return
    seen.current ??= new Set()
    for (const { memberId } of members) seen.current.add(memberId)
  }, [members, isLoading])
  return useCallback((row: HTMLElement | null) => {
    if (!row || !seen.current || seen.current.has(row.dataset['memberId'])) return
    if (document.documentElement.dataset['motion'] !== 'reduced') row.animate(ENTRANCE, TIMING)
  }, [])
}
