/*
 * Paints a glow along the edges of an area and rings around clicks, each in a pane of its own. The
 * jobs change the shared `edge` and `rings` and then call tick(), which starts the one clock,
 * fades or repaints what moves, and stops the clock when nothing is left. The pixels are computed
 * here, point by point, from a function that gives the opacity.
 */
import type { Point, Rect } from '../../api'
import type { Handle } from '../calls/library'
import { closeWindow, workMessagesSoFar } from '../calls/messages'
import { fadePane, openPane, paintPane } from '../calls/panes'
import { answer } from './answering'

/** Light over all windows. It is moved by a clock, so this thread never waits for Windows. */

export interface Light {
  /** As "#d97a55". */
  colour: string
  /** Of the display. */
  scale: number
}
export interface Edge extends Light {
  area: Rect
  strength: number
  breathes: boolean
}

const frameMs = 24
const [lineWidth, softWidth, breathMs] = [2, 44, 4200]
const ring = { from: 6, to: 36, width: 2, ms: 620, apart: 110 }

let edge: (Edge & { pane: Handle }) | null = null
const rings = new Set<{ pane: Handle; area: Rect; since: number; count: number } & Light>()
let clock: NodeJS.Timeout | undefined

const jobs = {
  /** Along the edges of an area, or nowhere. */
  shine(look: Edge | null): void {
    // Strength and breathing are left out because fading the painted pane is enough for them. A
    // change of area, colour or scale gets a new pane and a new painting.
    const drawnAs = (one: Edge | null) => one && JSON.stringify([one.area, one.colour, one.scale])
    const pane = drawnAs(edge) === drawnAs(look) ? edge?.pane : undefined
    if (edge && !pane) closeWindow(edge.pane)
    edge = look && { ...look, pane: pane ?? openPane() }
    if (edge && pane) fadePane(pane, edge.strength)
    else if (edge) paintPane(edge.pane, edge.area, edgePixels(edge), edge.strength)
    tick()
  },

  /** Rings that spread from a place, one for each click. */
  ripple({ x, y }: Point, count: number, light: Light): void {
    // Room for the widest ring and its line: at scale 1.5 that is 57 pixels each way, a square of
    // 114.
    const reach = Math.ceil((ring.to + ring.width) * light.scale)
    const area = { x: x - reach, y: y - reach, width: 2 * reach, height: 2 * reach }
    rings.add({ ...light, pane: openPane(), area, since: Date.now(), count })
    tick()
  },
}
export type ShiningJobs = typeof jobs

function tick(): void {
  // The jobs call tick() directly to show their light at once. A clock that already runs is kept,
  // so there are never two.
  clock ??= setInterval(tick, frameMs)
  // The panes belong to this thread, and nothing else here handles their messages.
  workMessagesSoFar()
  const now = Date.now()
  // The factor swings between 0.74 and 1, so a strength of 0.5 breathes between 0.37 and 0.5.
  if (edge?.breathes) fadePane(edge.pane, edge.strength * (0.87 + 0.13 * Math.cos((2 * Math.PI * now) / breathMs)))
  for (const one of rings) {
    // The last ring starts late and still needs its full time: three clicks take 620 + 2 × 110 =
    // 840 ms.
    if (now - one.since < ring.ms + ring.apart * (one.count - 1)) {
      paintPane(one.pane, one.area, ringPixels(one, now - one.since))
    } else {
      closeWindow(one.pane)
      rings.delete(one)
    }
  }
  if (edge || rings.size > 0) return
  clearInterval(clock)
  clock = undefined
}

function edgePixels({ area: { width, height }, scale, colour }: Edge): Buffer {
  const reach = Math.ceil((lineWidth + softWidth) * scale)
  const strengthAt = (distance: number) =>
    distance < lineWidth * scale ? 1 : 0.28 * Math.max(0, 1 - (distance / scale - lineWidth) / softWidth) ** 2
  return drawn({ width, height }, colour, (x, y) => {
    const distance = Math.min(x, y, width - 1 - x, height - 1 - y)
    return distance < reach ? strengthAt(distance) : 0
  })
}

function ringPixels({ area, scale, colour, count }: { area: Rect; count: number } & Light, ms: number): Buffer {
  const middle = area.width / 2
  // How far each ring has come, from 0 to 1. With two clicks after 300 ms these are about 0.48 and
  // 0.31; rings not yet begun or already over drop out.
  const shares = Array.from({ length: count }, (_, i) => (ms - i * ring.apart) / ring.ms).filter(
    share => share >= 0 && share < 1,
  )
  return drawn(area, colour, (x, y) => {
    const distance = Math.hypot(x + 0.5 - middle, y + 0.5 - middle) / scale
    const strengths = shares.map(share => {
      // Fast at first, then slower: at half time the ring has gone 0.875 of its way, to a radius
      // of 32.25, and has faded to 0.125.
      const spread = 1 - (1 - share) ** 3
      const off = Math.abs(distance - ring.from - (ring.to - ring.from) * spread)
      // Full up to half a pixel from the middle of the line and nothing from 1.5 on, which smooths
      // the edge.
      return (1 - spread) * Math.max(0, Math.min(1, ring.width / 2 + 0.5 - off))
    })
    // Where rings cross, the stronger one counts. The 0 is for a moment without rings, when
    // Math.max would give -Infinity.
    return Math.max(0, ...strengths)
  })
}

function drawn(
  { width, height }: { width: number; height: number },
  colour: string,
  opacityAt: (x: number, y: number) => number,
): Buffer {
  const pixels = Buffer.alloc(width * height * 4)
  const [red = 0, green = 0, blue = 0] = Buffer.from(colour.slice(1), 'hex')
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      const opacity = opacityAt(x, y)
      // Blue comes first, and the colours are already multiplied by the opacity. "#d97a55" at 0.5
      // is stored as 42, 61, 108, 127.
      if (opacity > 0) pixels.set([blue * opacity, green * opacity, red * opacity, 255 * opacity], at)
    }
  }
  return pixels
}

answer(jobs)
