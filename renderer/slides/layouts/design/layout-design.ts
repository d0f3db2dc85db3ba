import type { ColumnContent } from '../../../../shared/slides/deck'
import type { TextElement } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { type Layer, layers } from '../pieces/shapes'
import { describeElement } from '../pieces/warnings'
import { plateOf } from './feet'
import { placeVisual } from './placed-visual'
import { type PlacedWords, placeWords } from './placed-words'

/** A slide in one of the template's designs, made as people make one: each thing stands in its place, as it is there. */
export const layoutDesign: Layout<'design'> = ({ title, places = [] }, context) => {
  const { design } = context
  if (!design) return { els: [], bare: true }
  const titled = design.places[0]?.kind === 'title'
  const contents: ColumnContent[] = [...(titled ? [{ text: title ?? '' }] : []), ...places]
  const filled = design.places.flatMap((look, i) => {
    const content = contents[i]
    return content && Object.values(content).some(Boolean) ? [{ look, content }] : []
  })
  const words = filled.flatMap(({ look, content }) =>
    content.text || content.bullets ? [placeWords(content, look, context)] : [],
  )
  const texts = new Map(words.map(own => [own.look, drawn(own, words, context)]))
  const els = filled.map(({ look, content }): Layer => {
    const text = texts.get(look)
    return text ? [plateOf(look), text] : placeVisual(content, look, context)
  })
  if (!design.filled) return { els: layers(...els), bare: true }
  // Its words are written into the slide's own shapes.
  const onSlide = design.filled(design.places.map(look => texts.get(look)))
  const inShapes = layers(...els).map(element =>
    element.t === 'text' && element.inherits ? { ...element, tpl: true } : element,
  )
  return { els: inShapes, bare: true, onSlide }
}

/** Places that are alike have words of one size. */
function drawn(own: PlacedWords, all: PlacedWords[], context: LayoutContext): TextElement {
  const isLike = ({ look: { kind, box, levels } }: PlacedWords) =>
    kind === own.look.kind &&
    levels[0]?.size === own.look.levels[0]?.size &&
    Math.abs(box.w - own.look.box.w) < 12 &&
    Math.abs(box.h - own.look.box.h) < 12
  const text = own.at(Math.max(...all.filter(isLike).map(({ step }) => step)))
  if (own.isTooSmall)
    context.warn(`"${describeElement(text)}" is too much for its place in the design — say it in fewer words`)
  return text
}
