/*
 * Prefixes an operation with "linkedin."; the return type makes the compiler refuse an operation
 * whose capability is not declared.
 */
import type { AtomicReadOperation } from '../linkedin/atomic-read/requests.ts'
import type { LocalToolCapability } from './records.ts'

export const capabilityForLinkedInOperation = (operation: AtomicReadOperation): LocalToolCapability =>
  `linkedin.${operation}`
