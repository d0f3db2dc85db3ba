import { allInside, attributeOf, childOf, elementsOf, parseXml, type XmlElement } from '../../../../shared/office/xml'
import { chroma, hueDistance, isHexColor, isOfficeBlue } from '../../../../shared/slides/colors'
import type { TemplateParts } from '../../../../shared/slides/template'

/** The theme's, unless the template's people left that as it came and chose colours on their slides. */
export function mainColors({ theme, slides }: TemplateParts): { accent?: string; accent2?: string } {
  const [scheme] = allInside(parseXml(theme), 'a:themeElements')
  const ofTheme = { accent: colorOf(scheme, 'a:accent1'), accent2: colorOf(scheme, 'a:accent2') }
  const [first, ...others] = isOfficeBlue(ofTheme.accent) ? strongColors(slides) : []
  return first ? { accent: first, accent2: others.find(color => hueDistance(color, first) > 0.06) } : ofTheme
}

function colorOf(theme: XmlElement | undefined, role: string): string | undefined {
  const [given] = elementsOf(childOf(theme, 'a:clrScheme', role))
  const color = `#${attributeOf(given?.attributes ?? '', given?.name === 'a:srgbClr' ? 'val' : 'lastClr')}`
  return isHexColor(color) ? color.toUpperCase() : undefined
}

/** LibreOffice gives them to each new shape, as its fill and its line. */
const unchosen = ['#729FCF', '#3465A4']

/** Those that are no greys, the commonest first. What is seen once or twice is an exception. */
function strongColors(slides: TemplateParts['slides']): string[] {
  const times = new Map<string, number>()
  for (const [, digits = ''] of slides.flatMap(({ xml }) => [...xml.matchAll(/<a:srgbClr val="(\w{6})"/g)])) {
    const color = `#${digits.toUpperCase()}`
    if (chroma(color) > 60 && !unchosen.includes(color)) times.set(color, (times.get(color) ?? 0) + 1)
  }
  const often = [...times].filter(([, count]) => count > 2).toSorted(([, one], [, other]) => other - one)
  return often.map(([color]) => color)
}
