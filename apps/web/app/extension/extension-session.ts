/*
 * Creates one provisioner on the system's time, so all importers share its queue and cached grant.
 */
import { systemTime } from '@zenqo/contracts/time.ts'
import { createProvisioner } from './provisioning/provisioner.ts'

export const { provisionExtensionSession, provisionExtensionForOnboarding, revokeExtensionSession } =
  createProvisioner(systemTime)
