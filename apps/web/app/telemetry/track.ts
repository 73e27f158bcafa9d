import { analytics } from './page-telemetry.ts'

/** Records a product event. One that `events/product-events.ts` doesn't list, with these properties, is dropped. */
export const { track } = analytics
