/*
 * Runs random lives of a few files against a model: each life mounts what the store holds under a
 * fresh root, must match the contents noted at the last successful save, and then changes and
 * saves files. Changes go through the filesystem of a real runtime, while takeSave and
 * assembleFiles carry them to the store and back. What a life leaves unsaved is expected to be
 * gone in the next.
 */
import { createHash, randomBytes } from 'node:crypto'
import { PGlite } from '@electric-sql/pglite'
import * as fc from 'fast-check'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createMemoryFileStore } from '../../testing/memory-file-store.ts'
import { readNewDatabase } from '../../testing/open-test-engine.ts'
import { type DatabaseFiles, mountDatabaseFiles } from './database-files.ts'
import { createMemoryStorage } from '../memory-storage.ts'
import { assembleFiles, type FileStore } from './file-store.ts'
import { type StoredPaths, takeSave } from './save.ts'

/** Its files are those of a real runtime. */
let engine: PGlite
beforeAll(async () => {
  engine = await PGlite.create({ fs: createMemoryStorage(readNewDatabase).filesystem })
})
afterAll(() => engine.close())

/**
 * None lies under /base/ or /global/, so takeSave never holds one back for a checkpoint.
 */
const PATHS = ['/a', '/b', '/folder/c']
const path = fc.constantFrom(...PATHS)
/** From less than one piece to more than one read of the store. */
const position = fc.integer({ min: 0, max: 2_000_000 })
/**
 * The weights add up to 11: about 5 in 11 changes are writes, and 2 in 11 are saves that succeed.
 */
const change = fc.oneof(
  { weight: 5, arbitrary: fc.tuple(fc.constant('write' as const), path, position, fc.constantFrom(1, 10, 100_000)) },
  fc.tuple(fc.constant('resize' as const), path, position),
  fc.tuple(fc.constant('remove' as const), path),
  fc.tuple(fc.constant('rename' as const), path, path),
  { weight: 2, arbitrary: fc.constant(['save'] as const) },
  fc.constant(['save that fails'] as const),
)
type Change = typeof change extends fc.Arbitrary<infer T> ? T : never

let mounts = 0
/**
 * All lives share one runtime, so each needs a root of its own. Files left by an earlier life
 * could otherwise hide what the store failed to bring back.
 */
function mount() {
  const root = `/trial-${mounts++}`
  return { root, files: mountDatabaseFiles(engine.Module, root) }
}

function apply(root: string, change: Change) {
  const { FS } = engine.Module
  const exists = (path: string) => FS.analyzePath(root + path).exists
  const [kind, path] = change
  if (kind === 'write') {
    // 'w' would empty a file that exists. 'r+' keeps its other bytes, so that saves also meet
    // files changed only in part.
    const file = FS.open(root + path, exists(path) ? 'r+' : 'w')
    const bytes = new Uint8Array(randomBytes(change[3]))
    FS.write(file, bytes, 0, bytes.length, change[2])
    FS.close(file)
  } else if (path === undefined || !exists(path)) return
  else if (kind === 'resize') FS.truncate(root + path, change[2])
  else if (kind === 'remove') FS.unlink(root + path)
  else if (kind === 'rename' && change[2] !== path) FS.rename(root + path, root + change[2])
}

/** What is in each file, short enough to compare. */
const readAll = (root: string) =>
  PATHS.map(path => {
    if (!engine.Module.FS.analyzePath(root + path).exists) return null
    const bytes = engine.Module.FS.readFile(root + path)
    return `${bytes.length} ${createHash('md5').update(bytes).digest('hex')}`
  })

async function open(store: FileStore) {
  const { root, files } = mount()
  const stored = await assembleFiles(await store.read())
  for (const file of stored.files) files.add(file)
  return { root, files, storedPaths: stored.storedPaths }
}

test('whatever happens to files, the store opens as they were when they were last saved', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(fc.array(change, { maxLength: 15 }), { maxLength: 3 }), async lives => {
      const store = createMemoryFileStore()
      let expected: ReturnType<typeof readAll> = PATHS.map(() => null)
      for (const changes of lives) {
        const life: { root: string; files: DatabaseFiles; storedPaths: StoredPaths } = await open(store)
        expect(readAll(life.root)).toEqual(expected)
        // Made after the comparison, and needed before anything can be written or renamed to
        // /folder/c.
        if (!engine.Module.FS.analyzePath(`${life.root}/folder`).exists) engine.Module.FS.mkdir(`${life.root}/folder`)
        for (const change of changes) {
          if (!change[0].startsWith('save')) {
            apply(life.root, change)
            continue
          }
          const save = takeSave(life.files, life.storedPaths)
          // Nothing reaches the store here, so the expected contents and storedPaths stay as they
          // were, and the next save must carry these changes too.
          if (change[0] === 'save that fails') save.giveBack()
          else {
            await store.write(save)
            life.storedPaths = save.stored
            expected = readAll(life.root)
          }
        }
      }
      // The last life has no successor in the loop, so its saves are checked here.
      expect(readAll((await open(store)).root)).toEqual(expected)
    }),
    { numRuns: 60 },
  )
})
