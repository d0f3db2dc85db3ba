export interface Throttled {
  /** Runs it now, or at the end of the period that has begun. */
  call(): void
  /** Runs it now in any case. What was to come is done with that. */
  now(): void
}

/** Keeps something from happening more often than once in a period. */
export function throttle(run: () => void, periodMs = 1000): Throttled {
  let period: NodeJS.Timeout | undefined
  let wanted = false
  const runWanted = () => {
    period = undefined
    if (!wanted) return
    wanted = false
    period = setTimeout(runWanted, periodMs)
    run()
  }
  return {
    call() {
      wanted = true
      if (!period) runWanted()
    },
    now() {
      clearTimeout(period)
      period = undefined
      wanted = false
      run()
    },
  }
}
