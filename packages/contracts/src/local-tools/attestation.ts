/*
 * Describes a host's session once, in `sessionBinding`, and builds the other records from it. The
 * attestation adds the protocol version and the time of observation, the request for a ticket adds
 * the mission, and the answer returns the ticket with the binding. The objects are strict, so an
 * unknown key is refused.
 */
import { z } from 'zod'
import { timestampWithOffset, trimmedText, uuid } from '../fields.ts'
import { LOCAL_TOOL_CAPABILITIES, protocolVersion } from './records.ts'

// A host attests its LinkedIn session to the server, and gets a ticket for one mission.

export const LINKEDIN_LOCAL_TOOL_ENGINE_VERSION = 'linkedin-atomic-read-v4'
export const LOCAL_TOOL_PLATFORMS = ['chrome_extension', 'mac_daemon', 'ios'] as const

/** Stands for the LinkedIn session without revealing it. */
export const opaqueSessionId = trimmedText(16, 200).regex(/^[\w-]+$/)
export const capabilityTicket = trimmedText(32, 8192)
export const engineVersion = trimmedText(1, 100)
export const linkedinMemberId = trimmedText(1, 200)

const platform = z.enum(LOCAL_TOOL_PLATFORMS)
/**
 * The upper bound is the number of known capabilities, but a short list could still repeat one.
 */
const capabilities = z.array(z.enum(LOCAL_TOOL_CAPABILITIES)).min(1).max(LOCAL_TOOL_CAPABILITIES.length)
/**
 * Comparing the set's size with the list's length finds repeats: two equal entries give a set of 1
 * against a length of 2.
 */
const uniqueCapabilities = capabilities.refine(
  list => new Set(list).size === list.length,
  'capabilities must be unique',
)

const sessionBinding = z.strictObject({
  platform,
  linkedinSessionId: opaqueSessionId,
  linkedinMemberId,
  engineVersion,
  capabilities,
})

export const hostSessionAttestationBaseSchema = sessionBinding.extend({
  protocolVersion,
  observedAt: timestampWithOffset,
})
/**
 * The uniqueness rule sits on the field, not on the object, and so carries over to the request
 * below.
 */
export const hostSessionAttestationSchema = hostSessionAttestationBaseSchema.extend({
  capabilities: uniqueCapabilities,
})
export const hostCapabilitySessionRequestSchema = hostSessionAttestationSchema.extend({ missionId: uuid })

export const hostCapabilityTicketResponseSchema = z.strictObject({
  protocolVersion,
  ticket: capabilityTicket,
  expiresAt: timestampWithOffset,
  /** What the ticket was issued for. */
  binding: sessionBinding,
})

export const localToolCapabilitySummarySchema = z.strictObject({
  protocolVersion,
  expiresAt: timestampWithOffset,
  platform,
  capabilities,
})
