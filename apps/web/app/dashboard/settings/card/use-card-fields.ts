import { ownerProfileDraft, type OwnerProfile } from '@zenqo/contracts/owner-profile.ts'
import { useEffect, useRef, useState } from 'react'
import { useOwnerProfile } from '../../account/use-owner-profile.ts'
import { useSettingsScope } from '../store/use-view-store.ts'
import type { OwnerCardStore } from './owner-card.ts'

export type FieldKey = 'name' | 'city'

/** The card's Name and City, which belong to the personal details. Their saves share the card's queue. */
export function useCardFields(enqueue: OwnerCardStore['enqueue']) {
  const { profile, error, stale, save, load } = useOwnerProfile(useSettingsScope())
  const [typed, setTyped] = useState<Partial<Record<FieldKey, string>>>({})
  /** The details that a running reload replaces. */
  const [outdated, setOutdated] = useState<OwnerProfile | null>(null)
  const confirmed = useRef(profile)
  useEffect(() => {
    confirmed.current = profile
  }, [profile])

  /** Returns whether the server has the text. */
  async function saveField(key: FieldKey): Promise<boolean> {
    const text = typed[key]?.trim()
    if (text === undefined) return true
    const value = key === 'city' ? text || null : text
    return enqueue(async () => {
      // Compared here, not before queueing: a value that is changed back while its first save waits must be sent.
      const details = confirmed.current
      if (!details || details[key] === value) return true
      const saved = await save({ ...ownerProfileDraft(details), [key]: value })
      confirmed.current = saved ?? confirmed.current
      return saved !== null
    })
  }

  return {
    values: profile && profile !== outdated ? { name: profile.name, city: profile.city ?? '', ...typed } : null,
    error,
    stale,
    saveField,
    isSaved: (key: FieldKey) => typed[key] === undefined || typed[key].trim() === (profile?.[key] ?? ''),
    setField: (key: FieldKey, text: string) => setTyped(current => ({ ...current, [key]: text })),
    reload() {
      setTyped({})
      setOutdated(profile)
      load()
    },
  }
}
export type CardFields = ReturnType<typeof useCardFields>
