import { z } from 'zod'
import { freeObject, uuid } from '../fields.ts'

export const HomeBoardSaveSchema = z.strictObject({
  id: uuid,
  host: z.enum(['web', 'ios']).optional(),
  layout: freeObject,
  opId: uuid,
})
