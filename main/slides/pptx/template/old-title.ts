/*
 * Takes the title of the talk off masters and layouts, where it would stand on new slides too. The
 * title is read from the first listed slide, then compared with the words of the shapes on each
 * master and its layouts. Both sides go through the same wordsIn, so runs and line breaks don't
 * hinder a match.
 */
import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf, decodeEntities } from '../../../../shared/office/xml'
import { namesHouse } from '../../../../shared/slides/names'
import type { OfficePackage } from '../../../shell/disk/office-package'
import { inListedOrder, openPart, type Presentation, tagsOf } from './presentation'

const shapes = elementPattern('p:sp')
const isPlace = (shape: string) => /<p:ph\b/.test(shape)

/** Some write the title of their talk on the master itself, so that it stands on every slide. */
export async function forgetOldTitle(file: OfficePackage, presentation: Presentation): Promise<void> {
  const [first] = inListedOrder(presentation, 'slide', 'p:sldId')
  const title = first && titleOn(await file.text(first))
  // Without a title to compare, nothing is read or written further.
  if (!title) return
  for (const master of presentation.masters)
    for (const part of [master, ...inListedOrder(await openPart(file, master), 'slideLayout', 'p:sldLayoutId')]) {
      const xml = await file.text(part)
      // A place stays even with these words in it, since slides inherit from it.
      const rest = xml.replace(shapes, shape => (!isPlace(shape) && wordsIn(shape) === title ? '' : shape))
      if (rest !== xml) file.putXml(part, rest)
    }
}

/** A single word may be the house's name. */
function titleOn(cover: string): string | undefined {
  const said = [...cover.matchAll(shapes)].map(([shape]) => ({ shape, words: wordsIn(shape) })).filter(one => one.words)
  const own = said.find(({ shape }) => /<p:ph\b[^<>]*\stype="(?:ctrTitle|title)"/.test(shape))
  // With sizes 1800 and 4400 the second wins; of equal ones the first on the slide, as the sort is
  // stable.
  const [largest] = said.toSorted((one, other) => sizeIn(other.shape) - sizeIn(one.shape))
  const { words = '' } = own ?? largest ?? {}
  return words.includes(' ') && !namesHouse(words) ? words : undefined
}

/**
 * A shape that states no size counts as 0.
 */
const sizeIn = (shape: string) =>
  Math.max(0, ...tagsOf(shape, 'a:rPr').map(attributes => Number(attributeOf(attributes, 'sz')) || 0))

function wordsIn(shape: string): string {
  const texts = [...shape.matchAll(/<a:t>([^<]*)<\/a:t>/g)].map(([, text = '']) => decodeEntities(text))
  return texts.join('').replace(/\s+/g, ' ').trim()
}
