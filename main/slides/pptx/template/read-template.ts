import { fileExt, pictureTypes } from '../../../../shared/basics/file-types'
import { lookUp } from '../../../../shared/basics/look-up'
import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { type MainColors, mainColors } from '../../../../shared/slides/main-colors'
import type { TemplateDesign, TemplatePart, TemplateParts } from '../../../../shared/slides/template'
import { OfficePackage } from '../../../shell/disk/office-package'
import { metafileToSvg } from './metafile'
import { openWithObjectPictures } from './object-pictures'
import {
  asInherited,
  cleaned,
  inListedOrder,
  mostSlides,
  type OpenPart,
  openPresentation,
  type Presentation,
  partOfKind,
  tagsOf,
  withoutLaidAside,
} from './presentation'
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
}

/** What is missing inside an otherwise good file is left out. `chosen`: the number of one master, to use no other. */
export async function readPptxTemplate(bytes: Buffer, name: string, chosen?: number): Promise<LoadedTemplate> {
  const file = await OfficePackage.open(bytes)
  const presentation = await openPresentation(file)
  const masters = await openAll(file, presentation.masters)
  const parts = await readParts(file, presentation, masters, chosen)
  return {
    name,
    bytes,
    parts,
    masters: await namesOf(file, masters),
    colors: mainColors(parts),
    fonts: typefacesIn(parts),
  }
}

async function readParts(
  file: OfficePackage,
  presentation: Presentation,
  masters: OpenPart[],
  chosen: number | undefined,
): Promise<TemplateParts> {
  const [master = masters[0]] = chosen ? masters.slice(chosen - 1) : []
  if (!master) throw new Error('its slide master is empty')
  const isOf =
    ({ links }: OpenPart) =>
    ({ layout }: { layout: string }) =>
      links.some(({ part }) => part === layout)
  const slides = (await readSlides(file, presentation)).filter(slide => !chosen || isOf(master)(slide))
  const first = await readDesign(file, master)
  const others: TemplateDesign[] = []
  for (const other of masters)
    if (other !== master && slides.some(isOf(other))) others.push(await readDesign(file, other))
  const sheets = [first, ...others].flatMap(({ master, layouts }) => [master, ...layouts])
  const media = await picturesOf(file, [...sheets, ...slides])
  const asShown = <Part extends TemplatePart>(part: Part) => withDrawn(part, media)
  const shown = (design: TemplateDesign) => ({
    ...design,
    master: asShown(design.master),
    layouts: design.layouts.map(asShown),
  })
  return {
    size: presentation.size,
    ...shown(first),
    others: others.map(shown),
    slides: slides.map(slide => asShown(sharing(media)(slide))),
    media,
  }
}

async function readSlides(file: OfficePackage, presentation: Presentation): Promise<TemplateParts['slides']> {
  const opened = await openAll(file, inListedOrder(presentation, 'slide', 'p:sldId').slice(0, mostSlides))
  const visible = opened.filter(({ xml }) => !/<p:sld\s[^<>]*\bshow="(?:0|false)"/.test(xml))
  // Hidden ones hold what a talk left out, unless they are all there is.
  const slides = (visible.length > 0 ? visible : opened).map(async slide => ({
    ...templatePart({ ...slide, xml: asInherited(withoutLaidAside(slide.xml, presentation.size), presentation) }),
    layout: partOfKind(slide.links, 'slideLayout') ?? '',
    charts: await chartsOf(file, slide),
  }))
  return Promise.all(slides)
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

async function openAll(file: OfficePackage, parts: string[]): Promise<OpenPart[]> {
  const opened: OpenPart[] = []
  for (const part of parts) opened.push(await openWithObjectPictures(file, part))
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
