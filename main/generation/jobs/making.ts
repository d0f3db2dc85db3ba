import { setMaxListeners } from 'node:events'
import { MediaSink } from '../../shell'
import type { Makers, Making, Progress } from '../services'

const reportEveryMs = 250

/** `tell` hears what is new: at once when the stage changes, else a few times a second. */
export function startMaking(makers: Makers, signal: AbortSignal, tell: (report: Progress) => void = () => {}): Making {
  setMaxListeners(Number.POSITIVE_INFINITY, signal) // many slots and polls listen to one
  let last: Progress | undefined
  let toldAt = 0
  return {
    makers,
    signal,
    sink: new MediaSink(makers, signal),
    progress(report) {
      const isSame = report.label === last?.label && report.pct === last.pct
      if (report.stage === last?.stage && (isSame || Date.now() - toldAt < reportEveryMs)) return
      last = report
      toldAt = Date.now()
      tell(report)
    },
  }
}
