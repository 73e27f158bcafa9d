/** Applies each value at once, except between `begin` and `end`, when only the last one is kept for the end. */
export function createDeferral<Value>(apply: (value: Value) => void) {
  let isHolding = false
  let held: { value: Value } | null = null
  return {
    push(value: Value) {
      if (isHolding) held = { value }
      else apply(value)
    },
    begin() {
      isHolding = true
    },
    end() {
      const last = held
      isHolding = false
      held = null
      if (last) apply(last.value)
    },
  }
}
