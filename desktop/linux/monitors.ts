import type { Rect } from '../api'
import { call, type X11 } from './x11'

/** A screen as the X server knows it, in pixels. */
export interface Monitor extends Rect {
  id: string
}

/** The part of the RandR extension that we use. */
interface Randr {
  NotifyMask: { ScreenChange: number }
  SelectInput(window: number, mask: number): void
  GetScreenResources(window: number, done: Done<{ crtcs: number[] }>): void
  GetOutputPrimary(window: number, done: Done<number>): void
  GetCrtcInfo(crtc: number, time: number, done: Done<Rect & { mode: number; output: number[] }>): void
}
type Done<T> = (error: Error | null, answer: T) => void

/** Answers a function that lists the monitors, the primary one first. `changed` is called when they change. */
export async function watchMonitors(
  { client, root, size }: X11,
  changed: () => void,
): Promise<() => Promise<Monitor[]>> {
  const whole = [{ id: '0', x: 0, y: 0, ...size }]
  const randr = await call<Randr>(done => client.require('randr', done)).catch(() => null)
  if (!randr) return async () => whole
  randr.SelectInput(root, randr.NotifyMask.ScreenChange)
  client.on('event', event => event.name === 'RRScreenChangeNotify' && changed())

  return async () => {
    const { crtcs } = await call<{ crtcs: number[] }>(done => randr.GetScreenResources(root, done))
    const primary = await call<number>(done => randr.GetOutputPrimary(root, done))
    const all = await Promise.all(
      crtcs.map(async crtc => {
        const info = await call<Rect & { mode: number; output: number[] }>(done => randr.GetCrtcInfo(crtc, 0, done))
        const { x, y, width, height, mode, output } = info
        return { monitor: { id: String(crtc), x, y, width, height }, on: mode !== 0, primary: output.includes(primary) }
      }),
    )
    const on = all.filter(entry => entry.on).sort((a, b) => Number(b.primary) - Number(a.primary))
    return on.length > 0 ? on.map(entry => entry.monitor) : whole
  }
}
