// Several pages can take turns with the frames of an animation, as long as its scripts do the same in all of them.

/** Only one page can do it. */
let isAlone = false
const alone = () => {
  isAlone = true
}

/** Whether the page may have what others don't have at the same time. `loadedUntil`: in the browser's own time. */
export function mayDiffer(loadedUntil: number): boolean {
  const isLate = ({ startTime, name }: PerformanceEntry) => startTime > loadedUntil && !name.endsWith('/favicon.ico') // for which the browser asks by itself
  if (document.querySelector('iframe, video, audio') || performance.getEntriesByType('resource').some(isLate)) alone()
  return isAlone
}

/** The same numbers for the same seed. */
export function seedRandom(seed: number): void {
  let state = seed
  Math.random = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** Answers come when they come, and drawing in three dimensions keeps all cores busy by itself. */
export function watchScripts(): void {
  for (const name of ['fetch', 'XMLHttpRequest', 'WebSocket', 'EventSource', 'Worker']) {
    told(window, name, alone)
  }
  told(Crypto.prototype, 'getRandomValues', alone)
  for (const { prototype } of [HTMLCanvasElement, OffscreenCanvas]) {
    told(prototype, 'getContext', kind => kind !== '2d' && alone())
  }
}

/** Hears of every use of a function or a class. */
function told(owner: object, name: string, hear: (...args: unknown[]) => void): void {
  const handler: ProxyHandler<(...args: unknown[]) => unknown> = {
    apply(real, self, args) {
      hear(...args)
      return Reflect.apply(real, self, args)
    },
    construct(real, args, target) {
      hear(...args)
      return Reflect.construct(real, args, target)
    },
  }
  Reflect.set(owner, name, new Proxy(Reflect.get(owner, name), handler))
}
