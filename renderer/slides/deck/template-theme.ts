import { chroma, colorDistance, contrast, hueDistance, luminance, mixColor } from '../../../shared/slides/colors'
import type { DeckSpec } from '../../../shared/slides/deck'
import { type FontTriple, hasChinese, isChineseFace, plainFaceName, standIns } from '../../../shared/slides/fonts'
import type { BulletMark, StopLook } from '../../../shared/slides/house/form-looks'
import type { TableLook } from '../../../shared/slides/house/table-look'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { GroundColors, TemplateFaces, TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { type DeckTheme, pickDeckTheme, wordsOn } from '../../../shared/slides/themes'
import { asWritten } from '../look/colors-on'
import { chartOn, likeBoxes, ruled, tableOn, toldApart } from './data-looks'

const otherRoles = [
  'cover',
  'shapedCover',
  'points',
  'section',
  'quote',
  'sentence',
  'halved',
  'forTables',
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
  const { fonts, count, moving, numberAt, quotes, content, roomier = [], hued } = frames
  // A weight that stands in the name of a Latin typeface is lost on Chinese, which another one shows.
  const { latin = '', ea } = fonts.head
  const isHeavy = !ea && /bold|demi|black|heavy/i.test(latin) && hasChinese(titlesOf(deck))
  const others = otherRoles.map(role => [role, frames[role] && themed(frames[role])])
  const own = { fonts, count, moving, numberAt, quotes, hued }
  return { ...own, content: themed(content), roomier: roomier.map(themed), ...Object.fromEntries(others) }
}

/** The deck's theme on a ground with these colours. */
export function themeOn(
  colors: GroundColors,
  deck: DeckSpec,
  {
    content,
    fonts,
    colors: told,
    marks,
    bulletRoom = 0,
    table,
    chart,
    backings,
    panel,
    tint,
    panels,
    strong,
    finish,
    figures,
    titleBox,
    sideFrames,
    sideBoxes,
    hasBareSides,
    hasBareFigures,
    arrow,
    closing,
    subhead,
    sideHeads,
    inksInTurn,
    inksOnFills,
    steps,
    stops,
    bubble,
    quoteWords,
    bars,
    plate,
    isSquare,
    isAllBold,
    isCentred,
    hasHeadedPoints,
    lists,
    isFootless,
    stress,
  }: TemplateFrames,
): DeckTheme {
  const usual = withStress(
    deck.style?.accent ? undefined : stress,
    templateTheme(deck, colors, { fonts, panel, tint, panels }),
  )
  const theme = deck.style?.accent ? usual : withStrongWords(usual)
  const own = {
    // What fills a template's page is drawn as a part of it, or nothing does.
    paper: '#FFFFFF',
    told: deck.style?.accent ? undefined : told,
    marks: marks?.map(mark => mark && shownOn(theme.bg, mark)),
    bulletRoom,
    table: table
      ? tableOn(theme, isRuled(deck, table) ? ruled(theme, table) : table, backings?.table?.at(-1)?.fill)
      : likeBoxes(theme, panels),
    chart: chartOn(theme, colors, chart),
    backings,
    rule: [theme.accentOfShapes, theme.accent].find(color => color && contrast(color, theme.bg) >= 2),
    plate,
    finish,
    inksOnFills,
    isSquare,
    isAllBold,
    isCentred,
    hasHeadedPoints,
    lists,
    hasBareSides: hasBareSides && !deck.style?.surface,
    hasBareFigures: hasBareFigures && !deck.style?.surface,
    // Whoever asks for a footer has it all the same.
    isFootless: isFootless && !deck.footer,
    isHeadLight: !!content.title && !content.title.bold && fonts.head.latin !== fonts.body.latin,
  }
  // The house's boxes, in the colour that the deck wants for them.
  const boxes = panels && deck.style?.surface ? { ...panels, fills: [theme.surface], ink: undefined } : panels
  // On another ground than the usual one, they might not show.
  const isSeen = ({ fills, stroke }: { fills: string[]; stroke?: string }) =>
    fills.every(fill => colorDistance(fill, theme.bg) > 8) || (!!stroke && contrast(stroke, theme.bg) >= 1.4)
  return {
    ...theme,
    ...own,
    ...(boxes && isSeen(boxes) && { panel: boxes }),
    isOpen: !panels && !panel && !deck.style?.surface,
    subhead: contrast(subhead?.color ?? theme.text, theme.bg) >= asWritten ? subhead : undefined,
    sideHeads: sideHeads?.colors.every(color => contrast(color, theme.bg) >= asWritten) ? sideHeads : undefined,
    inksInTurn: deck.style?.accent ? undefined : inksInTurn?.filter(color => contrast(color, theme.bg) >= asWritten),
    strong: deck.style?.surface ? undefined : strong,
    ...(steps && isSeen(steps) && { steps }),
    stops: stops && stopsOn(theme, stops),
    quoteWords: quoteWords && contrast(quoteWords.color, theme.bg) >= 3 ? quoteWords : undefined,
    ...(titleBox && isSeen({ ...titleBox, fills: titleBox.fill ? [titleBox.fill] : [] }) && { titleBox }),
    ...(sideFrames?.colors.every(color => contrast(color, theme.bg) >= 2.5) && { sideFrames }),
    ...(sideBoxes &&
      !deck.style?.surface &&
      isSeen(sideBoxes) &&
      sideBoxes.fills.every(fill => contrast(theme.text, fill) >= 4.5) && { sideBoxes }),
    ...(arrow && isSeen({ fills: [arrow.fill] }) && { arrow }),
    ...(closing && isSeen({ fills: closing.fill ? [closing.fill] : [], stroke: closing.plate.stroke }) && { closing }),
    ...(figures && !deck.style?.surface && isSeen(figures) && { figures }),
    ...(bubble && isSeen({ fills: [bubble.fill] }) && { quote: bubble }),
    ...(bars?.head &&
      bars.onHead &&
      isSeen({ fills: [bars.head] }) && {
        bar: {
          fill: bars.head,
          ink: bars.onHead,
          gap: bars.gap,
          inTurns: bars.inTurns,
          outlines: bars.outlines,
          words: bars.words,
        },
      }),
  }
}

/** Those that wouldn't show on this ground keep their size, in the deck's own colour. */
function stopsOn({ bg, accent }: DeckTheme, { rail, ...stops }: StopLook): StopLook {
  const isSeen = (color = bg) => contrast(color, bg) >= 1.5
  const isShown = isSeen(stops.fill) || isSeen(stops.stroke)
  return {
    ...stops,
    ...(!isShown && { fill: accent, stroke: undefined }),
    rail: isSeen(rail.color) ? rail : { ...rail, color: accent },
  }
}

/** Words and bars that count have the colour in which the template's people mark theirs. All other shapes keep their own. */
function withStress(stress: TemplateFrames['stress'], theme: DeckTheme): DeckTheme {
  const { bg, text, accent, accentOfShapes = accent, accentOfData } = theme
  const { color = accent, isForFigures, isForOne } = stress ?? {}
  const isSeen = contrast(color, bg) >= asWritten && colorDistance(color, text) > 60
  if (!isSeen || accentOfData || colorDistance(color, accent) < 60) return theme
  if (isForOne) return { ...theme, stress: color }
  const words = { accent: color, accentOfWords: color, isAccentForFigures: isForFigures }
  return { ...theme, ...words, accentOfShapes, stress: color }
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

/** Where only the bars over its columns tell of a house's tables, Japanese ones have lines on all sides of their cells. */
function isRuled({ slides }: DeckSpec, { lines, band }: TableLook): boolean {
  return !lines && !band && isJapanese(titlesOf({ slides }))
}

/** The theme of a deck, in a template's colours and typefaces as far as the deck's own style leaves them open. */
function templateTheme(
  deck: DeckSpec,
  { background, text, accents, fills = accents, asWritten, isForFigures, isPlain }: GroundColors,
  { fonts, panel, tint, panels }: Pick<TemplateFrames, 'fonts' | 'panel' | 'tint' | 'panels'>,
): DeckTheme {
  const [accent, accent2] = accents
  const lent = { background, text, accent, accent2 }
  // The page is the template's, whatever colour the deck would like.
  const surface = paleBox(panels, panel ?? tint, lent) ?? paleTone(text, background)
  const style = { ...lent, surface, ...deck.style, background }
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
  // Who writes in black and draws no coloured boxes has colours only for data.
  const isForData = isToned && isPlain && !panels?.fills.some(fill => chroma(fill) >= 40)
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

/** What words stand on in the house's boxes. A tone of its main colour would be a new one beside these, such as pink. */
function paleBox(
  panels: TemplateFrames['panels'],
  panel: string | undefined,
  { background, text }: Pick<GroundColors, 'background' | 'text'>,
): string | undefined {
  const isPale = (fill: string) => contrast(text, fill) >= 4.5 && contrast(fill, background) < 2 && chroma(fill) < 80
  const ofBoxes = panels?.fills.find(fill => isPale(fill) && colorDistance(fill, background) > 12)
  const isOwn = !!panel && luminance(background) > 0.75 && colorDistance(panel, background) > 12
  return ofBoxes ?? (isOwn ? panel : undefined)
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
