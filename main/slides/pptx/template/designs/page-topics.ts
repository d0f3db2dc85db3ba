import { elementPattern } from '../../../../../shared/office/write-xml'
import { wordsOfRuns } from '../../../../../shared/office/xml'
import type { TemplatePart } from '../../../../../shared/slides/template'

/**
 * Where a house has its layouts several times, for as many topics, each has the word for its own at the same place. Answers
 * these words by the paths of the layouts.
 */
export function pageTopics(layouts: Pick<TemplatePart, 'part' | 'xml'>[]): Map<string, string> {
  const said = layouts.flatMap(({ part, xml }) =>
    (xml.match(elementPattern('p:sp')) ?? []).flatMap(shape => {
      const words = shape.includes('<p:ph') ? '' : wordsOfRuns(shape).join('').trim()
      const [at] = /<a:off [^>]*><a:ext [^>]*>/.exec(shape) ?? []
      return at && /^\p{L}[\p{L}\s&-]{2,23}$/u.test(words) ? [{ part, words, at }] : []
    }),
  )
  const isTopic = ({ words, at }: (typeof said)[number]) => said.some(one => one.at === at && one.words !== words)
  return new Map(said.filter(isTopic).map(({ part, words }) => [part, words]))
}
