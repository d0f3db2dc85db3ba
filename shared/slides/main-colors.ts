import { lookUp } from '../basics/look-up'
import { elementPattern } from '../office/write-xml'
import { allInside, attributeOf, childOf, elementsOf, parseXml } from '../office/xml'
import { chroma, hueDistance, isHexColor } from './colors'
import type { TemplateParts } from './template'

export interface MainColors {
  accent?: string
  accent2?: string
}

/**
 * The theme's, if a template's people draw in them. Many a file still has those that its program began with, and a house's
 * own are only on its pages.
 */
export function mainColors({ theme, master, layouts, slides }: TemplateParts): MainColors {
  const scheme = schemeColors(theme)
  const own = { accent: scheme.get('accent1'), accent2: scheme.get('accent2') }
  const sheets = [master, ...layouts, ...slides].map(({ xml }) => xml.replace(unchosen, ''))
  const times = new Map<string, number>()
  for (const [, kind, value = ''] of sheets.flatMap(xml => [...xml.matchAll(/<a:(srgb|scheme)Clr val="(\w+)"/g)])) {
    const color = kind === 'srgb' ? `#${value.toUpperCase()}` : scheme.get(lookUp(namesOnSheets, value) ?? value)
    if (color) times.set(color, (times.get(color) ?? 0) + 1)
  }
  const strong = [...times].filter(([color]) => chroma(color) > 60 && !ofNewShapes.includes(color))
  const [[accent = '', most = 0] = [], ...others] = strong.toSorted(([, one], [, other]) => other - one)
  // Charts, tables and new shapes show the theme's colours, too. A talk without any of them is in black and white.
  const says = (what: RegExp) => slides.some(({ xml }) => what.test(xml))
  // One box in a long talk is no house's colour.
  if (most <= slides.length / 10) return says(/<a:t>/) && !says(/accent\d|<a:graphicData/) ? {} : own
  if ((times.get(own.accent ?? '') ?? 0) >= 0.05 * most) return own
  return { accent, accent2: others.find(([color]) => hueDistance(color, accent) > 0.06)?.[0] }
}

/** The lines of a table's cells, of which there are too many, the style that Office gives each new shape, and its guides. */
const unchosen = elementPattern('a:ln[LRTB]|p:style|p:extLst')
/** LibreOffice writes these into each new shape. */
const ofNewShapes = ['#729FCF', '#3465A4']

/** Sheets have other names for some colours of their theme. */
const namesOnSheets: Record<string, string> = { tx1: 'dk1', bg1: 'lt1', tx2: 'dk2', bg2: 'lt2' }

/** Colours by the theme's own names: "dk1", "accent1" … */
function schemeColors(theme: string): Map<string, string> {
  const [elements] = allInside(parseXml(theme), 'a:themeElements')
  const colors = elementsOf(childOf(elements, 'a:clrScheme')).flatMap(role => {
    const [given] = elementsOf(role)
    const color = `#${attributeOf(given?.attributes ?? '', given?.name === 'a:srgbClr' ? 'val' : 'lastClr')}`
    return isHexColor(color) ? [[role.name.replace('a:', ''), color.toUpperCase()] as const] : []
  })
  return new Map(colors)
}
