import programFilesUrl from '@electric-sql/pglite/pglite.data?url'
import programUrl from '@electric-sql/pglite/pglite.wasm?url'
import newDatabaseUrl from '../../../dist/new-database.bin?url'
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

export async function loadNewDatabase() {
  const { body } = await fetch(newDatabaseUrl)
  if (!body) throw new Error('The application lacks its new database')
  return unpackNewDatabase(body)
}
