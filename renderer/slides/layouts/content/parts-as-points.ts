import type { SlideOf } from '../../../../shared/slides/deck'
import type { LayoutContext, Placed } from '../context'
import { layoutBullets } from './bullets'

interface Part {
  head: string
  text?: string
}

/** More lines than this leave little air between points. */
const mostLines = 8

/**
 * Parts or steps in the lines that a company without boxes writes, where they would be small beside each other: the
 * text of each stands below it as the company has its sub-points, or follows it.
 */
export function partsAsPoints(
  { title, kicker }: Pick<SlideOf<'bullets'>, 'title' | 'kicker'>,
  parts: Part[],
  context: LayoutContext,
): Placed {
  context.explain("its parts are points, as this company's people write them: their slides have no boxes for them")
  const lines = parts.length + parts.filter(({ text }) => text?.trim()).length
  const hasLevels = lines <= mostLines
  // French has a space before it.
  const colon = context.cjk ? '：' : context.languages.main.startsWith('fr') ? '\u00a0: ' : ': '
  const bullets = parts.map(({ head, text }) => {
    const [name, words] = [head.trim(), text?.trim()]
    if (!words) return name
    return hasLevels ? { text: name, sub: [words] } : inLine(name, words, colon)
  })
  return layoutBullets({ layout: 'bullets', title, kicker, bullets }, context)
}

/** Without boxes, on a page whose whole content this is. */
export const standsOpen = ({ theme, frame, top }: LayoutContext) => !!theme.isOpen && !!frame && top === undefined

/** Behind its number, which a step keeps as that of a point, the name is bold. */
function inLine(name: string, words: string, colon: string): string {
  const [, number = '', rest = ''] = /^(\d+\. )?(.*)$/s.exec(name.replaceAll('**', '')) ?? []
  return `${number}**${rest}**${colon}${words}`
}
