/*
 * Gathers sentences about things on new slides that came from the template and may belong to an
 * older talk: marks of parts, a document number, the footer and pictures. It compares the laid
 * slides with what the deck's spec asked for, since only what was not asked for needs a word. Each
 * source gives nothing when it has nothing to tell, so the list may be empty, and nothing that is
 * passed in gets changed.
 */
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
    ...keptPictures(laid, deck, template),
  ].flatMap(note => note || [])
}

/**
 * Speaks up only when the deck gives no footer, and the template's is neither secret nor a name of
 * the house, and it really stands on a new slide.
 */
function footer(laid: readonly LaidSlide[], deck: DeckSpec, { parts }: LoadedTemplate): string[] {
  const said = deck.footer ? '' : usualFooter(parts)
  if (!said || isSecret(said) || namesHouse(said) || parts.houseNames?.includes(said)) return []
  // A whole paragraph has to equal the footer, with its runs put together and made one line; a
  // longer text that merely contains it doesn't count.
  const isShown = laid.some(({ els }) =>
    els.some(one => one.t === 'text' && one.paras.some(({ runs }) => oneLine(runsText(runs)) === said)),
  )
  return isShown
    ? [
        `the slides say ${JSON.stringify(said)} at their foot, as the template's do: give a footer if that isn't the house's own`,
      ]
    : []
}

/** Nobody but the model knows whether the new talk is about what they show. */
function keptPictures(laid: readonly LaidSlide[], { slides }: DeckSpec, { parts, pictures }: LoadedTemplate): string[] {
  const { designs = [] } = parts
  // For a picture named more than once the later entry wins: what a design shows, then a place's
  // prompt, then what was told. Entries without a name are dropped before the Map is built, so
  // they can't wipe out an earlier name.
  const said = new Map(
    [
      ...pictures.told.map(({ part, onCover, thing }) => [part, onCover ?? thing] as const),
      ...designs.flatMap(({ places }) => places.map(({ housePicture, prompt }) => [housePicture, prompt] as const)),
      ...designs.flatMap(({ shows = [] }) => shows.map(one => [one.picture, one.said] as const)),
    ].filter(([, what]) => what),
  )
  // By these, the model can leave one out that has no place.
  const numberOf = (picture: string) => {
    // The number is the position in the whole list, counted from 1, with pictures that have no
    // `where` included: the first gets "-p1".
    const at = pictures.told.findIndex(({ part, where }) => where && part === picture)
    return at < 0 ? '' : ` (without it: "-p${at + 1}" after the template's id)`
  }
  const kept = slides.flatMap((slide, i) => {
    // An address that occurs anywhere in the slide's spec was asked for, so it isn't reported as
    // kept.
    const own = JSON.stringify(slide)
    const stay = laid[i]?.els.flatMap(one =>
      one.t === 'image' && !own.includes(one.src) ? one.src.replace(/^tpl:/, '') : [],
    )
    // A picture without a known name, such as a logo, is passed over.
    const names = stay?.flatMap(picture => {
      const what = said.get(picture)
      return what ? JSON.stringify(what) + numberOf(picture) : []
    })
    const design = designs.find(({ name }) => slide.layout === 'design' && name === slide.design)
    const drawn = design?.onlyFor === 'drawings' ? ['the drawings at the parts'] : []
    // A picture that is on the slide twice is named once. If nothing was laid out at this index,
    // `names` is undefined and the Set is simply empty.
    const all = [...new Set(names), ...drawn]
    return all.length > 0 ? `${all.join(', ')} on slide ${i + 1}` : []
  })
  return kept.length > 0
    ? [
        `the template's own pictures stay: ${kept.join(', ')}. Where one shows a place, a product or people that this talk isn't about, choose another design, or show your own there: in the design's place for it, or as html over it`,
      ]
    : []
}
