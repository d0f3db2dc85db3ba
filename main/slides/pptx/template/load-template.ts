import { readFile, stat } from 'node:fs/promises'
import type { Pictures } from '../../../../desktop'
import { commonest } from '../../../../shared/basics/commonest'
import { oneLine } from '../../../../shared/basics/values'
import { elementPattern } from '../../../../shared/office/write-xml'
import { wordsOfRuns } from '../../../../shared/office/xml'
import { chroma, colorDistance } from '../../../../shared/slides/colors'
import { type Box, usualPage } from '../../../../shared/slides/elements'
import type { MainColors } from '../../../../shared/slides/main-colors'
import { isSecret } from '../../../../shared/slides/old-talk'
import { pageLike } from '../../../../shared/slides/template'
import { fieldsOn } from '../../../../shared/slides/title-block'
import { type AttachmentStore, NoProgress } from '../../../shell'
import { describeDesigns } from './designs/describe-designs'
import { inPoints, sidesOf } from './designs/places'
import { showsSpeaker } from './faces-and-codes'
import type { LoadedTemplate, TemplateChoice } from './read-template'
import { nameOfPicture } from './slide-pictures'
import { workOnTemplate } from './work-on-template'

const templateSizeLimit = 120 * 1024 ** 2
/** Every turn describes the last six that were sent, and a deck may be in another look of one. */
const mostCached = 8

/**
 * By address, the one that was needed last at the end. After "#" come the number of a master, if one was chosen, and those of pictures to leave
 * out, each after "-".
 */
const templateCache = new Map<string, Promise<LoadedTemplate>>()

interface Sources {
  attachments: Pick<AttachmentStore, 'attachmentPathOfRef'>
  window: { pictures: Pick<Pictures, 'decode' | 'lighten'> }
}

