import type { ProviderEntry } from '../../../shared/models/providers'
import { log } from '../../shell'

type Limited = Pick<ProviderEntry, 'id' | 'maxJobs'>
/** Gives a place back. Only the first call counts. */
type Release = () => void

interface Places {
  running: number
  /** Strictly in the order of arrival. */
  waiting: { own: number | undefined; wake(release: Release): void }[]
  /** The limit that refusals have taught; never rises while the program runs. */
  learned: number
}

/** Services make only so many pictures and videos at once. The user's limit goes before the one that was learned. */
export class JobSlots {
  private readonly services = new Map<string, Places>()

  /** Resolves once a place is held. `onWait` is called when there is none at once. */
  async take({ id, maxJobs }: Limited, signal: AbortSignal, onWait: () => void): Promise<Release> {
    signal.throwIfAborted()
    const places = this.placesOf(id)
    if (hasRoom(places, maxJobs)) return this.claim(id)
    return new Promise((resolve, reject) => {
      const waiter = {
        own: maxJobs,
        wake(release: Release) {
          signal.removeEventListener('abort', leave)
          resolve(release)
        },
      }
      const leave = () => {
        places.waiting = places.waiting.filter(other => other !== waiter)
        reject(signal.reason)
      }
      places.waiting.push(waiter)
      signal.addEventListener('abort', leave, { once: true })
      onWait()
    })
  }

  /** A place whatever the limit, for a job that runs at the service already. */
  claim(id: string): Release {
    const places = this.placesOf(id)
    let isHeld = true
    places.running++
    return () => {
      if (!isHeld) return
      isHeld = false
      places.running--
      while (places.waiting[0] && hasRoom(places, places.waiting[0].own)) places.waiting.shift()?.wake(this.claim(id))
    }
  }

  /** For a service that has turned away a job that holds a place. Answers how many it seems to take. */
  lowerLimit(id: string): number {
    const places = this.placesOf(id)
    const limit = Math.max(1, places.running - 1)
    if (limit < places.learned) {
      places.learned = limit
      log('slots:', id, 'takes', limit, 'at once (it refused one more)')
    }
    return limit
  }

  private placesOf(id: string): Places {
    const places = this.services.get(id) ?? { running: 0, waiting: [], learned: Number.POSITIVE_INFINITY }
    this.services.set(id, places)
    return places
  }
}

function hasRoom({ running, learned }: Places, own = 0): boolean {
  return running < (own > 0 ? own : learned)
}
