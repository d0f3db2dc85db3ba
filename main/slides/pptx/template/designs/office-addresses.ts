import { isPerson } from '../../../../../shared/slides/names'
import { isOfOneDay } from '../../../../../shared/slides/old-talk'
import type { Leaf } from './leaves'
import { isOfOneSize } from './ornaments'

/** "Barn Road 12" or "12 Barn Road" */
const street = /\p{L}\.? \d{1,4}\p{L}?$|^\d{1,5} \p{L}/u
/** "3081 Rotterdam", "81-350 Gdynia", "York YO1 7HH" */
const postcode =
  /^〒?(\p{Lu}{1,2}-)?(\d{4,7}|\d{2}-\d{3}|\d{3}-\d{4}) \p{L}|\p{L} (\d{5,7}|\d{5}-\d{4}|\p{Lu}{1,2}\d[\p{Lu}\d]? \d\p{Lu}{2}|\p{Lu}\d\p{Lu} \d\p{Lu}\d)$/u
const year = /^(19|20)\d\d /

/**
 * Where a company is, each place in a field of its own beside the others. This is as true in its next talk, unless it tells
 * whom to ask there.
 */
export function officeAddresses(leaves: Leaf[]): Leaf[] {
  const fields = leaves.flatMap(leaf => {
    const { kind, isPlaced, lines } = leaf
    const parts = lines.split(/\n|, /)
    const at = parts.findLastIndex(part => postcode.test(part))
    const isAddress = parts.slice(0, Math.max(0, at)).some(part => street.test(part))
    const isKnown = kind === 'words' && !isPlaced && !lines.includes('@') && !isOfOneDay(lines)
    return isKnown && isAddress ? { leaf, parts, code: parts[at] ?? '' } : []
  })
  const offices = fields.filter(one => fields.some(other => other !== one && isOfOneSize(one.leaf, other.leaf)))
  const [heads, others] = [
    offices.flatMap(({ parts }) => parts.slice(0, 1)),
    offices.flatMap(({ parts }) => parts.filter(part => part !== parts[0])),
  ]
  // "New York" may be a person, too, and some postcodes look like years, but not all.
  const tellsOfOthers = heads.filter(isPerson).length > heads.length / 2 || others.some(isPerson)
  return tellsOfOthers || offices.every(({ code }) => year.test(code)) ? [] : offices.map(({ leaf }) => leaf)
}
