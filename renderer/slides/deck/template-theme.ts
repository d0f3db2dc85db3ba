import { chroma, colorDistance, contrast, hueDistance, luminance, mixColor } from '../../../shared/slides/colors'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { BulletMark } from '../../../shared/slides/elements'
import { type FontTriple, hasChinese, isChineseFace, plainFaceName, standIns } from '../../../shared/slides/fonts'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { GroundColors, TemplateFaces, TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { type DeckTheme, pickDeckTheme, wordsOn } from '../../../shared/slides/themes'

const otherRoles = [
  'cover',
  'shapedCover',
  'points',
  'section',
  'quote',
  'sentence',
  'agenda',
  'references',
  'blank',
  'end',
] as const

/** Each of a template's frames with the deck's theme in the colours that show there. */
export function inThemeOf(deck: DeckSpec, frames: TemplateFrames): TemplateFrames {
  const themed = (frame: TemplateFrame): TemplateFrame => ({
    ...frame,
    title: frame.title && { ...frame.title, bold: frame.title.bold || isHeavy },
    theme: frame.colors && themeOn(frame.colors, deck, frames),
  })
  const { fonts, quotes, content, roomier = [] } = frames
  // A weight that stands in the name of a Latin typeface is lost on Chinese, which another one shows.
  const { latin = '', ea } = fonts.head
  const isHeavy = !ea && /bold|demi|black|heavy/i.test(latin) && hasChinese(titlesOf(deck))
  const others = otherRoles.map(role => [role, frames[role] && themed(frames[role])])
  const own = { fonts, quotes }
  return { ...own, content: themed(content), roomier: roomier.map(themed), ...Object.fromEntries(others) }
}

/** The deck's theme on a ground with these colours. */
export function themeOn(
  colors: GroundColors,
  deck: DeckSpec,
  { content, fonts, colors: told, marks, bulletRoom = 0 }: TemplateFrames,
): DeckTheme {
  const usual = templateTheme(deck, colors, fonts)
  const theme = deck.style?.accent ? usual : withStrongWords(usual)
  return {
    ...theme,
    isOfTemplate: true,
    isOpen: !deck.style?.surface,
    // What fills a template's page is drawn as a part of it, or nothing does.
    paper: '#FFFFFF',
    told: deck.style?.accent ? undefined : told,
    marks: marks?.map(mark => mark && shownOn(theme.bg, mark)),
    bulletRoom,
    rule: [theme.accentOfShapes, theme.accent].find(color => color && contrast(color, theme.bg) >= 2),
    isHeadLight: !!content.title && !content.title.bold && fonts.head.latin !== fonts.body.latin,
  }
}

/** On a page in a strong colour, words in a darker tone of that would be weaker than the black ones around them. */
function withStrongWords(theme: DeckTheme): DeckTheme {
  const { bg, text, accent, accentOfShapes = accent } = theme
  const isTone = chroma(bg) > 100 && chroma(accent) > 40 && hueDistance(accent, bg) < 0.1
  return isTone && contrast(accent, bg) < 0.7 * contrast(text, bg) ? { ...theme, accent: text, accentOfShapes } : theme
}

/** A bullet has the colour that the template gives it, unless that is the page's. */
function shownOn(page: string, { color, ...mark }: BulletMark): BulletMark {
  return color && contrast(color, page) >= 1.5 ? { ...mark, color } : mark
}

/** The theme of a deck, in a template's colours and typefaces as far as the deck's own style leaves them open. */
function templateTheme(
  deck: DeckSpec,
  { background, text, accents, fills = accents, asWritten, isForFigures, isPlain }: GroundColors,
  fonts: TemplateFrames['fonts'],
): DeckTheme {
  const [accent, accent2] = accents
  const lent = { background, text, accent, accent2 }
  // The page is the template's, whatever colour the deck would like.
  const style = { ...lent, surface: paleTone(text, background), ...deck.style, background }
  const base = pickDeckTheme({ ...deck, style })
  const asFill = (color: string, i: number) => (color === accents[i] ? (fills[i] ?? color) : color)
  const [main = base.accent, second = base.accent2] = [base.accent, base.accent2].map(asFill)
  // A house with one strong colour has its dark one beside it, and not a brown that is made of it.
  const own = [main, isDarkerTone(second, main) ? base.text : second, ...fills.slice(2)]
  // Tones of the template's colours go better with them than any others.
  const isFaint = (color: string) => Number(contrast(color, base.bg) < 2)
  const tones = own.map(color => mixColor(color, base.bg, 0.5)).toSorted((one, other) => isFaint(one) - isFaint(other))
  // So does the grey of its words.
  const greys = [0.8, 0.55, 0.35].map(weight => mixColor(base.text, base.bg, weight))
  const ofHouse = toldApart([...own, ...tones, ...greys], base.bg)
  const [first] = own
  const isToned = !!first && first !== base.accent
  // Who writes in black has colours only for data.
  const isForData = isToned && isPlain
  return {
    ...base,
    ...(isForData ? { accentOfData: first } : isToned && { accentOfShapes: first }),
    ...(asWritten === base.accent && { accentOfWords: asWritten, isAccentForFigures: isForFigures }),
    onAccent: wordsOn(isForData || !first ? base.accent : first, 2.7),
    muted: deck.style?.muted ? base.muted : mutedOn(base),
    surface: panelColor(base),
    // Beside two of its own, one of the program's would be a stranger: further series are in greys.
    series: (ofHouse.length < 2 ? toldApart([...ofHouse, ...base.series], base.bg) : ofHouse).slice(0, 6),
    head: deck.style?.headFont ? base.head : withFaces(base.head, facesFor(deck, fonts.head)),
    body: deck.style?.bodyFont ? base.body : withFaces(base.body, facesFor(deck, fonts.body)),
    // The template's own decorations give titles their look.
    band: false,
    look: 'plain',
  }
}

/** Where a house's words aren't black, it takes more of their colour to be seen on the page. */
function paleTone(text: string, background: string): string {
  if (luminance(background) < 0.3) return mixColor(text, background, 0.12)
  const tones = [0.06, 0.09, 0.12, 0.15].map(weight => mixColor(text, background, weight))
  return tones.find(tone => contrast(tone, background) >= 1.1) ?? mixColor(text, background, 0.15)
}

function isDarkerTone(color: string, of: string): boolean {
  return luminance(color) < luminance(of) && colorDistance(color, mixColor(of, '#000000', 0.55)) < 12
}

/** Sources and the numbers of an axis are small, and have to be read from the last row too. */
function mutedOn({ text, muted, bg }: DeckTheme): string {
  const tones = [0, 0.25, 0.5, 0.75, 1].map(weight => mixColor(text, muted, weight))
  return tones.find(tone => contrast(tone, bg) >= 4.5) ?? text
}

/** On a strong colour, a panel has to differ from the words as much as from the page. */
function panelColor({ surface, text }: DeckTheme): string {
  const away = luminance(text) > 0.4 ? '#000000' : '#FFFFFF'
  const tones = [0, 0.15, 0.3, 0.45, 0.6].map(weight => mixColor(away, surface, weight))
  return tones.find(tone => contrast(text, tone) >= 4.5) ?? surface
}

const titlesOf = ({ slides }: Pick<DeckSpec, 'slides'>) => slides.flatMap(({ title }) => title ?? []).join(' ')

const isJapanese = (words: string) => /[\u3040-\u30ff]/.test(words)

/** Templates have other faces for some scripts. */
function facesFor({ slides }: DeckSpec, { latin, ea, jpan, hang, cs }: TemplateFaces): TemplateFaces {
  const titles = titlesOf({ slides })
  const eastAsian = isJapanese(titles) ? jpan : /\p{Script=Hangul}/u.test(titles) ? hang : ea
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

/** Without those that are too much like one before them, or like the page. */
function toldApart(colors: string[], page: string): string[] {
  const kept: string[] = []
  for (const color of colors) {
    if (contrast(color, page) >= 1.5 && kept.every(other => colorDistance(color, other) > 70)) kept.push(color)
  }
  return kept
}
