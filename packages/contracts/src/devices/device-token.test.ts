/*
 * Runs sample answers through the three response schemas for minting and provisioning, and
 * compares only whether each parses. Each refused row changes or lacks one thing against an
 * accepted sample, so a failure points at one rule.
 */
import { expect, test } from 'vitest'
import {
  DeviceTokenMintResponse,
  ExtensionProvisionGrantMintResponse,
  ExtensionProvisionResponse,
} from './device-token.ts'

/**
 * The token has the minimum length of 20, and the user id shows that upper-case hex digits pass.
 */
const minted = {
  deviceToken: 'x'.repeat(20),
  userId: '7D1F0D6E-0000-4000-8000-000000000001',
  apiBaseUrl: 'https://zenqo.example',
  expiresAt: '2026-01-05T09:00:00Z',
}
const deviceId = '7d1f0d6e-0000-4000-8000-000000000002'
/**
 * Five characters padded with 38 more give the 43 that the pattern demands.
 */
const grant = {
  protocolVersion: 4,
  grant: 'aZ0_-'.padEnd(43, 'x'),
  apiBaseUrl: 'https://zenqo.example',
  expiresAt: minted.expiresAt,
}

// An extra key passes the first schema, a plain object, but not the strict ones. An optional
// `deviceId` may be absent, not null.
test.each([
  [DeviceTokenMintResponse, minted, true],
  [DeviceTokenMintResponse, { ...minted, deviceId, more: 1 }, true],
  [DeviceTokenMintResponse, { ...minted, deviceId: null }, false],
  [DeviceTokenMintResponse, { ...minted, deviceToken: 'x'.repeat(19) }, false],
  [ExtensionProvisionResponse, { ...minted, deviceId }, true],
  [ExtensionProvisionResponse, minted, false],
  [ExtensionProvisionResponse, { ...minted, deviceId, more: 1 }, false],
  [ExtensionProvisionGrantMintResponse, grant, true],
  [ExtensionProvisionGrantMintResponse, { ...grant, protocolVersion: 3 }, false],
  [ExtensionProvisionGrantMintResponse, { ...grant, grant: 'x'.repeat(42) }, false],
  [ExtensionProvisionGrantMintResponse, { ...grant, grant: '+'.repeat(43) }, false],
])('%#: an answer is taken only in its exact form', (schema, value, passes) => {
  expect(schema.safeParse(value).success).toBe(passes)
})
