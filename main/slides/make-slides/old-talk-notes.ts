import { oneLine } from '../../../shared/basics/values'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { LaidSlide } from '../../../shared/slides/elements'
import { namesHouse } from '../../../shared/slides/names'
import { isSecret } from '../../../shared/slides/old-talk'
import { runsText } from '../../../shared/slides/paragraphs'
import { type LoadedTemplate, usualFooter } from '../pptx'

/** What new slides have of the talk that was given with their template, as far as nobody but the user can tell. */
export function keptOfOldTalk(laid: readonly LaidSlide[], deck: DeckSpec, template: LoadedTemplate): string[] {
  const { marksOfParts: marks, documentNumber: number } = template
  return [
    marks &&
      `the template's own slides show to which part of the talk they belong (${JSON.stringify(marks)}, one of them in colour), and the new ones don't: tell the user, who can copy that in PowerPoint`,
    number &&
      `the template has ${JSON.stringify(number)} on its slides: if that is the number of one old document, tell the user, who can change it in PowerPoint's slide master`,
    ...footer(laid, deck, template),
    ...cover(deck, template),
  ].flatMap(note => note || [])
}

function footer(laid: readonly LaidSlide[], deck: DeckSpec, { parts }: LoadedTemplate): string[] {
  const said = deck.footer ? '' : usualFooter(parts)
  if (!said || isSecret(said) || namesHouse(said) || parts.houseNames?.includes(said)) return []
  const isShown = laid.some(({ els }) =>
    els.some(one => one.t === 'text' && one.paras.some(({ runs }) => oneLine(runsText(runs)) === said)),
  )
  return isShown
    ? [
        `the slides say ${JSON.stringify(said)} at their foot, as the template's do: give a footer if that isn't the house's own`,
      ]
    : []
}

/** What the cover shows may be of the old talk. */
function cover({ slides: [first] }: DeckSpec, { parts, pictures, gone }: LoadedTemplate): string[] {
  if (first?.layout !== 'design') return []
  const design = parts.designs?.find(({ name }) => name === first.design)
  if (!design?.slide || design.slide !== parts.slides[0]?.part) return []
  return pictures.told.flatMap(({ part, onCover }, i) =>
    onCover && !gone.includes(part)
      ? `slide 1 shows the template's picture ${JSON.stringify(onCover)}: if that is one place or project which this talk isn't about, add "-p${i + 1}" to the template's id and show another picture there`
      : [],
  )
}
