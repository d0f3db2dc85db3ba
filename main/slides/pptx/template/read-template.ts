import { fileExt, pictureTypes } from '../../../../shared/basics/file-types'
import { lookUp } from '../../../../shared/basics/look-up'
import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { type MainColors, mainColors } from '../../../../shared/slides/main-colors'
import type { TemplateDesign, TemplatePart, TemplateParts } from '../../../../shared/slides/template'
import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { OfficePackage } from '../../../shell/disk/office-package'
import { documentNumberIn } from './designs/document-number'
import { hasFiguresByCharts } from './designs/figures-by-charts'
import { houseNames } from './designs/house-names'
import { withJudgedSides } from './designs/judged-sides'
import { withLargerFirstLines } from './designs/larger-first-lines'
import { type Leaf, leavesOf, treeOf } from './designs/leaves'
import { lineOverTitles, lineUnderTitles } from './designs/line-under-titles'
import { withOtherLooks, withRareLooks } from './designs/looks'
import { readOwnEnds, withOwnEnds } from './designs/own-ends'
import { readOwnForms, withOwnIcons } from './designs/own-forms'
import { readOwnQuote } from './designs/own-quote'
import { OwnSlides } from './designs/own-slides'
import { marksOfParts } from './designs/part-marks'
import { withHousePictures } from './designs/pictures-in-layouts'
import { isUnstyled, type NamedMaster, readDesigns } from './designs/read-designs'
import { readSlideDesigns } from './designs/slide-designs'
import { lettersOfTitles, withHouseTitles } from './designs/title-letters'
import { withoutLabels } from './drawing-labels'
import { withDrawings } from './drawings'
import { drawnBarsOf } from './drawn-bars'
import { withClosedRows } from './logo-rows'
import { metafileToSvg } from './metafile'
import { openWithObjectPictures } from './object-pictures'
import { forgetOldTalk } from './old-talk'
import {
  asInherited,
  cleaned,
  inListedOrder,
  mostSlides,
  type OpenPart,
  openPart,
  openPresentation,
  type Presentation,
  partOfKind,
  tagsOf,
  withoutLaidAside,
} from './presentation'
import { besideReplaced, emptyShape, picturesOnSlides, type SlidePictures, withoutPictures } from './slide-pictures'
import { typefacesIn } from './typefaces'

/** A PowerPoint file that the user sent: for the model to be told of, the slides window to draw and the writer to fill. */
export interface LoadedTemplate {
  name: string
  bytes: Buffer
  parts: TemplateParts
  /** The names of its masters by their numbers, where there are several looks to choose from. */
  masters: [number: number, name: string][]
  colors: MainColors
  fonts: ReturnType<typeof typefacesIn>
  pictures: SlidePictures
  /** Paths of the pictures that new slides don't show. */
  gone: string[]
  titleLetters?: number
  marksOfParts?: string
  documentNumber?: string
}

/** What of the file is to be read, and which pictures on its slides aren't. */
export interface TemplateChoice {
  /** The number of one master, to use no other. */
  master?: number
  /** Numbers of pictures that the model was told of. */
  leftOut?: number[]
  /** Paths of others. */
  without?: string[]
}

/** What is missing inside an otherwise good file is left out. */
export async function readPptxTemplate(
  bytes: Buffer,
  name: string,
  choice: TemplateChoice = {},
): Promise<LoadedTemplate> {
  const file = await OfficePackage.open(bytes)
  const presentation = await openPresentation(file)
  await forgetOldTalk(file, presentation, { keepsFeet: true })
  const masters = await openAll(file, presentation.masters)
  const looks = await namesOf(file, masters)
  const { parts, ...read } = await readParts(file, presentation, masters, looks, choice)
  return {
    ...read,
    name,
    bytes,
    parts,
    masters: looks,
    colors: mainColors(parts),
    fonts: typefacesIn(parts),
    titleLetters: lettersOfTitles(parts),
    marksOfParts: marksOfParts(parts.slides),
    documentNumber: documentNumberIn(parts),
  }
}

