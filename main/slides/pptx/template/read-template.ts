/*
 * Turns the bytes of a PowerPoint file into the parts of a template: its designs, slides and
 * pictures. The presentation is opened first and gives the order of masters and slides; each
 * master then brings its theme and layouts. Pictures are gathered last, from the links of all
 * these parts, and slides are pointed at one copy of each. Parts are read one after the other.
 */
import { fileExt, pictureTypes } from '../../../../shared/basics/file-types'
import { lookUp } from '../../../../shared/basics/look-up'
import type { TemplateDesign, TemplatePart, TemplateParts } from '../../../../shared/slides/template'
import { OfficePackage } from '../package/office-package'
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
  withoutLaidAside,
} from './presentation'

/** A PowerPoint file that the user sent: for the model to be told of, the slides window to draw and the writer to fill. */
export interface LoadedTemplate {
  name: string
  bytes: Buffer
  parts: TemplateParts
}

/** What is missing inside an otherwise good file is left out. */
export async function readPptxTemplate(bytes: Buffer, name: string): Promise<LoadedTemplate> {
  const file = await OfficePackage.open(bytes)
  // A file without a presentation or a master throws here, before slides and layouts are read.
  return { name, bytes, parts: await readParts(file, await openPresentation(file)) }
}

async function readParts(file: OfficePackage, presentation: Presentation): Promise<TemplateParts> {
  // openAll drops masters without text, so the first that has some becomes the main design.
  const [master, ...further] = await openAll(file, presentation.masters)
  if (!master) throw new Error('its slide master is empty')
  const slides = await readSlides(file, presentation)
  const first = await readDesign(file, master)
  const others: TemplateDesign[] = []
  for (const other of further) others.push(await readDesign(file, other))
  const sheets = [first, ...others].flatMap(({ master, layouts }) => [master, ...layouts])
  const media = await picturesOf(file, [...sheets, ...slides])
  // The first design lies at the top level, further ones in others. Copies of a picture stay in
  // media, as masters and layouts still lead to theirs.
  return { size: presentation.size, ...first, others, slides: slides.map(sharing(media)), media }
}

async function readSlides(file: OfficePackage, presentation: Presentation): Promise<TemplateParts['slides']> {
  // Numbers count in this whole list, hidden slides included: if the second of three is hidden,
  // the others are 1 and 3.
  const order = inListedOrder(presentation, 'slide', 'p:sldId')
  // The cut comes before hidden slides are dropped, so a long file may give fewer than mostSlides.
  const opened = await openAll(file, order.slice(0, mostSlides))
  const visible = opened.filter(({ xml }) => !/<p:sld\s[^<>]*\bshow="(?:0|false)"/.test(xml))
  // Hidden ones hold what a talk left out, unless they are all there is.
  return (visible.length > 0 ? visible : opened).map(slide => ({
    ...templatePart({ ...slide, xml: asInherited(withoutLaidAside(slide.xml, presentation.size), presentation) }),
    layout: partOfKind(slide.links, 'slideLayout') ?? '',
    number: order.indexOf(slide.part) + 1,
  }))
}

/** Some programs store a logo anew for each slide that shows it: here all show the first. */
function sharing(media: TemplateParts['media']): <Slide extends TemplatePart>(slide: Slide) => Slide {
  // Later entries overwrite earlier ones in a Map, so the list is turned round to let the first
  // win. If a and c hold the same picture, c is stored, then a, and links to c lead to a. Parts
  // that aren't in media keep their path.
  const pictures = Object.entries(media).toReversed()
  const firsts = new Map(pictures.map(([part, url]) => [url, part]))
  const firstOf = (part: string) => firsts.get(media[part] ?? '') ?? part
  return slide => ({
    ...slide,
    rels: Object.fromEntries(Object.entries(slide.rels).map(([id, part]) => [id, firstOf(part)])),
  })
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
  for (const part of parts) opened.push(await openPart(file, part))
  // A listed part without text is left out here, be it a master, a layout or a slide.
  return opened.filter(({ xml }) => xml)
}

/**
 * Links out of the file are dropped, because picturesOf takes what is in rels for parts to read.
 */
function templatePart({ part, xml, links }: OpenPart): TemplatePart {
  return {
    part,
    xml: cleaned(xml),
    rels: Object.fromEntries(links.filter(link => !link.external).map(({ id, part }) => [id, part])),
  }
}

async function picturesOf(file: OfficePackage, parts: TemplatePart[]): Promise<TemplateParts['media']> {
  const media: TemplateParts['media'] = {}
  // The set has a logo read once, however many parts show it. Layouts and themes are linked as
  // well, and their file endings sort them out.
  for (const part of new Set(parts.flatMap(({ rels }) => Object.values(rels)))) {
    const type = lookUp(pictureTypes, fileExt(part))
    const picture = type && (await file.picture(part))
    if (picture?.length) media[part] = `data:${type};base64,${Buffer.from(picture).toString('base64')}`
  }
  return media
}
