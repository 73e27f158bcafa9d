import { useState } from 'react'
import { useGroupsHub } from '../data/use-groups-hub.ts'
import { GROUP_WINDOW_SIZE } from '../list/group-window.tsx'

const MAX_PINNED = 3

export type Hub = ReturnType<typeof useHub>

/** Top 20 and Nurture, and one window of the other groups. */
export function useHub() {
  const [offset, setOffset] = useState(0)
  const pinned = useGroupsHub('', MAX_PINNED, 0, 'pinned')
  const ordinary = useGroupsHub('', GROUP_WINDOW_SIZE, offset, 'ordinary')
  const items = [...pinned.items, ...ordinary.items]
  return {
    pinned: pinned.items,
    ordinary,
    setOffset,
    isEmpty: items.length === 0 && ordinary.total === 0,
    /** Nothing but an empty Top 20 and an empty Nurture. */
    isUntouched: items.length === 2 && items.every(({ memberCount }) => memberCount === 0),
    isLoading: ordinary.isLoading || pinned.isLoading,
    error: ordinary.error ?? pinned.error,
    retry: () => Promise.all([ordinary.retry(), pinned.retry()]),
  }
}
