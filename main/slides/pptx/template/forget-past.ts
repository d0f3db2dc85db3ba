// An old deck that serves as a template knows more than what it shows: who wrote it, where it was sent, what was in it
// before. The new one goes to other people, so only what belongs to the look comes along.
import { elementPattern } from '../../../../shared/office/write-xml'
import type { Link, OfficePackage } from '../package/office-package'
import { cleaned, graphicFrame, openPart, picture } from './presentation'

const ofLook =
  /^(?:slideMaster|slideLayout|notesMaster|handoutMaster|theme|themeOverride|image|font|presProps|viewProps|tableStyles)$/

/** Links to addresses, macros, tags and the like stay behind, and so does what only they lead to. */
export const belongsToLook = ({ kind, external }: Link) => ofLook.test(kind) && !external

/** Cleans a part of the look, and all further ones that it leads to. */
export async function forgetPast(file: OfficePackage, part: string, seen = new Set<string>()): Promise<void> {
  if (seen.has(part) || !/\.xml$/i.test(part) || !file.has(part)) return
  seen.add(part)
  const { xml, links } = await openPart(file, part)
  const kept: Link[] = []
  for (const link of links) if (belongsToLook(link) && !(await isLeftover(file, link))) kept.push(link)
  const plain = withoutPast(cleaned(xml), links, kept)
  // A picture that nothing shows any more may be of the old talk.
  const used = kept.filter(({ kind, id }) => kind !== 'image' || plain.includes(`"${id}"`))
  file.putXml(part, plain)
  if (links.length > 0) file.setRelationships(part, used)
  for (const link of used) await forgetPast(file, link.part, seen)
}

/** A typeface of which only the letters of the old words were saved. The new ones would lack theirs. */
async function isLeftover(file: OfficePackage, { kind, part }: Link): Promise<boolean> {
  const font = kind === 'font' ? await file.picture(part) : undefined
  return !!font && font.length > 12 && ((font[12] ?? 0) & 1) === 1
}

/** Guides, a picture's drawing and its sharpness, and whether it only decorates. */
const knownExtensions =
  /"\{(?:27BBF7A9-308A-43DC-89C8-2F10F3537804|DCECCB84-F9BA-43D5-87BE-67443E8EF086|2D200454-40CA-4A62-9FC3-DE9A4176ACB9|EFAFB233-063F-42B5-8137-9DF3F51BA10A|96DAC541-7B7A-43D3-8B79-37D633B846F1|28A0092B-C50C-407E-A947-70E740481C1C|C183D7F6-B498-43B3-948B-1728B52AA6E4)\}"/i

const extension = elementPattern('a:ext|p:ext', String.raw`[^<>]*?\suri=`)
/** Passwords, names of shows, sounds. */
const unwanted = elementPattern('p:modifyVerifier|p:custShowLst|p:custShow|p:sndAc|p:photoAlbum')
const reference = /<([\w:]+)(?=\s)[^<>]*?\sr:\w+="([^"]*)"[^<>]*>/g

/** A part's XML without what refers to a link that isn't kept, and without what programs note down for themselves. */
export function withoutPast(xml: string, links: readonly Link[], kept: readonly Link[]): string {
  const gone = new Set(links.flatMap(link => (kept.includes(link) ? [] : link.id)))
  const plain = withoutNotes(xml)
    // An embedded file shows as the picture that was taken of it. Tables are written in place.
    .replace(graphicFrame, shape => (shape.includes('<a:tbl>') ? shape : (shape.match(picture)?.at(-1) ?? '')))
    .replace(unwanted, '')
    .replace(/(?<=<a:blip\b[^<>]*)\sr:link="[^"]*"/g, '')
    .replace(/(?<=<p:cNvPr\b[^<>]*)\s(name|descr|title)="([^"]*)"/g, (said, which, text) =>
      fileName.test(text) ? (which === 'name' ? ' name=""' : '') : said,
    )
    .replace(/\stooltip="[^"]*"/g, '')
  const names = new Set([...plain.matchAll(reference)].flatMap(([, name = '', id = '']) => (gone.has(id) ? name : [])))
  if (names.size === 0) return plain
  return plain.replace(elementPattern([...names].join('|')), (element, _, attributes: string) =>
    [...attributes.matchAll(/\sr:\w+="([^"]*)"/g)].some(([, id = '']) => gone.has(id)) ? '' : element,
  )
}

/** What programs wrote as the name or the description of a picture: its path on somebody's disk. */
const fileName = /\\|^(?:\w+:)?\/|\.(?:png|jpe?g|gif|emf|wmf|svg|tiff?|bmp)$/i

/** Extensions may lie within others. */
function withoutNotes(xml: string): string {
  const left = xml.replace(extension, one => (knownExtensions.test(one.slice(0, one.indexOf('>'))) ? one : ''))
  return left === xml ? xml : withoutNotes(left)
}
