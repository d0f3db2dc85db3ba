/**
 * Reads what a stored step says of itself. Each tool has a record of its own, which the store doesn't look into: a
 * damaged one is left out, or it would fail every further answer of its conversation.
 */
export function fromStep<Told>(read: () => Told): Told | undefined {
  try {
    return read()
  } catch (error) {
    console.warn('a damaged step is left out', error)
    return undefined
  }
}
