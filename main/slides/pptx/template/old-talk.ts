import { oneLine } from '../../../../shared/basics/values'
import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities, wordsOfRuns } from '../../../../shared/office/xml'
import { namesHouse, namesSpeaker, namesUndertaking } from '../../../../shared/slides/names'
import { isDescribedAsStamp, namesCustomerLogo } from '../../../../shared/slides/old-pictures'
import { isFounding, isOfOneDay, isStamp, namesListener } from '../../../../shared/slides/old-talk'
import { countsPages, type TalkLines, tellsOfTalk, withTalkLines } from '../../../../shared/slides/talk-lines'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { inListedOrder, openPart, type Presentation, tagsOf } from './presentation'

const shapes = elementPattern('p:sp')
const pictures = elementPattern('p:pic')
const said = elementPattern('a:r|a:fld|a:br')
const isPlace = (shape: string) => /<p:ph\b/.test(shape)

/**
 * Some write the title of their talk on the master itself, so that it stands on every slide, or its day and place. Programs
 * have no other way to stamp each slide as a draft. `keepsFeet`: a meeting that stands there with the page number or with
 * who speaks stays, to tell where a new deck has its own. `talk`: what becomes of such lines.
 */
export async function forgetOldTalk(
  file: OfficePackage,
  presentation: Presentation,
  { keepsFeet = false, talk }: { keepsFeet?: boolean; talk?: TalkLines } = {},
): Promise<void> {
  const [first] = inListedOrder(presentation, 'slide', 'p:sldId')
  const title = first && titleOn(await file.text(first))
  const isOfTalk = (shape: string, sheet: string) => {
    if ((keepsFeet || talk) && tellsOfTalk(shape, sheet)) return false
    const words = isPlace(shape) ? '' : wordsIn(shape)
    const isOfMeeting = isOfOneDay(words) && !isFounding(words, sheet) && !(keepsFeet && countsPages(shape))
    if (!words || words === title || isOfMeeting) return !!words
    return (
      namesListener(words) || namesUndertaking(words) || namesSpeaker(words, []) || (isAslant(shape) && isStamp(words))
    )
  }
  const printed = presentation.links.flatMap(({ kind, part }) => (/^(notes|handout)Master$/.test(kind) ? part : []))
  for (const master of [...presentation.masters, ...printed])
    for (const part of [master, ...inListedOrder(await openPart(file, master), 'slideLayout', 'p:sldLayoutId')]) {
      const xml = await file.text(part)
      const rest = xml
        .replace(shapes, shape => (isOfTalk(shape, xml) ? shape.replace(said, withoutWords) : shape))
        .replace(pictures, picture => (isOfOthers(picture) ? '' : picture))
      const renewed = talk ? withTalkLines(rest, talk) : rest
      if (renewed !== xml) file.putXml(part, renewed)
    }
}

/** How they looked tells what a new line there looks like. */
const withoutWords = (run: string) => (/^<a:r\b/.test(run) ? run.replace(/(?<=<a:t>)[^<]*/, '') : '')

/** A stamp, or the logo of whom the talk was made for. */
function isOfOthers(picture: string): boolean {
  const [said = ''] = tagsOf(picture, 'p:cNvPr', 1).map(decodeEntities)
  return isDescribedAsStamp(said) || namesCustomerLogo(said)
}

const isAslant = (shape: string) => Number(/<a:xfrm\b[^<>]*\srot="(-?\d+)"/.exec(shape)?.[1] ?? 0) % 5_400_000 !== 0

/** A single word may be the house's name. */
function titleOn(cover: string): string | undefined {
  const found = [...cover.matchAll(shapes)]
    .map(([shape]) => ({ shape, words: wordsIn(shape) }))
    .filter(one => one.words)
  const own = found.find(({ shape }) => /<p:ph\b[^<>]*\stype="(?:ctrTitle|title)"/.test(shape))
  const [largest] = found.toSorted((one, other) => sizeIn(other.shape) - sizeIn(one.shape))
  const { words = '' } = own ?? largest ?? {}
  return words.includes(' ') && !namesHouse(words) ? words : undefined
}

const sizeIn = (shape: string) =>
  Math.max(0, ...tagsOf(shape, 'a:rPr').map(attributes => Number(attributeOf(attributes, 'sz')) || 0))

const wordsIn = (shape: string) => oneLine(wordsOfRuns(shape).join(''))
