// Every action that the assistant can take or propose. An approval's `action` is one of these keys.

type Surface = 'web' | 'ios' | 'extension'
/**
 * Entries share these arrays by reference, hence `readonly`: a change to one would reach each
 * entry that uses it.
 */
export const WEB_IOS: readonly Surface[] = ['web', 'ios']
/**
 * For `navigate`, `ui_action` and `send_dm`.
 */
export const WEB_ONLY: readonly Surface[] = ['web']
/**
 * What the extension gets as well: the mail drafts, `save_person` and `dismiss_person`. `draft_dm`
 * is not among them.
 */
export const ALL_SURFACES: readonly Surface[] = ['web', 'ios', 'extension']

/**
 * Stands on `archive_email` and `trash_email`, the two entries of tier `dual_tier`.
 */
export const MAIL_BATCH_APPROVAL_THRESHOLD = 5

/**
 * `Key` holds the literal name of one action. Code that handles just any entry can leave it at the
 * default, `string`.
 */
export interface ChatActionEntry<Key extends string = string> {
  key: Key
  version: 1
  /** "client_execute": once confirmed, the client performs it. "dual_tier": only large batches need approval. */
  tier: 'instant_receipt' | 'queued' | 'read' | 'approval' | 'client_execute' | 'dual_tier'
  /** The kind of part that reports it. "batch_group_receipt" travels as a "mutation_receipt". */
  renderer: 'mutation_receipt' | 'batch_group_receipt' | 'navigation' | 'ui_action' | 'outbound_draft' | 'approval'
  surfaces: readonly Surface[]
  /**
   * Entries of tier `approval` all list `approve`, but that is a convention of the table, not
   * something the types enforce. `cancel_scheduled_send` and `create_group` need nothing and have
   * an empty list.
   */
  requiredCapabilities: readonly ('undo' | 'approve' | 'edit_draft' | 'navigate' | 'highlight_inbox')[]
  /**
   * Not always the action's own name: `create_group` has "Open group", and the drafts have
   * "Review".
   */
  primaryVerb: string
  icon: string
  /**
   * `exact_outbound` is set for each entry that drafts or sends a message, and for the calendar
   * actions except `respond_to_invite`, which has `entity`.
   */
  preview: 'entity' | 'items' | 'destination' | 'exact_outbound'
  /**
   * Separate from the capability `undo`. Each entry that lists `undo` has `receipt` here, but
   * `remove_from_list`, `block_time` and `respond_to_invite` have `receipt` without listing it.
   * `REVERSIBLE_ACTIONS` goes by this field alone.
   */
  reversibility: 'receipt' | 'none'
  /**
   * Present together with `batchApprovalThreshold` or not at all, as `define` sets both from one
   * argument.
   */
  approvalRenderer?: 'approval'
  batchApprovalThreshold?: number
}

/**
 * Builds an entry from positional arguments, to keep the table at one line an action. `Key` is
 * inferred as the literal, such as 'add_note', and returned in the type, which is what
 * `ChatActionKey` is made from. The threshold is compared with undefined, so even 0 would add the
 * last two fields; without it they are absent rather than undefined. The types don't tie tier and
 * threshold together: a `dual_tier` entry has these fields only when its call passes the number.
 */
export const define = <const Key extends string>(
  key: Key,
  tier: ChatActionEntry['tier'],
  renderer: ChatActionEntry['renderer'],
  primaryVerb: string,
  icon: string,
  preview: ChatActionEntry['preview'],
  reversibility: ChatActionEntry['reversibility'],
  surfaces: readonly Surface[],
  requiredCapabilities: ChatActionEntry['requiredCapabilities'] = [],
  batchApprovalThreshold?: number,
): ChatActionEntry<Key> => ({
  key,
  version: 1,
  tier,
  renderer,
  surfaces,
  requiredCapabilities,
  primaryVerb,
  icon,
  preview,
  reversibility,
  ...(batchApprovalThreshold !== undefined && { approvalRenderer: 'approval', batchApprovalThreshold }),
})

