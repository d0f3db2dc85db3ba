import { chroma, hueDistance } from './colors'
import type { TemplateParts } from './template'
import { isMainColorUsed, isWrittenPlainly, schemeColors, usedColors } from './used-colors'

/** Each cell of a table has up to four, which would outnumber all else. */
const cellLines = /<a:ln[LRTB]\b.*?<\/a:ln[LRTB]>/gs

export interface MainColors {
  accent?: string
  accent2?: string
  /** None of its own words has any. */
  isPlain?: boolean
}

/** The theme's, unless the template's people left that as it came and chose colours on their slides. */
export function mainColors(parts: TemplateParts): MainColors {
  const [scheme, slides] = [schemeColors(parts.theme), parts.slides.map(({ xml }) => xml.replace(cellLines, ''))]
  const [first, ...others] = isMainColorUsed(parts, parts) ? [] : strongColors(usedColors(parts.theme, slides))
  const second = others.find(color => hueDistance(color, first ?? color) > 0.06)
  return {
    ...(first ? { accent: first, accent2: second } : { accent: scheme.get('accent1'), accent2: scheme.get('accent2') }),
    ...(isWrittenPlainly([parts, ...parts.others], parts) && { isPlain: true }),
  }
}

/** LibreOffice gives them to each new shape, as its fill and its line. */
const unchosen = ['#729FCF', '#3465A4']

/** Those that are no greys, the commonest first. What is seen once or twice is an exception. */
function strongColors(used: Map<string, number>): string[] {
  const often = [...used].filter(([color, times]) => times > 2 && chroma(color) > 60 && !unchosen.includes(color))
  return often.toSorted(([, one], [, other]) => other - one).map(([color]) => color)
}