async function readParts(
  file: OfficePackage,
  presentation: Presentation,
  masters: OpenPart[],
  looks: LoadedTemplate['masters'],
  { master: chosen, leftOut = [], without = [] }: TemplateChoice,
): Promise<Pick<LoadedTemplate, 'parts' | 'pictures' | 'gone'>> {
  const [master = masters[0]] = chosen ? masters.slice(chosen - 1) : []
  if (!master) throw new Error('its slide master is empty')
  const { shown, last } = await readSlides(file, presentation)
  const isUsed = ({ layout }: { layout: string }) => !chosen || isOf(master, layout)
  const { first, others, spare } = await readSheets(file, master, masters, looks, shown.filter(isUsed))
  const used = [first, ...others]
  const sheets = [...used, ...spare]
  const { size } = presentation
  const media = await picturesOf(file, [...sheets.flatMap(({ master, layouts }) => [master, ...layouts]), ...shown])
  const whole = shown.map(slide => withDrawings(sharing(media)(withDrawn(slide, media)), media))
  const pictures = picturesOnSlides(whole, sheets, { size, media, without })
  const chosenOut = new Set(leftOut.flatMap(number => pictures.told[number - 1]?.part ?? []))
  const surelyGone = new Set([...without, ...pictures.stamps])
  const gone = new Set([...surelyGone, ...chosenOut])
  const slides = whole.filter(isUsed).map(slide => withoutPictures(slide, surelyGone))
  const asShown = (design: TemplateDesign) => ({
    ...design,
    master: withDrawn(withoutPictures(design.master, gone), media),
    layouts: design.layouts.map(layout => withDrawn(withoutPictures(layout, gone), media)),
  })
  const lookOf = ({ master: { part } }: TemplateDesign) =>
    looks.find(([number]) => masters[number - 1]?.part === part)?.[1] ?? ''
  const named = sheets
    .map(design => ({ ...design, look: lookOf(design) }))
    .filter((design, i) => (design.look || i === 0) && !isUnstyled(design))
  const own = new OwnSlides(used, slides, size)
  const designs = withRareLooks(designsIn(own, named, [shown[0]?.part, last]), named, slides)
  const parts: TemplateParts = {
    size,
    ...asShown(first),
    others: others.map(asShown),
    spare: spare.map(asShown),
    // The model chose a picture after it had been told of the designs: these stay as they were.
    designs: withoutShapes(slides, chosenOut, designs),
    line: lineUnderTitles(own),
    lineOver: lineOverTitles(own),
    houseNames: houseNames(own),
    hasFiguresByCharts: hasFiguresByCharts(own),
    slides: slides.map(slide => withoutPictures(withClosedRows(slide, chosenOut), chosenOut, emptyShape)),
    tableStyles: await file.text(partOfKind(presentation.links, 'tableStyles') ?? ''),
    media,
  }
  const told = chosen ? await readParts(file, presentation, masters, looks, { leftOut, without }) : undefined
  return {
    parts: told ? withOtherLooks(parts, told.parts) : parts,
    pictures: besideReplaced(pictures, designs, slides),
    gone: [...gone],
  }
}

const isOf = (master: OpenPart, layout: string) => master.links.some(({ part }) => part === layout)

