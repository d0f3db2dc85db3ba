// Older programs embed a chart as an object of their own. What it looks like is told by the picture that goes with it.
import { barsAmong, leastBars } from '../../../../shared/slides/drawn-bars'
import type { DrawnBar } from '../../../../shared/slides/template'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { metafileToSvg } from './metafile'
import { picturesOfObjects } from './object-pictures'
import type { OpenPart } from './presentation'

/** Of each chart that is embedded so, or pasted as a drawing, in the order in which they are drawn. */
export async function drawnBarsOf(file: OfficePackage, slide: OpenPart): Promise<DrawnBar[][]> {
  const pasted = slide.links.flatMap(({ kind, part }) => (kind === 'image' ? part : []))
  const pictures = new Set([...(await picturesOfObjects(file, slide)), ...pasted])
  const drawn = [...pictures].filter(part => /\.[ew]mf$/i.test(part)).map(part => file.picture(part))
  return (await Promise.all(drawn))
    .map(bytes => barsIn((bytes && metafileToSvg(bytes)) ?? ''))
    .filter(({ length }) => length >= leastBars)
}

const shape = /<path d="M([\d. L-]+)Z" fill="(#[\dA-F]{6})"[^<>]*?(?: stroke="(#[\dA-F]{6})"[^<>]*?)?\/>/g

export function barsIn(svg: string): DrawnBar[] {
  const boxes = [...svg.matchAll(shape)].flatMap(([, data = '', fill = '', stroke]) => {
    const numbers = data.split(/[ L]+/).map(Number)
    const [xs, ys] = [0, 1].map(turn => [...new Set(numbers.filter((_, i) => i % 2 === turn))].sort((a, b) => a - b))
    const [x = 0, right = 0, ...others] = xs ?? []
    const [y = 0, bottom = 0, ...more] = ys ?? []
    const isBox = numbers.length >= 8 && others.length + more.length === 0
    return isBox ? { x, y, w: right - x, h: bottom - y, bar: { fill, ...(stroke && { stroke }) } } : []
  })
  return barsAmong(boxes).map(({ bar }) => bar)
}
