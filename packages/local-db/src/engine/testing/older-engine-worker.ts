import { PGlite as ReleasedEngine } from 'released-engine'

/** Saves a database as the older engine does, and posts the rows of a query. It keeps the store open until it ends. */
self.addEventListener('message', async ({ data }: MessageEvent<{ dataDir: string; script: string; query: string }>) => {
  const engine = await ReleasedEngine.create({ dataDir: data.dataDir })
  await engine.exec(data.script)
  const { rows } = await engine.query(data.query)
  await engine.close()
  self.postMessage(rows)
})
