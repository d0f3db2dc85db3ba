import { alike } from '../../../shared/basics/commonest'
import { elementPattern } from '../../../shared/office/write-xml'
import { chroma, contrast, hueDistance } from '../../../shared/slides/colors'
import type { TemplateParts } from '../../../shared/slides/template'
import type { TemplateFrame } from '../../../shared/slides/template-frames'
import { white } from '../layouts/pieces/ink'
import { schemeColor } from '../template/drawing/colors'
import { layoutsOf } from '../template/layouts'
import type { Ground } from './ground'

/**
 * A company's colours, the main one first. That is one that stands out on its pages, in their pictures too: in the tone that
 * its people write, if they do.
 */
export function seenColors(template: TemplateParts, { title, body, ground }: TemplateFrame, seen: Ground): string[] {
  const standsOut = (color: string) => contrast(color, ground?.bg ?? white) > 1.5
  const drawn = seen.colors(seen.page).filter(color => chroma(color) > 100)
  const shown = [...drawn, ...[title?.color ?? '', body?.color ?? ''].filter(isStrong)].filter(standsOut)
  const written = writtenColors(template).filter(standsOut)
  const isTone = (one: string) => (other: string) => hueDistance(one, other) < 0.05
  const main = written.find(color => shown.some(isTone(color))) ?? shown[0] ?? written[0]
  return main ? [main, ...[...written, ...shown].filter(color => !isTone(main)(color))] : []
}

const isStrong = (color: string) => chroma(color) > 60

/** The theme's, if its people draw in them: many a file still has those that its program began with. */
function writtenColors(template: TemplateParts): string[] {
  const { master, layouts, slides } = template
  const [layout] = layoutsOf(template)
  const colorOf = (name = '') => (layout && schemeColor(layout.context.pal, name)) ?? ''
  const own = [colorOf('accent1'), colorOf('accent2')]
  const sheets = [master, ...layouts, ...slides].map(({ xml }) => xml.replace(unchosen, ''))
  const named = sheets.flatMap(xml => [...xml.matchAll(/<a:(srgb|scheme)Clr val="(\w+)"/g)])
  const colors = named.map(([, kind, name]) => (kind === 'srgb' ? `#${name?.toUpperCase()}` : colorOf(name)))
  const strong = alike(colors.filter(color => isStrong(color) && !ofNewShapes.includes(color)))
  const most = strong[0]?.length ?? 0
  // One box in a long talk is no house's colour. Charts, tables and new shapes show the theme's colours, too.
  const isThemed = slides.length === 0 || slides.some(({ xml }) => /accent\d|<a:graphicData/.test(xml))
  if (most <= slides.length / 10) return isThemed ? own : []
  const isUsed = colors.filter(color => color === own[0]).length >= 0.05 * most
  return isUsed ? own : strong.flatMap(([color = '']) => color)
}

/** The lines of a table's cells, of which there are too many, the style that Office gives each new shape, and its guides. */
const unchosen = elementPattern('a:ln[LRTB]|p:style|p:extLst')
/** LibreOffice writes these into each new shape. */
const ofNewShapes = ['#729FCF', '#3465A4']
