/** Starts a window's database worker. */
export const mirrorWorkerFactory = () =>
  new Worker(new URL('./database-worker.ts', import.meta.url), { type: 'module' })