// prettier-ignore
const ENTRIES = [
  define('add_note', 'instant_receipt', 'mutation_receipt', 'Add note', 'note', 'entity', 'receipt', WEB_IOS, ['undo']),
  define('add_to_list', 'instant_receipt', 'batch_group_receipt', 'Add', 'group', 'items', 'receipt', WEB_IOS, ['undo']),
  define('navigate', 'instant_receipt', 'navigation', 'Open', 'arrow-right', 'destination', 'none', WEB_ONLY, ['navigate']),
  define('ui_action', 'instant_receipt', 'ui_action', 'Apply', 'filter', 'destination', 'none', WEB_ONLY, ['highlight_inbox']),
  define('draft_reply', 'queued', 'outbound_draft', 'Review', 'mail', 'exact_outbound', 'none', ALL_SURFACES, ['edit_draft']),
  define('read_draft', 'read', 'outbound_draft', 'Review', 'mail', 'exact_outbound', 'none', ALL_SURFACES, ['edit_draft']),
  define('edit_draft', 'queued', 'outbound_draft', 'Review', 'mail', 'exact_outbound', 'none', ALL_SURFACES, ['edit_draft']),
  define('forward_email', 'queued', 'outbound_draft', 'Review', 'mail', 'exact_outbound', 'none', ALL_SURFACES, ['edit_draft']),
  define('compose_email', 'queued', 'outbound_draft', 'Review', 'mail', 'exact_outbound', 'none', ALL_SURFACES, ['edit_draft']),
  define('draft_dm', 'queued', 'outbound_draft', 'Review', 'message', 'exact_outbound', 'none', WEB_IOS, ['edit_draft']),
  define('send_email', 'approval', 'approval', 'Send', 'send', 'exact_outbound', 'none', WEB_IOS, ['approve']),
  define('send_dm', 'client_execute', 'approval', 'Send', 'send', 'exact_outbound', 'none', WEB_ONLY, ['approve']),
  define('cancel_scheduled_send', 'instant_receipt', 'mutation_receipt', 'Cancel send', 'x', 'entity', 'none', WEB_IOS),
  define('archive_email', 'dual_tier', 'mutation_receipt', 'Archive', 'archive', 'items', 'receipt', WEB_IOS, ['undo', 'approve'], MAIL_BATCH_APPROVAL_THRESHOLD),
  define('snooze_email', 'instant_receipt', 'mutation_receipt', 'Snooze', 'clock', 'entity', 'receipt', WEB_IOS, ['undo']),
  define('star_email', 'instant_receipt', 'mutation_receipt', 'Star', 'star', 'items', 'receipt', WEB_IOS, ['undo']),
  define('trash_email', 'dual_tier', 'mutation_receipt', 'Move to trash', 'trash', 'items', 'receipt', WEB_IOS, ['undo', 'approve'], MAIL_BATCH_APPROVAL_THRESHOLD),
  define('mark_read', 'instant_receipt', 'mutation_receipt', 'Mark read', 'mail-open', 'items', 'receipt', WEB_IOS, ['undo']),
  define('mark_spam', 'approval', 'approval', 'Move to spam', 'shield', 'items', 'receipt', WEB_IOS, ['approve', 'undo']),
  define('create_contact', 'instant_receipt', 'mutation_receipt', 'Create contact', 'user-plus', 'entity', 'receipt', WEB_IOS, ['undo']),
  define('archive_contact', 'approval', 'approval', 'Archive', 'archive', 'entity', 'none', WEB_IOS, ['approve']),
  define('update_contact', 'approval', 'approval', 'Save changes', 'edit', 'entity', 'none', WEB_IOS, ['approve']),
  define('remove_from_list', 'approval', 'approval', 'Remove', 'user-minus', 'entity', 'receipt', WEB_IOS, ['approve']),
  define('create_group', 'instant_receipt', 'mutation_receipt', 'Open group', 'group', 'entity', 'none', WEB_IOS),
  define('set_intent', 'approval', 'approval', 'Keep watch', 'target', 'entity', 'none', WEB_IOS, ['approve']),
  define('mark_intent_done', 'approval', 'approval', 'Mark done', 'check', 'entity', 'none', WEB_IOS, ['approve']),
  define('add_mission_targets', 'approval', 'approval', 'Add targets', 'users', 'items', 'none', WEB_IOS, ['approve']),
  define('draft_intro_ask', 'queued', 'outbound_draft', 'Review', 'mail', 'exact_outbound', 'none', ALL_SURFACES, ['edit_draft']),
  define('book_meeting', 'approval', 'approval', 'Book', 'calendar-plus', 'exact_outbound', 'none', WEB_IOS, ['approve']),
  define('block_time', 'approval', 'approval', 'Block time', 'calendar', 'exact_outbound', 'receipt', WEB_IOS, ['approve']),
  define('update_meeting', 'approval', 'approval', 'Update', 'calendar-check', 'exact_outbound', 'none', WEB_IOS, ['approve']),
  define('cancel_meeting', 'approval', 'approval', 'Cancel meeting', 'calendar-minus', 'exact_outbound', 'none', WEB_IOS, ['approve']),
  define('respond_to_invite', 'approval', 'approval', 'Respond', 'calendar-check', 'entity', 'receipt', WEB_IOS, ['approve']),
  define('set_scheduling_preference', 'instant_receipt', 'mutation_receipt', 'Save preference', 'sliders', 'entity', 'receipt', WEB_IOS, ['undo']),
  define('update_task', 'approval', 'approval', 'Save changes', 'check', 'entity', 'none', WEB_IOS, ['approve']),
  define('web_action', 'approval', 'approval', 'Press', 'arrow-right', 'entity', 'none', WEB_IOS, ['approve']),
  define('delete_task', 'approval', 'approval', 'Delete task', 'trash', 'entity', 'none', WEB_IOS, ['approve']),
  define('save_person', 'approval', 'approval', 'Save people', 'user-plus', 'items', 'none', ALL_SURFACES, ['approve']),
  define('dismiss_person', 'approval', 'approval', 'Dismiss', 'x', 'items', 'none', ALL_SURFACES, ['approve']),
]

