/*
 * Derives a short group name from free text and falls back to a default when nothing usable is
 * left.
 */
import { holdsSecret } from '@zenqo/contracts/holds-secret.ts'

export const DEFAULT_GROUP_NAME = 'New group'
const TITLE_MAX_CHARS = 80
const OPENING_WORDS = 6

/**
 * 'Title: "Seed investors."' becomes 'Seed investors': the quotes must go first, or the full stop
 * inside them would not be at the end.
 */
export function cleanTitle(text: string): string {
  const title = text
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^title *: */i, '')
    .replace(/^["'“”‘’`]+|["'“”‘’`]+$/g, '')
    .replace(/[.!?,;:\s]+$/, '')
    .trim()
  if (holdsSecret(title)) return ''
  // The cut may split a surrogate pair, and the database refuses half of one in JSON.
  return title
    .slice(0, TITLE_MAX_CHARS)
    .replace(/[\uD800-\uDBFF]$/, '')
    .trim()
}

export function openingWords(text: string): string {
  const words = text
    .split(/\s+/)
    .filter(word => !holdsSecret(word))
    .map(word => word.replace(/[`*_~#>]/g, ''))
    .filter(Boolean)
  // Words that holdsSecret flags are gone before the cut, so six others can still fill the name.
  return cleanTitle(words.slice(0, OPENING_WORDS).join(' '))
}

export const groupNameFrom = (description: string) => openingWords(description) || DEFAULT_GROUP_NAME
