import { setMaxListeners } from 'node:events'
import type { MediaRoute } from '../../../shared/media/media-route'
import { translate } from '../../../shared/texts/translate'
import { log, MediaSink } from '../../shell'
import type { MediaTask, Progress, Workshop } from '../services'

const reportEveryMs = 250
const lookForRoomEveryMs = 10_000

/** `tell` hears what is new: at once when the stage changes or all is there, else a few times a second. */
export function startMaking(
  workshop: Workshop,
  { provider }: Pick<MediaRoute, 'provider'>,
  signal: AbortSignal,
  tell: (report: Progress) => void = () => {},
): MediaTask {
  setMaxListeners(Number.POSITIVE_INFINITY, signal) // many slots and polls listen to one
  let last: Progress | undefined
  let toldAt = 0
  const making: MediaTask = {
    workshop,
    signal,
    sink: new MediaSink(workshop, signal, provider.baseURL, () => {
      if (last?.stage !== 'full') log('gen: the disk is full, the result waits for room')
      making.progress({ stage: 'full', label: translate('磁盘满了，腾出空间就会存下来') })
      return workshop.pause(lookForRoomEveryMs, signal)
    }),
    progress(report) {
      const isSame = report.label === last?.label && report.pct === last.pct
      const isEarly = report.pct !== 100 && Date.now() - toldAt < reportEveryMs
      if (report.stage === last?.stage && (isSame || isEarly)) return
      last = report
      toldAt = Date.now()
      tell(report)
    },
  }
  return making
}
