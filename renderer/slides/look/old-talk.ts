import type { DeckSpec } from '../../../shared/slides/deck'
import type { LayoutResult } from '../../../shared/slides/elements'
import { namesHouse } from '../../../shared/slides/names'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { runsText } from '../../../shared/slides/paragraphs'
import type { TemplateParts } from '../../../shared/slides/template'
import { attribute, child, children, descendants, placeholderMark, rootOfSlide } from '../template/nodes'
import { isOfOneTalk, namesTalk } from '../template/old-slides/words/old-words'
import { tellingOf } from './looked'

/** Wherever a template has it, no new slide names the talk that was given with it. */
export function tellOfOldTalk(laid: LayoutResult, deck: DeckSpec, template: TemplateParts): void {
  const old = titleOf(template)
  if (!old || namesTalk(JSON.stringify(deck), old)) return
  for (const [i, { els }] of laid.slides.entries()) {
    const texts = els.flatMap(one => (one.t === 'text' ? one.paras.map(({ runs }) => runsText(runs)).join(' ') : []))
    if (texts.some(text => namesTalk(text, old)))
      tellingOf(laid, deck, i).tell(
        `it names the template's old talk, "${old}" — give the deck a footer, or choose another design`,
      )
  }
}

/** One or two words may be the house's name, and a template without a talk says there what to write. */
function titleOf({ slides: [cover] }: TemplateParts): string | undefined {
  const shapes = children(child(cover && rootOfSlide(cover), 'cSld', 'spTree'), 'sp')
  const title = shapes.find(shape => titleTypes.includes(attribute(placeholderMark(shape), 'type') ?? ''))
  const texts = title ? descendants(title, 't').map(({ textContent }) => textContent?.trim()) : []
  const said = texts.join(' ').trim()
  return said.split(' ').length > 2 && !namesHouse(said) && !isOfOneTalk(said) ? said : undefined
}
