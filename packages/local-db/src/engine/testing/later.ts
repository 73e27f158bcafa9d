/** An outcome that the test decides on when it wants to. */
export function createLater() {
  let succeed!: () => void
  let fail!: (error: Error) => void
  const outcome = new Promise<void>((resolve, reject) => {
    succeed = resolve
    fail = reject
  })
  return { outcome, succeed, fail }
}
