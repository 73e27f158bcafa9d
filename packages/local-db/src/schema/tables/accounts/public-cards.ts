/*
 * Declares the cards and the record of handles taken. The card's own handle column has no unique
 * constraint: that rule stands on public_card_handles, so a new or changed handle needs its row
 * there, and a taken one fails on insert. Deleting a user deletes the card, which only clears
 * card_id in the record, so the handle's row remains. One card may have several such rows.
 */
import {
  arrayOf,
  bigserial,
  boolean,
  defineTable,
  integer,
  NOW,
  NO_TEXTS,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/**
 * Both tables share this, so a handle that one accepts can't fail the other's shape check. The
 * match is case-sensitive and covers the whole text: 'ab' is too short and 'Anna' has a capital.
 * With lower case alone, plain uniqueness also rules out handles that differ only in case.
 */
const HANDLE_SHAPE = "handle ~ '^[a-z0-9._]{3,30}$'"

/** A user's public card. */
export const publicCards = defineTable(
  'public_cards',
  {
    id: bigserial({ primaryKey: true }),
    public_id: uuid({ notNull: true, unique: true }),
    user_id: uuid({ notNull: true, unique: true, references: toTable('profiles', 'cascade') }),
    handle: varchar(30, { notNull: true }),
    handle_generated: boolean({ notNull: true, default: false }),
    title: varchar(160),
    handle_changed_at: timestamp({ notNull: true, default: NOW }),
    /** A save names the one that it expects. */
    revision: integer({ notNull: true, default: 1 }),
    published: boolean({ notNull: true, default: false }),
    email: varchar(254),
    phone: varchar(16),
    /** Whether the card shows it. */
    disclose_email: boolean({ notNull: true, default: false }),
    disclose_phone: boolean({ notNull: true, default: false }),
    /** whatsapp, text and call */
    phone_channels: arrayOf(text(), { notNull: true, default: NO_TEXTS }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    checks: [
      { name: 'public_cards_handle_shape', condition: HANDLE_SHAPE },
      { name: 'public_cards_revision_positive', condition: 'revision > 0' },
      { name: 'public_cards_title_shape', condition: "title IS NULL OR (title <> '' AND title = btrim(title))" },
      { name: 'public_cards_channels', condition: "phone_channels <@ ARRAY['whatsapp', 'text', 'call']" },
    ],
  },
)

/** Every handle ever taken. It stays reserved when its card is deleted. */
export const publicCardHandles = defineTable(
  'public_card_handles',
  {
    id: bigserial({ primaryKey: true }),
    handle: varchar(30, { notNull: true, unique: true }),
    card_id: uuid({ references: toTable('public_cards', 'set null', 'public_id') }),
    created_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    checks: [{ name: 'public_card_handles_handle_shape', condition: HANDLE_SHAPE }],
    indexes: [{ name: 'public_card_handles_card_idx', on: ['card_id'] }],
  },
)
