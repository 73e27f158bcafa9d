import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { ShellKeychain } from '../../../platform/desktop-shell.ts'
import { writeDurably } from './durable-write.ts'
import { readIfThere } from './read-if-there.ts'

/** Secrets, one encrypted file a key. Every operation has finished when it returns, and throws when it fails. */
export interface SecretsVault {
  put(key: string, value: string): void
  /** Null when there is no such secret. */
  get(key: string): string | null
  clear(key: string): void
}

export class KeychainUnavailableError extends Error {
  override name = 'KeychainUnavailableError'
  constructor() {
    super('keychain-unavailable')
  }
}

const KEY_RE = /^[a-z0-9-]+$/

export function createSecretsVault(keychain: ShellKeychain, directory: string): SecretsVault {
  const pathOf = (key: string) => {
    if (!KEY_RE.test(key)) throw new Error(`secrets: invalid key "${key}"`)
    return join(directory, key)
  }
  const needKeychain = () => {
    if (!keychain.isAvailable) throw new KeychainUnavailableError()
  }
  return {
    put(key, value) {
      needKeychain()
      const target = pathOf(key)
      const temporary = join(directory, `.${key}.${process.pid}.${randomUUID()}.tmp`)
      writeDurably(target, temporary, keychain.encrypt(value))
    },
    get(key) {
      const bytes = readIfThere(pathOf(key))
      if (!bytes) return null
      needKeychain()
      return keychain.decrypt(bytes)
    },
    clear: key => rmSync(pathOf(key), { force: true }),
  }
}
