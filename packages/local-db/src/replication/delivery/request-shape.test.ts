import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { AdmissionFence } from '../../engine/admission/admission-fence.ts'
import { sampleAdmission } from '../../engine/testing/sample-admission.ts'
import { requestShape } from './request-shape.ts'

const brokenOff = () => new ReadableStream({ start: controller => controller.error(new Error('Connection lost')) })

test.each([
  ['Gone', 'Shape unavailable: tasks'],
  // It may have been about to say that the lease is over.
  [brokenOff(), 'Connection lost'],
])('only a whole answer can say that a table is gone: %#', async (body, message) => {
  const time = createFakeTime()
  const fence = new AdmissionFence(sampleAdmission(), () => {}, time)
  const source = { origin: 'http://server', request: async () => new Response(body, { status: 410 }), fence, time }
  await expect(requestShape(source, 'tasks', 'http://server/tasks', {})).rejects.toThrow(message)
})