/** `last`: the path of the one that ends the file, if that is among them. */
async function readSlides(
  file: OfficePackage,
  presentation: Presentation,
): Promise<{ shown: TemplateParts['slides']; last?: string }> {
  const listed = inListedOrder(presentation, 'slide', 'p:sldId')
  const [cover, ...others] = listed.slice(0, mostSlides)
  // Embedded there is an emblem, and no chart.
  const opened = [...(await openAll(file, cover ? [cover] : [])), ...(await openAll(file, others, openPart))]
  const inner = opened.slice(1).map(({ xml }) => xml)
  const visible = opened
    .map((slide, i) => (i === 0 ? { ...slide, xml: withoutLabels(slide.xml, inner) } : slide))
    .filter(({ xml }) => !/<p:sld\s[^<>]*\bshow="(?:0|false)"/.test(xml))
  // Hidden ones hold what a talk left out, unless they are all there is.
  const examples = visible.length > 0 ? visible : opened
  const shown = examples.map(async slide => ({
    ...templatePart({ ...slide, xml: asInherited(withoutLaidAside(slide.xml, presentation.size), presentation) }),
    layout: partOfKind(slide.links, 'slideLayout') ?? '',
    diagrams: await diagramsOf(file, slide),
    charts: await chartsOf(file, slide),
    chartParts: slide.links.flatMap(({ kind, part }) => (kind === 'chart' ? part : [])),
    bars: await drawnBarsOf(file, slide),
  }))
  return {
    shown: await Promise.all(shown),
    last: listed.length > mostSlides ? undefined : examples.at(-1)?.part,
  }
}

/** The master that counts, others that slides use, and `spare` ones with a look of their own. */
async function readSheets(
  file: OfficePackage,
  master: OpenPart,
  masters: OpenPart[],
  looks: LoadedTemplate['masters'],
  slides: TemplateParts['slides'],
): Promise<{ first: TemplateDesign; others: TemplateDesign[]; spare: TemplateDesign[] }> {
  const first = await readDesign(file, master)
  const others: TemplateDesign[] = []
  const spare: TemplateDesign[] = []
  for (const [i, other] of masters.entries()) {
    if (other === master) continue
    if (slides.some(({ layout }) => isOf(other, layout))) others.push(await readDesign(file, other))
    else if (looks.some(([number]) => number === i + 1)) spare.push(await readDesign(file, other))
  }
  return { first, others, spare }
}

/** What can be chosen by name. `ends`: the paths of the first and the last slide. */
function designsIn(own: OwnSlides, named: NamedMaster[], ends: (string | undefined)[]): NamedDesign[] {
  const onSlides = readSlideDesigns(own)
  const forms = onSlides.length > 0 ? [] : withJudgedSides(readOwnForms(own), own.sheets, own)
  const ownEnds = readOwnEnds(own, ends, forms)
  const pictured = withHousePictures(readDesigns(named, own.size), named, own)
  const looked = withJudgedSides(withLargerFirstLines(pictured, named, own), named, own)
  const onLayouts = withOwnIcons(withHouseTitles(looked, own), forms, own)
  return [
    ...(onSlides.length > 0 ? onSlides : withOwnEnds(ownEnds, onLayouts, named)),
    ...forms.filter(({ slide }) => !ownEnds.some(end => end.slide === slide)),
    ...readOwnQuote(own).filter(({ isForVoices }) => !isForVoices || onSlides.length === 0),
  ]
}

/** `pictures`: paths of those that the designs of these slides don't show. */
function withoutShapes(
  slides: TemplateParts['slides'],
  pictures: ReadonlySet<string>,
  designs: NamedDesign[],
): NamedDesign[] {
  if (pictures.size === 0) return designs
  return designs.map(design => {
    const slide = slides.find(({ part }) => part === design.slide)
    const isGone = ({ picture = '' }: Leaf) => pictures.has(slide?.rels[picture] ?? '')
    const gone = slide ? leavesOf(treeOf(slide.xml)).flatMap((leaf, order) => (isGone(leaf) ? order : [])) : []
    return { ...design, gone: [...(design.gone ?? []), ...gone] }
  })
}

/** With each diagram, PowerPoint keeps how it was drawn last. */
async function diagramsOf(file: OfficePackage, { links }: OpenPart): Promise<string[]> {
  return Promise.all(links.filter(({ kind }) => kind === 'diagramDrawing').map(({ part }) => file.text(part)))
}

