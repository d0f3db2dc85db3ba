/*
 * Draws the first slide of a deck. A template's cover frame gets the words through
 * templateTitleSlide; without one, the theme decides between a coloured band across the top and an
 * open page with a stripe or photograph. Both of these take their texts from measure, and add up
 * the heights before they place anything, since band, bar and names all depend on where the
 * title's words end.
 */
import type { SlideOf } from '../../../../shared/slides/deck'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import type { Layout, LayoutContext, Logo } from '../context'
import { shrink } from '../pieces/fit'
import { withGap } from '../pieces/geometry'
import { contrastAccent, type Ink, onPhoto } from '../pieces/ink'
import { photoVeil } from '../pieces/media'
import { logoBack } from '../pieces/own-title'
import { bar, type Layer, layers, rect } from '../pieces/shapes'
import { apart, given, heading, paragraph, spaced, textAt } from '../pieces/text'
import { templateTitleSlide } from './template-title'

type Cover = SlideOf<'title'>

const x = 88

export const layoutTitle: Layout<'title'> = (slide, context) => {
  const { frame, theme } = context
  if (frame?.role === 'cover' && frame.title) {
    // A template gets names, affiliation and occasion joined into a single line, while the covers
    // drawn here set them as separate paragraphs.
    const names = given(slide.authors, slide.affiliation, occasionOf(slide)).join('  ·  ')
    return templateTitleSlide({ ...slide, lines: given(names) }, frame.title, context)
  }
  // A photograph of the slide's own takes precedence over the theme's band.
  const draw = theme.band && !slide.background ? bandCover : openCover
  return { els: layers(draw(slide, context)), bare: true }
}

function bandCover(slide: Cover, context: LayoutContext): Layer {
  const { theme, page } = context
  // Stressed words are usually in the accent colour, which is the band's own: they would vanish on
  // it.
  const { title, subtitle, names } = measure(slide, { ...theme, accent: theme.onAccent }, context)
  const words = title.h + withGap(14, subtitle)
  const h = Math.max(300, words + 150)
  // The words end 56 px above the band's lower edge. As the band is at least 150 higher than they
  // are, they start at 94 or lower, just clear of the logo's row, which ends at 92.
  const y = h - 56 - words
  const logo = context.logo && enlarged(context.logo, 200, 44)
  return [
    rect({ x: 0, y: 0, w: page.w, h }, theme.accent, { name: 'Band' }),
    textAt('Title', title, x, y, theme.onAccent),
    textAt('Subtitle', subtitle, x, y + title.h + 14, theme.onAccent),
    textAt('Authors', names, x, h + Math.max(30, (page.h - h - names.h) / 2 - 6), theme.muted),
    logo && [logoBack({ x, y: 48, w: logo.w, h: 44 }, 10, 8, 8), { ...logo, x, y: 70 - logo.h / 2 }],
  ]
}

function openCover(slide: Cover, context: LayoutContext): Layer {
  const { background } = slide
  const { theme, page } = context
  const ink = background ? onPhoto : theme
  const { title, subtitle, names } = measure(slide, ink, context)
  const words = title.h + withGap(14, subtitle)
  // Title, subtitle and names are centred as one group, a little above the middle; a tall group
  // starts at 70 and grows downwards.
  const y = Math.max(70, (page.h - words - withGap(40, names)) / 2 - 14)
  const large = context.logo && enlarged(context.logo, 190, 40)
  const logo = large && { ...large, x: page.w - 72 - large.w, y: 42 }
  return [
    background
      ? photoVeil(background, context, 0.55)
      : rect({ x: 0, y: 0, w: 14, h: page.h }, theme.accent, { name: 'Accent' }),
    textAt('Title', title, x, y, ink.text),
    textAt('Subtitle', subtitle, x, y + title.h + 14, ink.muted),
    names.h > 0 && bar({ x, y: y + words + 17, w: 40, h: 3 }, background ? contrastAccent(theme) : theme.accent),
    textAt('Authors', names, x, y + words + 40, ink.muted),
    logo && [background && logoBack(logo, 12, 8, 8), logo],
  ]
}

function measure(slide: Cover, ink: Ink, { m, page }: LayoutContext) {
  const w = page.w - 2 * x
  // Sizes go down in steps of 2 until the title takes three lines; the 1 px allows for rounding.
  // Whether it fits at 28 isn't passed on, as the covers reckon with its real height.
  const [title] = shrink(
    { from: 40, to: 28, step: 2 },
    size => m.words(slide.title, w, { ...heading, ...spaced(size, 1.22), stress: ink.accent }),
    ({ h, line }) => h <= 3 * line + 1,
  )
  // Authors carry the stronger text colour in their runs, so the paler one given to the whole
  // block shows in the other lines.
  const names = [
    ...given(slide.authors).map(text => ({ runs: stressRuns(text, undefined, { color: ink.text }) })),
    ...given(slide.affiliation, occasionOf(slide)).map(text => paragraph(text)),
  ]
  return {
    // In another computer's wider font it then grows upwards, and not over the subtitle.
    title: { ...title, valign: 'bottom' as const },
    subtitle: m.words(slide.subtitle, w, { size: 20, line: 28, stress: ink.accent }),
    names: m.text(apart(names, 4), w, { size: 15, line: 22 }),
  }
}

const occasionOf = ({ venue, date }: Cover) => given(venue, date).join('  ·  ')

function enlarged(logo: Logo, mostW: number, mostH: number): Logo {
  // The tighter side decides, and small logos do grow: 100 by 20 within 200 by 44 is doubled to
  // 200 by 40.
  const scale = Math.min(mostW / logo.w, mostH / logo.h)
  return { ...logo, w: logo.w * scale, h: logo.h * scale }
}
