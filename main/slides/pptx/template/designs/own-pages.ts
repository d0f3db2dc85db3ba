import {
  allInside,
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../../../shared/office/xml'
import type { ColumnContent, SlideSpec, TableSpec } from '../../../../../shared/slides/deck'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlaceKind, NamedDesign } from '../../../../../shared/slides/template-designs'
import { toldDesigns } from './describe-designs'
import { leavesInPlace } from './inherited'

interface Page {
  name: string
  design: Pick<NamedDesign, 'part' | 'slide' | 'places'>
  /** What goes into its places. */
  contents: ColumnContent[]
}

type Slide = TemplateParts['slides'][number]

/** What fits into one picture. */
const most = 12

/**
 * The template's pages as a deck in designs of its own: those that the model is told of, each as a finished slide has it,
 * or else with its prompts. The other slides show what its people do besides.
 */
export function ownPages(parts: TemplateParts): { slides: SlideSpec[]; names: string[]; designs: NamedDesign[] } {
  const designs = toldDesigns(parts.designs ?? [])
  const told = designs.map(design => ({
    ...design,
    example: parts.slides.find(({ part, layout }) =>
      design.slide ? part === design.slide : layout === design.part && !designs.some(({ slide }) => slide === part),
    ),
  }))
  const used = told.filter(({ example }) => example)
  const others = parts.slides.filter(slide => !told.some(({ example }) => example === slide))
  const quote = parts.designs?.find(({ isForQuotes }) => isForQuotes)
  const unused = told.filter(({ example }) => !example).slice(0, Math.max(0, most - used.length - others.length))
  const pages = [
    ...told.flatMap((design): Page | [] => {
      const { name, example } = design
      if (example) return asItStands(name, example, parts)
      return unused.includes(design) ? withPrompts(design) : []
    }),
    ...others.map(slide => asItStands(slide.part === quote?.slide ? 'layout quote' : '(another slide)', slide, parts)),
  ].slice(0, most)
  return {
    names: pages.map(({ name }) => name),
    designs: pages.map(({ design }, i) => ({ ...design, name: `${i}` })),
    slides: pages.map(({ design, contents }, i) => {
      const [title, ...rest] = design.places[0]?.kind === 'title' ? contents : [{}, ...contents]
      return { layout: 'design', design: `${i}`, title: title?.text ?? '', places: rest }
    }),
  }
}

/** Pictures and all that is drawn stay where they are, and what else fills a place of the layout is put back. */
function asItStands(name: string, slide: Slide, parts: TemplateParts): Page {
  const shapes = shapesIn(childOf(elementsOf(parseXml(slide.xml))[0], 'p:cSld', 'p:spTree'))
  const { leaves } = leavesInPlace(slide, [parts, ...parts.others])
  const filled = leaves.flatMap(({ kind, isTitle, isPlaced, isAtFoot, isCounted, words }, order) => {
    const shape = shapes[order]
    const stays = kind === 'words' ? !isPlaced : kind === 'picture' || kind === 'drawn'
    if (!shape || stays || isAtFoot || isCounted) return []
    const contents: Record<string, ColumnContent> = {
      words: words ? pointsIn(shape) : { text: '' },
      table: { table: tableIn(shape) },
      // Or a diagram, which can't be filled.
      chart: allInside(shape, 'c:chart').length > 0 ? { chart: anyChart } : {},
    }
    const placeKind: DesignPlaceKind = isTitle ? 'title' : kind === 'words' ? 'text' : (kind as DesignPlaceKind)
    return [{ place: { kind: placeKind, order, letters: 400 }, content: contents[kind] ?? {} }]
  })
  const sorted = [
    ...filled.filter(({ place }) => place.kind === 'title'),
    ...filled.filter(({ place }) => place.kind !== 'title'),
  ]
  return {
    name,
    design: { part: slide.layout, slide: slide.part, places: sorted.map(({ place }) => place) },
    contents: sorted.map(({ content }) => content),
  }
}

/** In the order in which `leavesInPlace` has them. */
function shapesIn(tree: XmlElement | undefined): XmlElement[] {
  return elementsOf(tree).flatMap(element => {
    if (element.name === 'p:grpSp') return shapesIn(element)
    return ['p:sp', 'p:pic', 'p:graphicFrame', 'p:cxnSp'].includes(element.name) ? element : []
  })
}

/** With what stands under them. */
function pointsIn(shape: XmlElement): ColumnContent {
  const points: { text: string; sub: string[] }[] = []
  for (const paragraph of allInside(shape, 'a:p')) {
    const text = lineIn(paragraph)
    const level = Number(attributeOf(childOf(paragraph, 'a:pPr')?.attributes ?? '', 'lvl')) || 0
    const above = level > 0 ? points.at(-1) : undefined
    if (above && text) above.sub.push(text)
    else if (text) points.push({ text, sub: [] })
  }
  return points.some(({ sub }) => sub.length > 0) ? { bullets: points } : { text: linesIn(shape) }
}

function linesIn(shape: XmlElement): string {
  return allInside(shape, 'a:p').map(lineIn).filter(Boolean).join('\n')
}

const lineIn = (paragraph: XmlElement) =>
  elementsOf(paragraph)
    .map(piece => (piece.name === 'a:br' ? '\n' : textInside(piece)))
    .join('')
    .trim()

function tableIn(shape: XmlElement): TableSpec {
  const [header, ...rows] = allInside(shape, 'a:tr').map(row => allInside(row, 'a:tc').map(linesIn))
  return { header, rows }
}

function withPrompts({ name, part, slide, places }: NamedDesign): Page {
  const contents = places.map(({ kind, prompt }): ColumnContent => {
    if (kind === 'picture') return { image: anyPicture }
    if (kind === 'chart') return { chart: anyChart }
    if (kind === 'table') return { table: anyTable }
    return kind === 'room' ? {} : { text: prompt || (kind === 'figure' ? '00' : kind) }
  })
  return { name, design: { part, slide, places }, contents }
}

const anyPicture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="900"><rect width="1600" height="900" fill="#B8BEC6"/></svg>')}`

const anyChart: ColumnContent['chart'] = {
  type: 'bar',
  labels: ['A', 'B', 'C', 'D'],
  series: [{ name: '', values: [3, 5, 4, 7] }],
}

const anyTable: TableSpec = { header: ['A', 'B', 'C'], rows: Array(3).fill(['1', '2', '3']) }
