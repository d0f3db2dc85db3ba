/*
 * Ties positions in the session's current screenshot to physical positions on the screen, and
 * moves the pointer there. A Spot comes either from a coordinate argument or from where the
 * pointer is now, and both ways need a screenshot and refuse a place outside it. moveTo then uses
 * only the physical point, with the screenshot's scale setting the pace.
 */
import type { Point } from '../../../desktop'
import { clamp } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import { holds, type ShotGeometry, toPhysicalPoint, toShotPoint } from '../sight/geometry'
import { type ComputerCall, numbersIn } from './call'

/** A place in pixels of a screenshot, and on the screen. */
export interface Spot extends Point {
  phys: Point
  shot: ShotGeometry
}

const wrongPosition = (message: string) => new Refusal(translate('位置不对'), message)

/** The place that an argument names. */
export function checkCoordinate({ session: { shot }, args }: ComputerCall, name = 'coordinate'): Spot {
  const wrong = (message: string) => wrongPosition(name === 'coordinate' ? message : `${name}: ${message}`)
  if (!shot) throw wrong('take a screenshot first: coordinates are in its pixels.')
  // Rounding comes before the bounds check, so the pixel that is checked is the one that is used.
  const [x, y] = numbersIn(args[name], 2)?.map(Math.round) ?? []
  if (x === undefined || y === undefined) throw wrong('give coordinate as [x, y].')
  const { width, height } = shot.size
  if (!holds(shot.size, { x, y })) throw wrong(`[${x}, ${y}] is outside the screenshot (${width}×${height}).`)
  return { x, y, phys: toPhysicalPoint(shot, { x, y }), shot }
}

export async function pointerSpot({ computer, session: { shot } }: ComputerCall): Promise<Spot> {
  const phys = await computer.helper.pointer()
  if (!phys || !shot) throw wrongPosition('take a screenshot first.')
  const point = toShotPoint(shot, phys)
  if (!holds(shot.size, point)) throw wrongPosition('the pointer is not on the screen shown: give a coordinate.')
  // The physical point stays as the helper told it; converting it back from screenshot pixels
  // could shift it.
  return { ...point, phys, shot }
}

export async function givenOrPointer(call: ComputerCall): Promise<Spot> {
  return call.args.coordinate == null ? pointerSpot(call) : checkCoordinate(call)
}

/** Long enough for the user's eye to follow. */
export function motionDuration({ phys, shot }: Spot, start: Point | null): number {
  if (!start) return 260
  const distance = (Math.hypot(phys.x - start.x, phys.y - start.y) * shot.size.width) / shot.phys.width
  // Distance is measured in screenshot pixels. With a screenshot 1280 wide of a screen 2560 wide,
  // 1000 physical pixels count as 500 and take 140 + 225 = 365 ms. Below about 44 pixels the 160
  // ms floor holds, above about 844 the 520 ms ceiling.
  return clamp(Math.round(140 + 0.45 * distance), 160, 520)
}

export async function moveTo({ computer: { helper }, signal }: ComputerCall, spot: Spot, ms?: number): Promise<void> {
  const duration = ms ?? motionDuration(spot, await helper.pointer())
  // The step may have been cancelled while the pointer was being read, so this stands right before
  // the move.
  signal.throwIfAborted()
  await helper.ask('move', spot.phys.x, spot.phys.y, duration)
}
