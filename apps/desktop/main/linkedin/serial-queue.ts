/** Runs operations one after another, in call order. One that fails does not stop those behind it. */
export function createSerialQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Value>(operation: () => Promise<Value>): Promise<Value> => {
    const result = last.then(operation)
    // The caller gets the failure through `result`.
    last = result.catch(() => {})
    return result
  }
}
