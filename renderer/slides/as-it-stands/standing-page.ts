import type { JobPayload } from '../../../shared/slides/jobs'
import { footTypes, titleTypes } from '../../../shared/slides/own-layouts'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import { deckThemes } from '../../../shared/slides/themes'
import { settleStage } from '../stage/settle'
import { elementHtml, pageHtml } from '../stage/stage'
import { sheetOf } from '../template'
import { inheritedFrom, showPlaces, withOwnBoxes } from '../template/designs/inherited-looks'
import { readBackground } from '../template/drawing/background'
import { colorChild } from '../template/drawing/colors'
import { fillChild } from '../template/drawing/paint'
import { frameBox, groupMapping, type Mapping, nodeBox, slideMapping } from '../template/drawing/placement'
import { roomInShape } from '../template/drawing/room-in-shape'
import { nodeElements } from '../template/drawing/shapes'
import { pageColors } from '../template/drawing/text'
import { type PartContext, paletteOfChart } from '../template/drawing/theme'
import { readLayouts, underlay } from '../template/layouts'
import {
  attribute,
  child,
  children,
  descendants,
  flag,
  rootOf,
  rootOfSlide,
  withoutAlternatives,
} from '../template/nodes'
import { tableStyle } from '../template/old-slides/tables/tables'
import { type Placeholder, placeholderOf, placeholdersOf } from '../template/placeholders'
import { standingChart } from './chart/chart'
import { readChart } from './chart/read-chart'
import { standingTable } from './table'
import { type Inheritance, standingWords } from './words'

type Slide = TemplateParts['slides'][number]

interface Painter {
  slide: Slide
  template: TemplateParts
  /** The places of its layout and of its master. */
  above: Placeholder[][]
  html(element: Parameters<typeof elementHtml>[0]): string
}

export async function showStandingPage(job: JobPayload<'standing'>): Promise<void> {
  await settleStage(standingPage(job))
}

/** One of the template's own slides, as its people left it. */
export function standingPage({ template, slide: part }: JobPayload<'standing'>): string {
  const slide = template.slides.find(one => one.part === part)
  const sheet = slide && sheetOf({ name: '', part: slide.layout, places: [] }, template)
  const page = pageLike(template.size)
  const layout = sheet && readLayouts(sheet, template.size, page).find(({ part }) => part === slide.layout)
  const root = slide && rootOfSlide(slide)
  const cSld = child(root, 'cSld')
  const drawn = child(cSld, 'spTree')
  if (!sheet || !layout || !drawn) throw new Error(`no slide ${part}`)
  const own = layout.sheets.find(one => one.part === layout.part)
  const above = [placeholdersOf(own?.tree), placeholdersOf(child(rootOf(sheet.master.xml), 'cSld', 'spTree'))]
  const context = { ...layout.context, rels: slide.rels }
  const stage = { theme: deckThemes.clarity, page, templateMedia: template.media, partsOnly: false }
  const html: Painter['html'] = element => elementHtml(element, stage, 0)
  const ground = underlay(
    readBackground(cSld, context) ?? layout.bg,
    flag(root, 'showMasterSp') === false ? [] : layout.deco,
  )
  const tree = withOwnBoxes(drawn, above)
  for (const field of descendants(tree, 'fld'))
    if (attribute(field, 'type') === 'slidenum')
      child(field, 't')?.replaceChildren(`${template.slides.indexOf(slide) + 1}`)
  const painted = paintAll(children(tree), slideMapping(context.k), context, {
    slide,
    template,
    above,
    html,
  })
  return pageHtml([...ground.map(html), ...painted], stage)
}

function paintAll(nodes: Element[], mapping: Mapping, context: PartContext, painter: Painter): string[] {
  return nodes.flatMap(withoutAlternatives).flatMap(node => {
    if (node.localName === 'grpSp') {
      const groupFill = fillChild(child(node, 'grpSpPr')) ?? context.groupFill
      return paintAll(children(node), groupMapping(node, mapping), { ...context, groupFill }, painter)
    }
    if (node.localName === 'graphicFrame') return frameHtml(node, mapping, context, painter)
    return [...shapeHtml(node, mapping, context, painter), wordsHtml(node, mapping, context, painter)]
  })
}

function shapeHtml(node: Element, mapping: Mapping, context: PartContext, { above, html }: Painter): string[] {
  const holder = node.ownerDocument.createElement('spTree')
  const shape = node.cloneNode(true) as Element
  holder.append(shape)
  showPlaces(holder, above)
  child(shape, 'txBody')?.remove()
  return nodeElements(shape, mapping, context).map(html)
}

function wordsHtml(node: Element, mapping: Mapping, context: PartContext, { above, template }: Painter): string {
  const place = placeholderOf(node)
  const box = nodeBox(node, mapping)
  if (!box || !child(node, 'txBody')) return ''
  const inherited = place ? inheritedFrom(place, above) : []
  const shapes = [node, ...inherited]
  const kind = titleTypes.includes(place?.type ?? '')
    ? 'title'
    : place && !footTypes.includes(place.type)
      ? 'body'
      : 'other'
  const from: Inheritance = {
    bodies: shapes.map(shape => child(shape, 'txBody', 'bodyPr')),
    near: level => shapes.map(shape => child(shape, 'txBody', 'lstStyle', level)),
    far: level => [child(context.textStyles, `${kind}Style`, level)],
    color: colorChild(child(node, 'style', 'fontRef'), context.pal)?.c,
  }
  const room = roomInShape(box, child(node, 'spPr', 'prstGeom'))
  return standingWords(node, room, box.rot, from, context, template.media)
}

/** A table, a chart or a diagram. */
function frameHtml(node: Element, mapping: Mapping, context: PartContext, painter: Painter): string[] {
  const { slide, template } = painter
  const box = frameBox(node, mapping)
  const [table] = descendants(node, 'tbl')
  const id = child(table, 'tblPr', 'tableStyleId')?.textContent?.trim()
  if (table)
    return [standingTable(table, box, tableStyle(rootOf(template.tableStyles ?? ''), id), context, template.media)]
  const [reference] = descendants(node, 'chart')
  if (reference) return chartHtml(partOf(reference, slide), box, context, slide)
  if (descendants(node, 'relIds').length === 0) return []
  const diagrams = descendants(rootOfSlide(slide) as Element, 'relIds')
  const order = diagrams.findIndex(one => attribute(one, 'r:dm') === attribute(descendants(node, 'relIds')[0], 'r:dm'))
  const tree = child(rootOf(slide.diagrams?.[order] ?? ''), 'spTree')
  const { x, y } = frameBox(node, place => place)
  const inFrame: Mapping = place => mapping({ ...place, x: place.x + x, y: place.y + y })
  return paintAll(children(tree), inFrame, context, painter)
}

function partOf(reference: Element, { rels }: Slide): string {
  const id = [...reference.attributes].find(({ name }) => name.endsWith(':id'))?.value ?? ''
  return rels[id] ?? ''
}

function chartHtml(
  part: string,
  box: Parameters<typeof standingChart>[1],
  context: PartContext,
  slide: Slide,
): string[] {
  const root = rootOf(slide.charts?.[slide.chartParts?.indexOf(part) ?? -1] ?? '')
  const pal = root ? paletteOfChart(root, context.pal) : context.pal
  const chart = readChart(root, { ...context, pal }, pageColors(context).text ?? '#000000')
  return chart ? [standingChart(chart, box)] : []
}
