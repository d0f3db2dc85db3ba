// Older programs embed a chart as an object of their own. What it looks like is told by the picture that goes with it.
import type { DrawnBar } from '../../../../shared/slides/template'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { metafileToSvg } from './metafile'
import { picturesOfObjects } from './object-pictures'
import type { OpenPart } from './presentation'

/** Of each chart that is embedded so, in the order in which they are drawn. */
export async function drawnBarsOf(file: OfficePackage, slide: OpenPart): Promise<DrawnBar[][]> {
  const pictures = await picturesOfObjects(file, slide)
  const drawn = pictures.filter(part => /\.[ew]mf$/i.test(part)).map(part => file.picture(part))
  return (await Promise.all(drawn))
    .map(bytes => barsIn((bytes && metafileToSvg(bytes)) ?? ''))
    .filter(({ length }) => length >= leastBars)
}

const leastBars = 3

const shape = /<path d="M([\d. L-]+)Z" fill="(#[\dA-F]{6})"[^<>]*?(?: stroke="(#[\dA-F]{6})"[^<>]*?)?\/>/g

/** Upright boxes that stand on one line, or lying ones that begin at one. */
export function barsIn(svg: string): DrawnBar[] {
  const boxes = [...svg.matchAll(shape)].flatMap(([, data = '', fill = '', stroke]) => {
    const numbers = data.split(/[ L]+/).map(Number)
    const [xs, ys] = [0, 1].map(turn => [...new Set(numbers.filter((_, i) => i % 2 === turn))].sort((a, b) => a - b))
    const [left = 0, right = 0, ...others] = xs ?? []
    const [top = 0, bottom = 0, ...more] = ys ?? []
    const isBox = numbers.length >= 8 && others.length + more.length === 0
    return isBox ? { left, bottom, w: right - left, h: bottom - top, bar: { fill, ...(stroke && { stroke }) } } : []
  })
  const rows = boxes.flatMap(one => [
    boxes.filter(other => other.bottom === one.bottom && Math.abs(other.w - one.w) < 3),
    boxes.filter(other => other.left === one.left && Math.abs(other.h - one.h) < 3),
  ])
  const [longest = []] = rows.toSorted((one, other) => other.length - one.length)
  return longest.map(({ bar }) => bar)
}
