/*
 * Four single-item feed actions share the `rowId` schema; marking all read requires no fields.
 */
import { z } from 'zod'
import { rowId } from './shared-fields.ts'

export const MarkFeedItemReadSchema = rowId
export const PinFeedItemSchema = rowId
export const UnpinFeedItemSchema = rowId
export const DismissFeedItemSchema = rowId
export const MarkAllFeedReadSchema = z.object({})
