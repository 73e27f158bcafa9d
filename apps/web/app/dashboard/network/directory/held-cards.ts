import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { createContext, type Dispatch, type SetStateAction, use } from 'react'

/** Counts what is open on the cards of a directory. */
export const OpenOnCardsContext = createContext<Dispatch<SetStateAction<number>>>(() => {})

/** Keeps the cards in their places while something is open on one. A card that moves to another row is mounted again. */
export function useHeldCards(isOpen: boolean): void {
  const setOpenCount = use(OpenOnCardsContext)
  useLifetimeEffect(() => {
    if (!isOpen) return
    setOpenCount(count => count + 1)
    return () => setOpenCount(count => count - 1)
  }, [isOpen, setOpenCount])
}
