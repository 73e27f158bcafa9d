import programFilesUrl from '@electric-sql/pglite/pglite.data?url'
import programUrl from '@electric-sql/pglite/pglite.wasm?url'
import newDatabaseUrl from '../../../dist/new-database.bin?url'
import newMirrorUrl from '../../../dist/new-mirror.bin?url'
import type { EmbeddedEngineOptions } from '../embedded-engine.ts'
import { unpackNewDatabase } from './new-database.ts'

/** The backend's program and its files, as the application serves them. */
export async function loadProgram(): Promise<NonNullable<EmbeddedEngineOptions['program']>> {
  const [pgliteWasmModule, fsBundle] = await Promise.all([
    WebAssembly.compileStreaming(fetch(programUrl)),
    fetch(programFilesUrl).then(response => response.blob()),
  ])
  return { pgliteWasmModule, fsBundle }
}

/** An empty data directory. */
export const loadNewDatabase = () => loadDirectory(newDatabaseUrl)
/** One that has the mirror's tables. */
export const loadNewMirror = () => loadDirectory(newMirrorUrl)

async function loadDirectory(url: string) {
  const { body } = await fetch(url)
  if (!body) throw new Error('The application lacks its new database')
  return unpackNewDatabase(body)
}
