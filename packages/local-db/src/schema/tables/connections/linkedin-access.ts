import {
  bigserial,
  defineTable,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** A user's consent to a LinkedIn account. */
export const linkedinConsent = defineTable(
  'linkedin_consent',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    linkedin_sub: text({ notNull: true }),
    email: text(),
    name: text(),
    picture_url: text(),
    granted_at: timestamp({ notNull: true, default: NOW }),
    revoked_at: timestamp(),
  },
  {
    uniques: [{ name: 'linkedin_consent_user_id_linkedin_sub_key', on: ['user_id', 'linkedin_sub'] }],
    indexes: [{ name: 'linkedin_consent_active_user_idx', on: ['user_id'] }],
  },
)

/** Where a user is signed in to LinkedIn. One place at a time. */
export const linkedinSignin = defineTable(
  'linkedin_signin',
  {
    id: bigserial({ primaryKey: true }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    host_platform: text({ notNull: true }),
    signed_in_at: timestamp({ notNull: true, default: NOW }),
    revoked_at: timestamp(),
  },
  {
    checks: [{ condition: "host_platform IN ('web', 'ios', 'mac_daemon', 'chrome_extension')" }],
    indexes: [
      { name: 'linkedin_signin_one_live_per_user', on: ['user_id'], unique: true, where: 'revoked_at IS NULL' },
    ],
  },
)