export function loadPptxTemplate(
  { ref, name }: { ref: string; name: string },
  sources: Sources,
): Promise<LoadedTemplate> {
  const cached = templateCache.get(ref)
  if (cached) {
    templateCache.delete(ref)
    templateCache.set(ref, cached)
    return cached
  }
  const [master, ...leftOut] = (ref.split('#')[1] ?? '').split('-').map(Number)
  const wanted = { name, master: master || undefined, leftOut }
  const reading = read(sources.attachments.attachmentPathOfRef(ref.replace(/#.*/, '')), wanted, sources)
  templateCache.set(ref, reading)
  // The caller is told why. One that took too long stays, or every turn would wait for it again.
  reading.catch(error => {
    if (!(error instanceof NoProgress) && templateCache.get(ref) === reading) templateCache.delete(ref)
  })
  for (const oldest of [...templateCache.keys()].slice(0, -mostCached)) templateCache.delete(oldest)
  return reading
}

async function read(
  path: string | null,
  wanted: { name: string } & TemplateChoice,
  { window }: Sources,
): Promise<LoadedTemplate> {
  if (!path) throw new Error('the file is not in this conversation')
  if ((await stat(path)).size > templateSizeLimit) throw new Error('the file is too big to be a template (over 120 MB)')
  const bytes = await readFile(path)
  const facts = await workOnTemplate('read', { bytes, ...wanted })
  const without: string[] = []
  for (const part of facts.pictures.small) {
    const [, data = ''] = facts.parts.media[part]?.split(',') ?? []
    const bytes = Buffer.from(data, 'base64')
    // A plain one of a megabyte may have pixels for a gigabyte.
    const lighter = await window.pictures.lighten(bytes, 1600, Number.POSITIVE_INFINITY)
    if (showsSpeaker(await window.pictures.decode(lighter?.bytes ?? bytes))) without.push(part)
  }
  // A row of photographs is an ornament.
  if (without.length === 0 || without.length > 3) return { ...facts, bytes }
  return { ...(await workOnTemplate('read', { bytes, ...wanted, without })), bytes }
}

/**
 * For the model: one line, and one for each of its designs. `free`: where html may stand on a page with a title, in points,
 * and the colour of its titles.
 */
export function describeTemplate(
  id: string,
  { name, parts, masters, colors, fonts, pictures, titleLetters }: LoadedTemplate,
  free: (Box & { titles?: string }) | null = null,
): string {
  const page = pageLike(parts.size)
  const isUsual = page.w === usualPage.w && page.h === usualPage.h
  const faces = joined('; ', fonts.head, fonts.body)
  const facts = joined(
    ' · ',
    isUsual
      ? '16:9'
      : `${ratioOf(parts.size)}, pages of ${page.w} × ${page.h}${page.h > page.w ? ' (upright: fill each from top to bottom, with more on fewer)' : ''}`,
    joined(
      ', ',
      colors.accent && `main colour ${colors.accent}`,
      colors.accent2 && `second ${colors.accent2}`,
      isOfItsOwn(free?.titles, colors) && `titles ${free?.titles}`,
      colors.isPlain && 'for shapes and charts (its people write in black, white and grey)',
    ),
    faces && `typefaces: ${faces}`,
    free !== null && freeText(free, parts),
    masters.length > 0 &&
      `several looks, for template: ${masters
        .slice(0, 12)
        .map(([number, look]) => `${id}#${number} "${look}"`)
        .join(', ')}`,
  )
  const designs = describeDesigns(parts.designs ?? [], parts)
  const feet = footForOwnPeople(parts)
  const numbered = pictures.told.map((one, i) => ({ ...one, id: nameOfPicture(i) }))
  const things = numbered.flatMap(({ id, thing }) => (thing ? `${id} (${JSON.stringify(thing)})` : []))
  const also = numbered.filter(({ where }) => where)
  const [last, other] = also.toReversed().map(one => one.id)
  const both = other ? `, "${id}-${other}-${last}" without both` : ''
  const fields = fieldsOn(parts.master.xml)
  const isDated = parts.slides.some(({ xml }) => xml.includes('type="dt"'))
  return [
    // Names with line breaks would write lines of their own.
    `- ${id} ${oneLine(`"${name}" — ${facts}`)}`,
    ...designs,
    designs.length === 0 && titleLetters && `  Titles stand in one line there: up to ${titleLetters} letters.`,
    parts.hasFiguresByCharts &&
      '  Beside a chart its people write the one figure that counts, with a few words on it: {layout: "chart", chart, takeaway: "**+12%** more than last year"}.',
    last &&
      `  Its slides also show ${also.map(({ id, where }) => `${id} (${where})`).join(', ')}. Leave one out only if it's of the old talk (a customer's logo, a face, a stamp, the one place or project that was about): template "${id}-${last}" is without ${last}${both}.`,
    things.length > 0 &&
      `  Its own pictures of what the company makes, for any place that takes {image}: ${things.join(', ')}. Draw none of these anew.`,
    feet &&
      `  Its slides say ${JSON.stringify(feet)} as their footer: give another one if that doesn't suit the new talk.`,
    fields.some(({ isFoot }) => isFoot) &&
      `  Each page has ${fields.map(({ label }) => JSON.stringify(label)).join(' and ')} of its talk: give footer as ${fields.length > 1 ? 'what goes there, in this order and with " | " between' : 'what goes there'}.`,
    isDated && '  Its slides show a date: give the day of the talk as date on the first slide.',
  ]
    .filter(Boolean)
    .join('\n')
}

/** Neither black, white or grey nor one of its main colours. */
const isOfItsOwn = (title = '#000000', { accent, accent2 }: MainColors) =>
  chroma(title) >= 30 && [accent, accent2].every(color => !color || colorDistance(color, title) > 30)

/** What most of its slides say there, if that keeps them in the house. */
function footForOwnPeople(parts: LoadedTemplate['parts']): string | undefined {
  const said = usualFooter(parts)
  return isSecret(said) || /\bintern(al|e|o)?\b/i.test(said) ? said : undefined
}

/** What most of its slides say in their place for a footer. */
export function usualFooter({ slides }: LoadedTemplate['parts']): string {
  const feet = slides.flatMap(({ xml }) => {
    const foot = xml.match(elementPattern('p:sp'))?.find(shape => shape.includes('type="ftr"'))
    return oneLine(wordsOfRuns(foot ?? '').join('')) || []
  })
  return commonest(feet)[0] ?? ''
}

/** Where titles stand beside the content, a page with one over it has more room. */
function freeText(free: Box, { size, designs = [] }: LoadedTemplate['parts']): string {
  const rooms = designs.flatMap(({ name, places }) =>
    places.flatMap(({ kind, box, beside }) =>
      kind === 'room' && box && !beside ? { name, box: inPoints(box, size) } : [],
    ),
  )
  const wider = rooms.filter(({ box }) => box.w > 1.2 * free.w).slice(0, 4)
  const elsewhere = wider.map(({ name, box }) => `in ${JSON.stringify(name)}: ${sidesOf(box)}`).join('; ')
  return `free for html on a page with a title: ${sidesOf(free)}${elsewhere && ` (${elsewhere})`}`
}

/** In small numbers: "4:3". */
function ratioOf({ cx, cy }: LoadedTemplate['parts']['size']): string {
  const ratio = cx / cy
  const isNear = (h: number) => Math.abs(Math.round(ratio * h) / h / ratio - 1) < 0.002
  const h = Array.from({ length: 20 }, (_, i) => i + 1).find(isNear)
  return h ? `${Math.round(ratio * h)}:${h}` : `${ratio.toFixed(2)}:1`
}

function joined(separator: string, ...texts: (string | false | undefined)[]): string {
  return texts.filter(Boolean).join(separator)
}
