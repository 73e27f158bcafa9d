import {
  arrayOf,
  bigint,
  bigserial,
  boolean,
  CLOCK,
  defineTable,
  integer,
  jsonb,
  NOW,
  NO_TEXTS,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** A device that works for a user. Its poll for work is its heartbeat. */
export const fleetDevices = defineTable(
  'fleet_devices',
  {
    /** The device makes it, and keeps it. */
    id: uuid({ primaryKey: true }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    notification_workspace_id: uuid({ references: toTable('workspaces', 'cascade') }),
    notification_token: text(),
    notification_permission: text(),
    notification_environment: text(),
    notification_generation: uuid(),
    notification_checked_at: timestamp(),
    notification_registered_at: timestamp(),
    /** chrome_extension, mac_daemon, ios or windows_daemon */
    platform: text({ notNull: true }),
    capabilities: arrayOf(text(), { notNull: true, default: NO_TEXTS }),
    job_supported_ops: jsonb(),
    engine_version: text(),
    local_tool_engine_version: text(),
    last_seen_at: timestamp({ notNull: true, default: CLOCK }),
    created_at: timestamp({ notNull: true, default: NOW }),
    revoked_at: timestamp(),
    /** Null until the device has said so. */
    linkedin_session_ready: boolean(),
    /** The highest number that a capture claim had; an older claim is refused. */
    capture_claim_seq: bigint({ notNull: true, default: 0 }),
    first_polled_at: timestamp(),
    linkedin_session_ready_changed_at: timestamp(),
  },
  {
    checks: [{ condition: "platform IN ('chrome_extension', 'mac_daemon', 'ios', 'windows_daemon')" }],
    indexes: [{ name: 'fleet_devices_user_seen_idx', on: ['user_id', { column: 'last_seen_at', order: 'desc' }] }],
  },
)

/** Credentials from before this time are revoked. */
export const deviceRevocationEpochs = defineTable('device_revocation_epochs', {
  user_id: uuid({ primaryKey: true, references: toTable('profiles', 'cascade') }),
  revoked_at: timestamp({ notNull: true }),
})

/** Allows a device to capture, for one onboarding attempt. */
export const captureArmReceipts = defineTable(
  'capture_arm_receipts',
  {
    id: bigserial({ primaryKey: true }),
    user_id: uuid({ notNull: true, references: toTable('profiles', 'cascade') }),
    fleet_device_id: uuid({ notNull: true, references: toTable('fleet_devices', 'cascade') }),
    /** ios, mac_daemon or chrome_extension */
    device_platform: text({ notNull: true }),
    attempt_generation: integer({ notNull: true }),
    armed_at: timestamp({ notNull: true, default: NOW }),
    expires_at: timestamp({ notNull: true }),
    consumed_at: timestamp(),
    voided_at: timestamp(),
    /** session_lost, attempt_superseded or sweep_retired */
    void_reason: text(),
  },
  {
    uniques: [
      { name: 'capture_arm_receipts_device_attempt_key', on: ['user_id', 'fleet_device_id', 'attempt_generation'] },
    ],
    checks: [
      { condition: "device_platform IN ('ios', 'mac_daemon', 'chrome_extension')" },
      { condition: "void_reason IN ('session_lost', 'attempt_superseded', 'sweep_retired')" },
      { condition: '(void_reason IS NULL) = (voided_at IS NULL)' },
    ],
    indexes: [{ name: 'capture_arm_receipts_device_idx', on: ['fleet_device_id'] }],
  },
)

/** Audit log of removed registrations. Without references, so it outlives device and user. */
export const fleetDeviceOrphanCleanup = defineTable(
  'fleet_device_orphan_cleanup',
  {
    id: bigserial({ primaryKey: true }),
    kind: text({ notNull: true }),
    device_id: uuid(),
    user_id: uuid(),
    platform: text(),
    capabilities: arrayOf(text()),
    engine_version: text(),
    linkedin_session_ready: boolean(),
    device_created_at: timestamp(),
    device_first_polled_at: timestamp(),
    prior_revoked_at: timestamp(),
    prior_fleet_device_id: uuid(),
    token_id: bigint(),
    cleaned_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    checks: [
      {
        condition: "kind IN ('device_orphan', 'stranded_credential', 'drift_heal', 'fanout_sibling', 'fanout_unbound')",
      },
    ],
  },
)
