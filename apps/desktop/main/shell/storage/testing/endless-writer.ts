import { writeSync } from 'node:fs'
import { join } from 'node:path'
import { createFileStore } from '../file-store.ts'
import { createSecretsVault } from '../secrets-vault.ts'
import { numberedValue } from './numbered-value.ts'

// A program that writes one numbered value after another, and says so after each, until it is killed.
const [directory, first] = process.argv.slice(2)
const plain = { isAvailable: true, encrypt: (text: string) => Buffer.from(text), decrypt: String }
const store = createFileStore(join(directory!, 'store'))
const vault = createSecretsVault(plain, join(directory!, 'vault'))
for (let number = Number(first); ; number++) {
  await store.set('key', numberedValue(number))
  vault.put('key', numberedValue(number))
  writeSync(1, `${number}\n`)
}
