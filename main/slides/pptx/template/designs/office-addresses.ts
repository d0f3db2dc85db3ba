import { isPerson } from '../../../../../shared/slides/names'
import { isOfOneDay } from '../../../../../shared/slides/old-talk'
import type { Leaf } from './leaves'
import { isOfOneSize } from './ornaments'

/** "3081 Rotterdam", "81-350 Gdynia", "York YO1 7HH" */
const postcode =
  /(^|\n|, |〒)(\p{Lu}{1,2}-)?(\d{4,7}|\d{2}-\d{3}|\d{3}-\d{4}) \p{L}|\p{L},? (\d{5,7}|\d{5}-\d{4}|\p{Lu}{1,2}\d[\p{Lu}\d]? \d\p{Lu}{2}|\p{Lu}\d\p{Lu} \d\p{Lu}\d)(\n|$)/u

/**
 * Where a company is, each place in a field of its own beside the others. This is as true in its next talk, unless it tells
 * whom to ask there.
 */
export function officeAddresses(leaves: Leaf[]): Leaf[] {
  const fields = leaves.filter(
    ({ kind, isPlaced, lines }) =>
      kind === 'words' && !isPlaced && !lines.includes('@') && !isOfOneDay(lines) && postcode.test(lines),
  )
  const offices = fields.filter(one => fields.some(other => other !== one && isOfOneSize(one, other)))
  const [heads, others] = [
    offices.map(({ lines }) => linesOf(lines)[0] ?? ''),
    offices.flatMap(({ lines }) => linesOf(lines).slice(1)),
  ]
  // "New York" may be a person, too.
  return heads.filter(isPerson).length > heads.length / 2 || others.some(isPerson) ? [] : offices
}

const linesOf = (lines: string) => lines.split('\n')
