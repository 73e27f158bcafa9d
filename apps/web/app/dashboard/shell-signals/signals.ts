import type { CommandMode } from '@zenqo/command-kit/command.ts'
import type { SnoozeTarget } from './snooze-target.ts'

// Window events by which views reach the shell's single instances. An event without a listener is lost.

export const OPEN_COMMAND_PALETTE_EVENT = 'zenqo:open-command-palette'
export const HOME_REST_EVENT = 'zenqo:home-rest'
export const OPEN_FEEDBACK_EVENT = 'zenqo:open-feedback'
export const FOCUS_NOTE_COMPOSER_EVENT = 'zenqo:focus-note-composer'
export const ARCHIVE_THREAD_EVENT = 'zenqo:archive-thread'
export const SELF_IDENTITY_UPDATED_EVENT = 'zenqo:self-identity-updated'

export interface OpenPaletteRequest {
  mode: CommandMode
  /** In the mode "snooze". */
  target?: SnoozeTarget
  /** In the mode "mention": whether companies can be picked too. */
  mentionCompanies?: boolean
}

export function openCommandPalette(request: Partial<OpenPaletteRequest> = {}): void {
  const detail: OpenPaletteRequest = { mode: 'global', ...request }
  window.dispatchEvent(new CustomEvent(OPEN_COMMAND_PALETTE_EVENT, { detail }))
}

export const openSnoozePalette = (target: SnoozeTarget): void => openCommandPalette({ mode: 'snooze', target })

/** Has the reader of that message archive its whole conversation, as its own button does. */
export const requestThreadArchive = (messageId: string): void =>
  void window.dispatchEvent(new CustomEvent(ARCHIVE_THREAD_EVENT, { detail: messageId }))

/** Brings the home screen from a conversation back to its beginning. */
export const requestHomeRest = (): void => void window.dispatchEvent(new Event(HOME_REST_EVENT))

export const requestFeedback = (): void => void window.dispatchEvent(new Event(OPEN_FEEDBACK_EVENT))

/** To call when what others see of the user has changed. */
export const announceSelfIdentity = (): void => void window.dispatchEvent(new Event(SELF_IDENTITY_UPDATED_EVENT))
