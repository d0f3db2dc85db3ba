// A theme's colours are those of a house only if its people draw in them: many a file still has those that Office began it with.
import { lookUp } from '../basics/look-up'
import { allInside, attributeOf, childOf, elementsOf, parseXml } from '../office/xml'
import { chroma, isHexColor, isProgramsColor } from './colors'
import type { TemplateDesign, TemplateParts } from './template'

type Sheets = Pick<TemplateParts, 'slides'>

/** What sheets call the colours of their theme, where that has another name for them. */
const themeNames: Record<string, string> = { tx1: 'dk1', bg1: 'lt1', tx2: 'dk2', bg2: 'lt2' }

/** By the theme's own names: "dk1", "accent1" … */
export function schemeColors(theme: string): Map<string, string> {
  const [elements] = allInside(parseXml(theme), 'a:themeElements')
  const colors = elementsOf(childOf(elements, 'a:clrScheme')).flatMap(role => {
    const [given] = elementsOf(role)
    const color = `#${attributeOf(given?.attributes ?? '', given?.name === 'a:srgbClr' ? 'val' : 'lastClr')}`
    return isHexColor(color) ? [[role.name.replace('a:', ''), color.toUpperCase()] as const] : []
  })
  return new Map(colors)
}

/** How often each colour is named on sheets that have this theme. */
export function usedColors(theme: string, sheets: string[]): Map<string, number> {
  const [scheme, times] = [schemeColors(theme), new Map<string, number>()]
  const named = sheets.flatMap(xml => [...withoutStyles(xml).matchAll(/<a:(srgb|scheme)Clr val="(\w+)"/g)])
  for (const [, kind, value = ''] of named) {
    const color = kind === 'srgb' ? `#${value.toUpperCase()}` : scheme.get(lookUp(themeNames, value) ?? value)
    if (color) times.set(color, (times.get(color) ?? 0) + 1)
  }
  return times
}

/** Office gives each new shape a style in the theme's main colour, which is nobody's choice. */
function withoutStyles(xml: string): string {
  const [first = '', ...others] = xml.split('<p:style>')
  return [first, ...others.map(piece => piece.slice(piece.indexOf('</p:style>')))].join('')
}

/** The people who made these sheets draw in the main colour of their theme, and not just once. */
export function isMainColorUsed(design: TemplateDesign, template: Sheets): boolean {
  const { theme, master, layouts } = design
  const slides = slidesOf(design, template)
  const sheets = [master, ...layouts, ...slides].map(({ xml }) => xml)
  const used = usedColors(theme, [...sheets, ...slides.flatMap(({ charts = [] }) => charts)])
  const main = schemeColors(theme).get('accent1') ?? ''
  const times = used.get(main) ?? 0
  return times > 0 && times >= 0.05 * mostOf(used) && !isUnchosen(main, theme, slides)
}

const mostOf = (used: Map<string, number>) =>
  Math.max(0, ...[...used].map(([color, times]) => (chroma(color) > 60 ? times : 0)))

/**
 * Charts and bullets have a program's own colour by themselves. Who draws in others all the time, and hardly ever in that,
 * didn't want it.
 */
function isUnchosen(color: string, theme: string, slides: Sheets['slides']): boolean {
  if (!isProgramsColor(color)) return false
  const drawn = usedColors(
    theme,
    slides.map(({ xml }) => xml),
  )
  const most = mostOf(drawn)
  return most >= 15 && (drawn.get(color) ?? 0) < 0.1 * most
}

const slidesOf = ({ layouts }: TemplateDesign, { slides }: Sheets) =>
  slides.filter(({ layout }) => layouts.some(({ part }) => part === layout))
