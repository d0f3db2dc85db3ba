import { luminance, mixColor } from '../../../shared/slides/colors'
import type { DeckSpec } from '../../../shared/slides/deck'
import { type FontTriple, isChineseFace, plainFaceName, standIns } from '../../../shared/slides/fonts'
import { themeOn } from '../../../shared/slides/own-ground'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { TemplateFaces, TemplateFrames } from '../../../shared/slides/template-frames'
import { type DeckTheme, pickDeckTheme } from '../../../shared/slides/themes'
import { white } from '../layouts/pieces/ink'

/** The theme of a deck, in a template's colours and typefaces as far as the deck's own style leaves them open. */
export function templateTheme(
  deck: DeckSpec,
  { colors, fonts, content }: Pick<TemplateFrames, 'fonts' | 'content'> & { colors: string[] },
): DeckTheme {
  // The page is the template's, whatever colour the deck would like.
  const { bg: background = white, text } = content.ground ?? {}
  const [accent = text, other] = colors
  // A company with one colour has its charts in tints of that.
  const accent2 = other ?? (accent && mixColor(accent, background, 0.5))
  const picked = pickDeckTheme({ ...deck, style: { text, accent, accent2, ...deck.style, background } })
  // On a light page, the company's colour fills boxes as it is. Words that can't be read in it get another.
  const base = luminance(background) > 0.7 ? picked : themeOn({ bg: background, text: picked.text }, picked)
  return {
    ...base,
    head: deck.style?.headFont ? base.head : withFaces(base.head, facesFor(deck, fonts.head)),
    body: deck.style?.bodyFont ? base.body : withFaces(base.body, facesFor(deck, fonts.body)),
    // The template's own decorations give titles their look.
    band: false,
    look: 'plain',
  }
}

/** Templates have other faces for some scripts. */
function facesFor({ slides }: DeckSpec, { latin, ea, jpan, hang, cs }: TemplateFaces): TemplateFaces {
  const titles = slides.flatMap(({ title }) => title ?? []).join(' ')
  const eastAsian = /[\u3040-\u30ff]/.test(titles) ? jpan : /\p{Script=Hangul}/u.test(titles) ? hang : ea
  return { latin, ea: eastAsian ?? ea, cs: runsLeftwards(titles) ? cs : undefined }
}

export function withFaces(font: FontTriple, { latin, ea, cs }: TemplateFaces): FontTriple {
  const named = (name = '') => (name ? [`'${plainFaceName(name)}'`, ...standIns(name)] : [])
  // The face for Arabic stands first: many a Latin one has such letters, too. And a Chinese one has all of Chinese.
  const both = isChineseFace(latin ?? '') ? [ea, latin] : [latin, ea]
  const [own = [], ...others] = [cs, ...both].map(named)
  const names = new Set([...own.slice(0, 1), ...others.flat(), ...own])
  return { latin: latin || font.latin, ea: ea || font.ea, ...(cs && { cs }), css: [...names, font.css].join(', ') }
}
