/*
 * Checks a search by text and the contacts that answer it, and a listing of contact lists with
 * their sizes.
 */
import { z } from 'zod'
import { boundedText, timestamp, uuid } from '../fields.ts'

// A device looks up the user's contacts and lists on the server.

export const ContactSearchRequest = z.object({ q: boundedText(1, 200) })
export const ContactSearchHit = z.object({
  id: uuid,
  name: z.string(),
  title: z.string(),
  publicId: z.string(),
  photoUrl: z.string(),
  relationshipType: z.string(),
})
/**
 * `total` is checked apart from `contacts`, so it may differ from the number of hits.
 */
export const ContactSearchResponse = z.object({ contacts: z.array(ContactSearchHit), total: z.int().min(0) })

export const ContactListSummary = z.object({
  id: uuid,
  name: z.string(),
  source: z.string().nullable(),
  contactCount: z.int().min(0),
  createdAt: timestamp,
})
export const ContactListsResponse = z.object({ lists: z.array(ContactListSummary) })
