import { chroma, hueDistance, isProgramsColor } from './colors'
import type { TemplateParts } from './template'
import { isMainColorUsed, schemeColors, usedColors } from './used-colors'

/** Each cell of a table has up to four, which would outnumber all else. */
const cellLines = /<a:ln[LRTB]\b.*?<\/a:ln[LRTB]>/gs

export interface MainColors {
  accent?: string
  accent2?: string
}

/** The theme's, unless the template's people left that as it came and chose colours on their slides. */
export function mainColors(parts: TemplateParts): MainColors {
  const [scheme, slides] = [schemeColors(parts.theme), parts.slides.map(({ xml }) => xml.replace(cellLines, ''))]
  const [first, ...others] = isMainColorUsed(parts, parts) ? [] : strongColors(usedColors(parts.theme, slides))
  const own = { accent: scheme.get('accent1'), accent2: scheme.get('accent2') }
  if (first) return inPair([first, ...others])
  return (isProgramsColor(own.accent ?? '') && drawnAround(parts)) || own
}

function inPair([accent = '', ...others]: string[]): MainColors {
  return { accent, accent2: others.find(color => hueDistance(color, accent) > 0.06) }
}

/** Where nobody draws in the colours that a program began with, the house's may be on its masters and layouts alone. */
function drawnAround(parts: TemplateParts): MainColors | undefined {
  if (isMainColorUsed(parts, parts)) return undefined
  const sheets = [parts.master, ...parts.layouts, ...parts.slides].map(({ xml }) => xml.replace(cellLines, ''))
  const drawn = strongColors(usedColors(parts.theme, sheets), 1).filter(color => !isProgramsColor(color))
  return drawn.length > 0 ? inPair(drawn) : undefined
}

/** LibreOffice gives them to each new shape, as its fill and its line. */
const unchosen = ['#729FCF', '#3465A4']

/** Those that are no greys, the commonest first. What slides show once or twice is an exception. */
function strongColors(used: Map<string, number>, least = 3): string[] {
  const often = [...used].filter(([color, times]) => times >= least && chroma(color) > 60 && !unchosen.includes(color))
  return often.toSorted(([, one], [, other]) => other - one).map(([color]) => color)
}
