import { chroma, colorDistance } from '../../../shared/slides/colors'
import type { TemplateFrame } from '../../../shared/slides/template'
import type { Palette } from '../look/colors-on'
import type { DrawGround } from '../look/ground'
import { pageColors } from './drawing/text'
import type { TemplateLayout } from './layouts'

export const given = (...colors: (string | undefined)[]) => colors.flatMap(color => color ?? [])

export function paletteOf({ context, body, title }: TemplateLayout): Palette {
  const { scheme } = context.theme
  const { text, background } = pageColors(context)
  return {
    texts: given(body?.color, text, title?.color, background, scheme.dk2, scheme.lt2),
    accents: given(...[1, 2, 3, 4, 5, 6].map(n => scheme[`accent${n}`])),
  }
}

/** Office's own main colours: a template that has them has set no colours, but only used some. */
const officeBlues = ['#4472C4', '#4F81BD', '#5B9BD5', '#156082', '#18A303']
export const isOfficeBlue = ({ accents }: Palette) => officeBlues.includes(accents[0] ?? '')

/** The strong colours that frames show. */
export async function seenColors(frames: TemplateFrame[], draw: DrawGround): Promise<string[]> {
  const titles = frames.flatMap(({ title }) => title?.color ?? []).filter(color => chroma(color) >= 40)
  const grounds = await Promise.all(frames.map(({ under }) => draw(under)))
  const all = [...titles, ...grounds.flatMap(ground => ground.vivid())]
  return all.filter((color, i) => all.slice(0, i).every(other => colorDistance(color, other) > 90)).slice(0, 4)
}
