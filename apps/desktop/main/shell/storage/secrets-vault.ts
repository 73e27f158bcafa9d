import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { ShellKeychain } from '../../../platform/desktop-shell.ts'
import { writeDurably } from './durable-write.ts'
import { readIfThere } from './read-if-there.ts'

/** Secrets in JSON, one encrypted file a key. Every operation has finished when it returns, and throws when it fails. */
export interface SecretsVault {
  put(key: string, value: string): void
  /** Null when there is no such secret. */
  get(key: string): string | null
  /**
   * True when the keychain works, but its key is not the one that encrypted this secret: the keychain was reset,
   * or the data came from another computer. Nothing brings the secret back then.
   */
  isLost(key: string): boolean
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
    isLost(key) {
      const bytes = readIfThere(pathOf(key))
      if (!bytes || !keychain.isAvailable) return false
      try {
        // Once in 256 times a wrong key decrypts without an error, into noise.
        JSON.parse(keychain.decrypt(bytes))
        return false
      } catch {
        return true
      }
    },
    clear: key => rmSync(pathOf(key), { force: true }),
  }
}
