import type { NamedDesign, TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { leavesInPlace } from './own-ends'
import { designsOn } from './slide-designs'

const quoted = /^["\p{Pi}„「『][\s\S]{12,}["\p{Pi}\p{Pf}」』][.。]?$/u

const longestSpeaker = 100

/** The slide on which a company's people show what somebody said: nothing but these words, and below them who that was. */
export function readOwnQuote(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): NamedDesign[] {
  const read = slides.map(slide => ({ slide, leaves: leavesInPlace(slide, sheets).leaves }))
  const found = designsOn(read, size, sheets, slides.length - 1).find(({ slide, places }) => {
    const [said, speaker, ...more] = places
    const leaves = read.find(one => one.slide.part === slide)?.leaves ?? []
    const [above, below] = [said, speaker].map(place => leaves[place?.order ?? -1])
    return (
      !!above &&
      !!below &&
      more.length === 0 &&
      quoted.test(above.words) &&
      below.kind === 'words' &&
      below.words.length <= longestSpeaker &&
      !quoted.test(below.words) &&
      below.size < above.size &&
      below.box.y > above.box.y
    )
  })
  if (!found) return []
  const places = found.places.map(place => ({ ...place, kind: 'text' as const }))
  return [{ ...found, places, name: `${found.name}, a quote`, isForQuotes: true, isUntold: true }]
}
