import type { Relationship } from '../../../../shared/office/relationships'
import { el, elementPattern, namespaces } from '../../../../shared/office/write-xml'
import { pageLike } from '../../../../shared/slides/template'
import type { DeckWriteInput } from '../deck-write-input'
import { notesMasterOf, notesOf } from '../package/notes'
import { type Link, OfficePackage, relationship } from '../package/office-package'
import { putProperties } from '../package/properties'
import { emuPerPoint } from '../slide/units'
import { slideList, writeSlides } from '../slide/write-slides'
import { copyTemplateSlide } from './copy-slide'
import { forgetPast } from './forget-past'
import { inListedOrder, openPart, openPresentation, type Presentation } from './presentation'
import { renewFeet } from './renew-feet'

/** The user's own file, with its theme, masters and layouts, in which the deck's slides take the place of its own. */
export async function writeDeckIntoTemplate(input: DeckWriteInput, template: Buffer): Promise<OfficePackage> {
  const file = await OfficePackage.open(template)
  const presentation = await openPresentation(file)
  const copies = new Map(Object.entries(input.copies ?? {}))
  const links = new Map<string, Link[]>()
  for (const { slide } of copies.values()) links.set(slide, await file.linksOf(slide))
  for (const { kind, part } of presentation.links) if (kind === 'slide') file.delete(part)
  for (const name of file.names) if (/^ppt\/(slides|notesSlides|comments)\//i.test(name)) file.delete(name)
  await forgetPast(file, presentation.part)

  const notes = input.slides.filter(notesOf).length
  const [firstLayout = 'ppt/slideLayouts/slideLayout1.xml'] = inListedOrder(
    await openPart(file, presentation.masters[0] ?? ''),
    'slideLayout',
    'p:sldLayoutId',
  )
  const slides = await writeSlides(file, input, {
    emuScale: presentation.size.cx / (pageLike(presentation.size).w * emuPerPoint),
    layout: ({ part }) => (part && file.has(part) ? part : firstLayout),
    notesMaster: notes > 0 ? await notesMasterOf(file, presentation.part, input.theme) : '',
    prefix: 'tavrin_',
    look({ copy: id = '' }, relate, mediaPart) {
      const copy = copies.get(id)
      return copy && copyTemplateSlide(copy, links, relate, mediaPart)
    },
  })
  await renewFeet(file, input)
  await putPresentation(file, presentation, slides)

  const kept: Relationship[] = (await file.linksOf('')).filter(({ kind }) => kind === 'officeDocument')
  if (kept.length === 0) kept.push(relationship('rIdTavrin', 'officeDocument', '', presentation.part))
  putProperties(file, { ...input, slides: slides.length, notes }, kept, ['rIdTavrinCore', 'rIdTavrinApp'])
  // With the old slides go their pictures and videos, and the workbooks behind their charts.
  await file.dropOrphans()
  return file
}

async function putPresentation(file: OfficePackage, { part }: Presentation, parts: string[]): Promise<void> {
  const { xml, links } = await openPart(file, part)
  const slides = parts.map((slide, i) => relationship(`rIdTavrin${i + 1}`, 'slide', part, slide))
  // Some programs declare this prefix on each element that uses it, and not on the root.
  const list = el('p:sldIdLst', { 'xmlns:r': namespaces.r }, slideList(slides))
  const rest = xml.replace(elementPattern('p:sldIdLst'), '')
  const at = rest.search(/<p:(?:sldSz|notesSz)\b|<\/p:presentation>/)
  if (at < 0) throw new Error("the template is written in a form that can't be added to")
  // The type makes a presentation of a .potx.
  file.putXml(part, rest.slice(0, at) + list + rest.slice(at), 'presentationml.presentation.main+xml', [
    ...links,
    ...slides,
  ])
}