/**
 * The union of the literal keys above, so a new entry extends it by itself, and removing one makes
 * the compiler point at code that still names it.
 */
export type ChatActionKey = (typeof ENTRIES)[number]['key']

/**
 * `Object.fromEntries` forgets which keys there are, hence the cast. It holds because the keys and
 * their type come from the same list. Two entries with the same key would compile, and the later
 * one would silently replace the earlier.
 */
export const CHAT_ACTION_CATALOGUE = Object.fromEntries(ENTRIES.map(entry => [entry.key, entry])) as Readonly<
  Record<ChatActionKey, ChatActionEntry>
>

/**
 * Built as a set of `ChatActionKey`, so a misspelt name doesn't compile, but exported as a set of
 * strings, so `has` accepts any string without a cast. It must stand before `REVERSIBLE_ACTIONS`,
 * which reads it while the module loads. Of these five, `block_time` and `respond_to_invite` have
 * the reversibility `receipt` and so end up there too. A new calendar action has to be added here
 * by hand; nothing in its entry marks it as one.
 */
export const CALENDAR_ACTIONS: ReadonlySet<string> = new Set<ChatActionKey>([
  'book_meeting',
  'block_time',
  'update_meeting',
  'cancel_meeting',
  'respond_to_invite',
])

/** The calendar actions that offer Undo. */
export const REVERSIBLE_ACTIONS: ReadonlySet<string> = new Set(
  ENTRIES.filter(entry => CALENDAR_ACTIONS.has(entry.key) && entry.reversibility === 'receipt').map(({ key }) => key),
)
