import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { SecretsVault } from '../../shell/storage/secrets-vault.ts'

export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-whatsapp-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

export function createMemoryVault(): SecretsVault {
  const secrets = new Map<string, string>()
  return {
    put: (key, value) => void secrets.set(key, value),
    get: key => secrets.get(key) ?? null,
    isLost: () => false,
    clear: key => void secrets.delete(key),
  }
}
