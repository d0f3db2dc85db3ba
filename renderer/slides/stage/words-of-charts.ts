import type { TextElement } from '../../../shared/slides/elements'
import { usualPitch } from './lowered'

const anchors = { start: 'l', middle: 'c', end: 'r' } as const
const turned = { l: 'r', c: 'c', r: 'l' } as const

/**
 * Takes the words off a drawn chart. In the file they are words like all others, in their typeface: a picture would keep that
 * of this computer, which may lack it.
 */
export function takeWordsOff(drawing: Element): TextElement[] {
  const isMirrored = !!drawing.querySelector('svg.mirrored')
  return [...drawing.querySelectorAll('text')].map(word => {
    const look = (name: string) => word.getAttribute(name) ?? undefined
    const { x, y, width: w, height } = word.getBoundingClientRect()
    const size = Number(look('font-size')) * Math.abs(word.getScreenCTM()?.d ?? 1)
    const line = usualPitch * size
    const text = word.textContent
    const align = anchors[(look('text-anchor') ?? 'start') as keyof typeof anchors]
    const [color = '#000000', halo] = [look('fill'), look('stroke')]
    // What keeps lines away from them stays.
    if (halo) word.setAttribute('fill', halo)
    else word.style.visibility = 'hidden'
    return {
      ...{ t: 'text', x, y: y + (height - line) / 2, w, h: line, size, line, nowrap: true },
      color,
      bold: Number(look('font-weight') ?? 400) >= 600,
      paras: [{ runs: [{ text }], align: isMirrored ? turned[align] : align, isAtLeft: true }],
    }
  })
}
