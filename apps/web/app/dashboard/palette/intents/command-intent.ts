import type { CommandItem, CommandMode, CommandProvider } from '@zenqo/command-kit/command.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'

/** What choosing a row of the palette does. */
export type CommandIntent =
  | { kind: 'navigate'; to: string; replace?: boolean }
  | { kind: 'open-url'; url: string }
  /** Asks in a conversation of its own. */
  | { kind: 'ai-ask'; query: string }
  /** Asks in the assistant's panel. The query may be empty. */
  | { kind: 'ask-qiro'; query: string }
  | { kind: 'open-mode'; mode: CommandMode }
  | { kind: 'callback'; run: () => void }
  | { kind: 'local-mutation'; op: MailOp; input: { messageId: string } }
  | {
      kind: 'mention-select'
      /** Of a contact, or of a company. */
      contactId: string
      fullName: string
      photoUrl?: string | null
      entity?: 'company'
    }
  | {
      kind: 'snooze-select'
      until: Date
      /** What the user typed. */
      contextText?: string
    }
export type MailOp = 'mail.archive' | 'mail.markRead' | 'mail.markUnread' | 'mail.star' | 'mail.unstar'

export type PaletteCommand = CommandItem<CommandIntent>
export type PaletteProvider = CommandProvider<CommandIntent, AdmittedDb>
