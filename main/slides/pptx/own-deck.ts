/** Changes in a PowerPoint file of the user's own, which keep all else as it is. */
import { firstFree } from '../../../shared/basics/first-free'
import type { Relationship } from '../../../shared/office/relationships'
import { el, elementPattern, namespaces } from '../../../shared/office/write-xml'
import { attributeOf } from '../../../shared/office/xml'
import { languagesIn } from '../../../shared/slides/language'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { type OfficePackage, relationship } from '../../shell/disk/office-package'
import { notesMasterOf, putNotesSlide } from './package/notes'
import { openPart, partOfKind } from './template/presentation'

export { asInherited, pageSizeOf } from './template/presentation'

/** Puts the slides in another order, some of them as copies. The others are taken out. Answers the parts as they are now. */
export async function arrangeSlides(
  file: OfficePackage,
  order: readonly { part: string; isCopy: boolean }[],
): Promise<string[]> {
  const slides: string[] = []
  for (const { part, isCopy } of order) slides.push(isCopy ? await copyPart(file, part) : part)
  const old = (await openMain(file)).links.filter(({ kind }) => kind === 'slide').map(({ part }) => part)
  const gone = old.filter(slide => !slides.includes(slide))
  if (gone.length > 0) await deleteSlides(file, gone)

  const { part, xml, links } = await openMain(file)
  const entries = Array.from(xml.matchAll(elementPattern('p:sldId')), ([entry, , attributes = '']) => ({
    entry,
    id: Number(attributeOf(attributes, 'id')),
    slide: links.find(({ id }) => id === attributeOf(attributes, 'r:id'))?.part,
  }))
  const taken = new Set(entries.map(({ id }) => id))
  let id = 256
  const all: Relationship[] = [...links]
  const listed = slides.map(slide => {
    const known = entries.find(entry => entry.slide === slide)
    if (known) return known
    const link = relationship(freeId(all), 'slide', part, slide)
    all.push(link)
    while (taken.has(id)) id++
    taken.add(id)
    return { id, entry: el('p:sldId', { id, 'xmlns:r': namespaces.r, 'r:id': link.id }) }
  })
  const list = el('p:sldIdLst', {}, ...listed.map(({ entry }) => entry))
  const sorted = xml.replace(elementPattern('p:sldIdLst'), () => list)
  const ids = listed.map(({ id }) => id)
  file.putXml(part, withSections(sorted, ids), undefined, all)
  if (gone.length > 0) await file.dropOrphans() // their pictures
  return slides
}

/** Writes notes for a slide that has no place for them yet. */
export async function addNotes(file: OfficePackage, slide: string, notes: string): Promise<void> {
  const links = await file.linksOf(slide)
  const own = partOfKind(links, 'notesSlide')
  const part = own ?? freePart(file, 'ppt/notesSlides/notesSlide.xml')
  const { part: main } = await openMain(file)
  const master = await notesMasterOf(file, main, pickDeckTheme({}))
  putNotesSlide(file, part, { notes, slide, master }, languagesIn([{ els: [], notes }]))
  if (!own) file.setRelationships(slide, [...links, relationship(freeId(links), 'notesSlide', slide, part)])
}

const openMain = async (file: OfficePackage) =>
  openPart(file, partOfKind(await file.linksOf(''), 'officeDocument') ?? 'ppt/presentation.xml')

const freeId = (links: readonly Relationship[]) =>
  firstFree(
    ending => `rIdTavrin${ending}`,
    id => links.some(link => link.id === id),
  )

const freePart = (file: OfficePackage, part: string) =>
  firstFree(
    ending => part.replace(/(?=\.\w+$)/, ending),
    name => file.has(name),
  )

/** What several slides can show at once. Other things, such as a chart, belong to one. */
const common = /^(?:slide|slideLayout|image|audio|video|media|font|hyperlink)$/

/** The copy lies in the same folder, so that paths from there hold. */
async function copyPart(file: OfficePackage, part: string, copies = new Map<string, string>()): Promise<string> {
  const copy = freePart(file, part)
  copies.set(part, copy)
  file.copy(part, copy)
  const links: Relationship[] = []
  for (const link of await file.linksOf(part)) {
    if (/^(?:notesSlide|comments)$/.test(link.kind)) continue
    const isCommon = link.external || common.test(link.kind) || !file.has(link.part)
    const other = isCommon ? '' : (copies.get(link.part) ?? (await copyPart(file, link.part, copies)))
    links.push(other ? relationship(link.id, link.type, copy, other) : link)
  }
  if (links.length > 0) file.setRelationships(copy, links)
  return copy
}

/** Notes of the slides go with them, and so do links to them. */
async function deleteSlides(file: OfficePackage, slides: readonly string[]): Promise<void> {
  for (const slide of slides) {
    for (const { kind, part } of await file.linksOf(slide)) if (kind === 'notesSlide') file.delete(part)
    file.delete(slide)
  }
  for (const part of file.names) {
    const links = await file.linksOf(part)
    const dead = links.filter(link => slides.includes(link.part))
    if (dead.length === 0) continue
    const isDead = (attributes: string) => dead.some(({ id }) => id === attributeOf(attributes, 'r:id'))
    const xml = (await file.text(part)).replace(slideReference, (all, _, attributes) => (isDead(attributes) ? '' : all))
    const left = links.filter(link => !dead.includes(link))
    file.putXml(part, xml, undefined, left)
  }
}

/** A click or hover that jumps, or a slide in the list of a view. The same name, with more in it, is a whole slide. */
const slideReference = elementPattern('a:hlink(?:Click|Hover|MouseOver)|p:sld(?=[^<>]*/>)')

const sectionPattern = elementPattern('p14:section')

/** A slide that is new or has been moved belongs to the section of the one before it. */
function withSections(xml: string, slides: readonly number[]): string {
  const sections = Array.from(xml.matchAll(sectionPattern), ([section]) =>
    Array.from(section.matchAll(/<p14:sldId\s[^<>]*?\bid="(\d+)"/g), ([, id]) => Number(id)),
  )
  const own = slides.map(id => sections.findIndex(section => section.includes(id)))
  let last = 0
  const places = own.map((section, i) => {
    const next = own.slice(i + 1).find(one => one >= 0) ?? section
    if (section >= last && section <= next) last = section
    return last
  })
  let number = 0
  return xml.replace(sectionPattern, section => {
    const listed = slides.filter((_, i) => places[i] === number).map(id => el('p14:sldId', { id }))
    number++
    return section.replace(elementPattern('p14:sldIdLst'), () => el('p14:sldIdLst', {}, ...listed))
  })
}