/** Each with its own theme's colours at its end, if it came from another deck with them. */
async function chartsOf(file: OfficePackage, { links }: OpenPart): Promise<string[]> {
  const charts = links
    .filter(({ kind }) => kind === 'chart')
    .map(async ({ part }) => {
      const [xml, theme] = [await file.text(part), partOfKind(await file.linksOf(part), 'themeOverride')]
      const [colors = ''] = (theme && elementPattern('a:clrScheme').exec(await file.text(theme))) || []
      return xml.replace(/(?=<\/c:chartSpace>)/, () => colors)
    })
  return Promise.all(charts)
}

/** The name of what a browser shows in place of a metafile. */
const drawnAs = (part: string) => `${part}.drawn`

function withDrawn<Part extends TemplatePart>(part: Part, media: TemplateParts['media']): Part {
  const rels = Object.entries(part.rels).map(([id, target]) => [id, media[drawnAs(target)] ? drawnAs(target) : target])
  return { ...part, rels: Object.fromEntries(rels) }
}

/** Some programs store a logo anew for each slide that shows it: here all show the first. */
function sharing(media: TemplateParts['media']): <Slide extends TemplatePart>(slide: Slide) => Slide {
  const parts = Object.keys(media)
  const firsts = new Map(parts.toReversed().map(part => [media[part], part]))
  const firstOf = (part: string) => firsts.get(media[part]) ?? part
  return slide => ({
    ...slide,
    rels: Object.fromEntries(Object.entries(slide.rels).map(([id, part]) => [id, firstOf(part)])),
  })
}

/** A master that came in with pasted slides has a number before its name, and is no look to choose. */
async function namesOf(file: OfficePackage, masters: OpenPart[]): Promise<LoadedTemplate['masters']> {
  const names = new Map<string, number>()
  for (const [i, { links }] of masters.entries()) {
    const [theme = ''] = tagsOf(await file.text(partOfKind(links, 'theme') ?? ''), 'a:theme', 1)
    const name = attributeOf(theme, 'name')?.trim()
    if (name && !/^\d+_/.test(name) && !names.has(name)) names.set(name, i + 1)
  }
  return names.size > 1 ? [...names].map(([name, number]) => [number, name]) : []
}

async function readDesign(file: OfficePackage, master: OpenPart): Promise<TemplateDesign> {
  return {
    theme: await file.text(partOfKind(master.links, 'theme') ?? ''),
    master: templatePart(master),
    layouts: (await openAll(file, inListedOrder(master, 'slideLayout', 'p:sldLayoutId'))).map(templatePart),
  }
}

async function openAll(file: OfficePackage, parts: string[], open = openWithObjectPictures): Promise<OpenPart[]> {
  const opened: OpenPart[] = []
  for (const part of parts) opened.push(await open(file, part))
  return opened.filter(({ xml }) => xml)
}

function templatePart({ part, xml, links }: OpenPart): TemplatePart {
  return {
    part,
    xml: cleaned(xml),
    rels: Object.fromEntries(links.filter(link => !link.external).map(link => [link.id, link.part])),
  }
}

async function picturesOf(file: OfficePackage, parts: TemplatePart[]): Promise<TemplateParts['media']> {
  const media: TemplateParts['media'] = {}
  for (const part of new Set(parts.flatMap(({ rels }) => Object.values(rels)))) {
    const type = lookUp(pictureTypes, fileExt(part))
    const isMetafile = /\.[ew]mf$/i.test(part)
    const bytes = type || isMetafile ? await file.picture(part) : undefined
    if (!bytes) continue
    const drawn = isMetafile ? metafileToSvg(bytes) : undefined
    if (drawn) media[drawnAs(part)] = `data:image/svg+xml;base64,${Buffer.from(drawn).toString('base64')}`
    else if (type)
      media[part] =
        `data:${type};base64,${Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64')}`
  }
  return media
}
