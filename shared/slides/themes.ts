import { contrast, isHexColor, luminance, mixColor } from './colors'
import { type ColorRole, type DeckStyle, type ThemeName, type TitleLook, themeNames, titleLooks } from './deck'
import { type FontTriple, monoFont, resolveFont, sansFont, serifFont } from './fonts'

/** Colours are "#RRGGBB" in upper case. */
export interface DeckTheme {
  name: ThemeName
  bg: string
  text: string
  /** Quieter words: captions, the footer, numbers of lists. */
  muted: string
  accent: string
  accent2: string
  /** Fills panels and highlighted rows. */
  surface: string
  /** Hairlines and rules. */
  line: string
  /** Words on the accent colour. */
  onAccent: string
  head: FontTriple
  body: FontTriple
  mono: Omit<FontTriple, 'ea'>
  /** Six, for the series of a chart. */
  series: string[]
  /** Titles stand in a band of the accent colour. */
  band?: boolean
  /** `look` and all after it come only with a style. */
  look?: TitleLook
  titleColor?: string
  titleAlign?: 'c'
  /** Address of a picture under every slide. */
  backdrop?: string
}

/** The colours by the names that a model has for them. */
export const colorsByName = (theme: DeckTheme): Record<ColorRole, string> => ({
  ...theme,
  title: theme.titleColor ?? theme.text,
})

const faces = { head: sansFont, body: sansFont, mono: monoFont }

export const deckThemes: Record<ThemeName, DeckTheme> = {
  clarity: {
    name: 'clarity',
    bg: '#FFFFFF',
    text: '#1B2430',
    muted: '#6B7480',
    accent: '#1F4E8C',
    accent2: '#D8782F',
    surface: '#F2F5F9',
    line: '#DFE4EB',
    onAccent: '#FFFFFF',
    ...faces,
    series: ['#1F4E8C', '#D8782F', '#3A9A8C', '#8C6BB1', '#C2525B', '#7A8794'],
  },
  ink: {
    name: 'ink',
    bg: '#10161E',
    text: '#E7EBF0',
    muted: '#93A0B0',
    accent: '#6DB3FF',
    accent2: '#F0B35E',
    surface: '#18212C',
    line: '#2A3542',
    onAccent: '#0B1118',
    ...faces,
    series: ['#6DB3FF', '#F0B35E', '#5FD0B8', '#B89CFF', '#FF8A8A', '#A9B4C2'],
  },
  paper: {
    name: 'paper',
    bg: '#FBF8F2',
    text: '#2A2420',
    muted: '#7A7068',
    accent: '#8C2F39',
    accent2: '#2F5D8C',
    surface: '#F3EDE3',
    line: '#E3D9CA',
    onAccent: '#FFFFFF',
    ...faces,
    head: serifFont,
    series: ['#8C2F39', '#2F5D8C', '#B7893A', '#4E7D5B', '#6B5B95', '#8A8178'],
  },
  band: {
    name: 'band',
    bg: '#FFFFFF',
    text: '#1A2230',
    muted: '#667085',
    accent: '#0F3D7A',
    accent2: '#C8102E',
    surface: '#F1F4F9',
    line: '#DCE2EA',
    onAccent: '#FFFFFF',
    ...faces,
    band: true,
    series: ['#0F3D7A', '#C8102E', '#2E8B7A', '#8C6BB1', '#E0A030', '#7A8794'],
  },
}

/** The named theme, with the deck's accent and then its style laid over it. */
export function pickDeckTheme(deck: { theme?: string; accent?: string; style?: DeckStyle }): DeckTheme {
  const named = deckThemes[themeNames.find(name => name === deck.theme) ?? 'clarity']
  const accent = upper(deck.accent) ?? named.accent
  // White words vanish on a yellow band.
  const onAccent = contrast(named.onAccent, accent) < 2.1 ? wordsOn(accent) : named.onAccent
  const theme = { ...named, accent, series: named.series.with(0, accent), onAccent }
  return deck.style ? applyDeckStyle(theme, deck.style) : theme
}

/** Colours that the style doesn't set follow those it sets, so that words stay readable on any page. */
export function applyDeckStyle(theme: DeckTheme, style: DeckStyle): DeckTheme {
  const ownBg = upper(style.background)
  const bg = ownBg ?? theme.bg
  const dark = luminance(bg) < 0.3
  const readable = dark ? '#EEF1F5' : '#1B2430'
  const text = upper(style.text) ?? (ownBg ? readable : theme.text)
  const accent = upper(style.accent) ?? theme.accent
  const accent2 = upper(style.accent2) ?? theme.accent2
  const changed = bg !== theme.bg || text !== theme.text
  const tinted = changed || accent !== theme.accent
  const look = titleLooks.find(name => name === style.title) ?? theme.look ?? (theme.band ? 'band' : 'mark')
  const titleColor = upper(style.titleColor)
  return {
    ...theme,
    bg,
    text,
    accent,
    accent2,
    muted: upper(style.muted) ?? (changed ? mixColor(text, bg, 0.6) : theme.muted),
    surface: upper(style.surface) ?? (tinted ? mixColor(accent, bg, dark ? 0.16 : 0.06) : theme.surface),
    line: upper(style.line) ?? (changed ? mixColor(text, bg, dark ? 0.24 : 0.14) : theme.line),
    onAccent: accent === deckThemes[theme.name].accent ? theme.onAccent : wordsOn(accent),
    series: [accent, accent2, ...theme.series.slice(2)],
    head: resolveFont(style.headFont ?? '', theme.head),
    body: resolveFont(style.bodyFont ?? '', theme.body),
    look,
    band: look === 'band',
    ...(titleColor && { titleColor }),
    ...(style.titleAlign === 'center' && { titleAlign: 'c' }),
    ...(style.backdrop && { backdrop: style.backdrop }),
  }
}

function wordsOn(accent: string): string {
  return contrast('#FFFFFF', accent) < 2.5 ? '#141A22' : '#FFFFFF'
}

/** Colours as they stand out so much from a ground: in the nearest tone towards that of the words. */
export const toneOn = (ground: string, text: string, least: number) => (color: string) =>
  [1, 0.85, 0.7, 0.55].map(weight => mixColor(color, text, weight)).find(tone => contrast(tone, ground) >= least) ??
  text

function upper(color: string | undefined): string | undefined {
  return isHexColor(color) ? color.toUpperCase() : undefined
}
