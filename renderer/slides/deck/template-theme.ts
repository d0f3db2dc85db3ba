import type { DeckSpec } from '../../../shared/slides/deck'
import { type FontTriple, plainFaceName } from '../../../shared/slides/fonts'
import type { TemplateFaces, TemplateFrames } from '../../../shared/slides/template'
import { type DeckTheme, pickDeckTheme } from '../../../shared/slides/themes'

/** The theme of a deck, in a template's colours and typefaces as far as the deck's own style leaves them open. */
export function templateTheme(
  deck: DeckSpec,
  frames: Pick<TemplateFrames, 'style' | 'fonts'> | undefined,
  styleOnly = false,
): DeckTheme {
  if (!frames) return pickDeckTheme(deck)
  const base = pickDeckTheme({ ...deck, style: { ...frames.style, ...deck.style } })
  return {
    ...base,
    head: deck.style?.headFont ? base.head : withFaces(base.head, frames.fonts.head),
    body: deck.style?.bodyFont ? base.body : withFaces(base.body, frames.fonts.body),
    // The template's own decorations give titles their look.
    ...(!styleOnly && { band: false, look: 'plain' }),
  }
}

function withFaces(font: FontTriple, { latin, ea }: TemplateFaces): FontTriple {
  const names = new Set([latin, ea].flatMap(name => (name ? `'${plainFaceName(name)}'` : [])))
  return { latin: latin || font.latin, ea: ea || font.ea, css: [...names, font.css].join(', ') }
}
