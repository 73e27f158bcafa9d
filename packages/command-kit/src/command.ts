/** What the palette is open for: search and commands, a person to mention, or a time to snooze until. */
export type CommandMode = 'global' | 'mention' | 'snooze'

/** What the user has selected on the current screen. */
export interface CommandSelection {
  kind: 'thread' | 'contact' | 'feed_event' | 'message'
  id: string
  meta?: Readonly<Record<string, unknown>>
}

/** Where the palette stands while it asks. `Db` is the database that providers read, null until it is open. */
export interface CommandContext<Db = unknown> {
  /** Path of the page. */
  route: string
  workspaceId: string
  mode: CommandMode
  db: Db | null
  selection: CommandSelection | null
  /** Whether companies can be mentioned too. */
  mentionCompanies: boolean
  /** The user's zone, an IANA name. */
  timezone: string
}

/** One row of the palette. `Intent` says what choosing it does. */
export interface CommandItem<Intent = unknown> {
  /** The provider's id, a colon and a key of its own. */
  id: string
  providerId: string
  title: string
  subtitle?: string
  icon?: string
  /** Shown in place of the icon. */
  avatar?: { src: string | null; initials: string }
  /** Heading under which it stands. Default: the provider's label. */
  group?: string
  /** How well it matches, up to 1. */
  score: number
  /** Short text at the end of the row. */
  hint?: string
  /** Keys that do the same elsewhere. */
  shortcut?: string
  keywords?: readonly string[]
  intent: Intent
}

/** Finds what fits a query. */
export interface CommandProvider<Intent = unknown, Db = unknown> {
  id: string
  /** Heading of its rows; an empty one shows none. */
  label: string
  /** Whose rows are taken first, and which group stands higher: 20 to 100. */
  priority: number
  modes: readonly CommandMode[]
  isActive?: (context: CommandContext<Db>) => boolean
  /** Gets the text as it was typed. Once the signal is aborted, nobody wants the answer. */
  query(
    query: string,
    context: CommandContext<Db>,
    signal: AbortSignal,
  ): CommandItem<Intent>[] | Promise<CommandItem<Intent>[]>
}
