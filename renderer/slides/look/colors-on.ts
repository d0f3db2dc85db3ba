import {
  channelsOf,
  chroma,
  colorDistance,
  contrast,
  hueDistance,
  luminance,
  mixColor,
} from '../../../shared/slides/colors'
import type { Box } from '../../../shared/slides/elements'
import type { GroundColors } from '../../../shared/slides/template-frames'
import type { Ground } from './ground'

/** The colours that a template has to offer, the likeliest first. */
export interface Palette {
  texts: string[]
  /** Words that say no colour are light there: dark ones are somebody's choice. */
  isLight?: boolean
  /** Those in which its own slides write their titles. */
  titles?: string[]
  accents: string[]
  /** Those of them in which its own slides write, and which new words may have as they are. */
  written?: string[]
  /** Those in which they write figures, and no words. */
  ofFigures?: string[]
  /** They write in no colour at all: neither do new ones. */
  isPlain?: boolean
}

/** WCAG's contrasts for words, and for large words and signs. */
export const forWords = 4.5
export const forLargeWords = 3

const inShapes = 1.4

/** Of an orange that a house has for its figures on white. */
export const asWritten = 2.3

export function colorsOn(
  ground: Ground,
  box: Box,
  { texts, isLight, titles = [], accents, written, ofFigures, isPlain }: Palette,
): GroundColors {
  const background = ground.main(box)
  const text = clearest(texts, ground, box, forWords, isLight)
  // Red on dark blue reaches the contrast, and yet nobody likes to read it. On dark grey it does well.
  const least = chroma(background) < 30 ? forLargeWords : forWords
  const isDim = (accent: string) => luminance(background) < 0.1 && contrast(accent, background) < least
  // What has the ground's own colour would come out as one pale tone of it.
  const others = accents.filter(accent => colorDistance(accent, background) > 60)
  const ordered = (others.length > 0 ? others : accents).toSorted(
    (one, other) => Number(isDim(one)) - Number(isDim(other)),
  )
  const isPale = (color: string) => contrast(color, background) < 2
  const [, second = text] = ordered
  // A darker tone of orange on a blue that is neither dark nor pale would be a muddy brown.
  const isStrongGround = chroma(background) > 60 && luminance(background) > 0.2 && luminance(background) < 0.45
  // So is a darker tone of a yellow page on it, where black is what can be read.
  const isOfGround = (accent: string) => isYellow(background) && hueDistance(accent, background) < 0.03
  const isMuddy = (accent: string) =>
    (isStrongGround && contrast(accent, background) < forLargeWords) ||
    (isOfGround(accent) && contrast(accent, background) < forWords)
  // Where a house's yellow or turquoise is too pale for words, its second colour or black is, and never an ochre.
  const asWords = (accent: string) => {
    if (written?.includes(accent) && contrast(accent, background) >= asWritten) return accent
    if (isMuddy(accent)) return text
    if (isPale(accent) && contrast(second, background) >= forWords) return second
    return isPale(accent) && isYellow(accent) ? text : deepened(accent, text, background)
  }
  // Who writes titles in green, and no word in the blue of the theme, writes what counts in green, too.
  const timesOf = (color: string) => titles.filter(other => other === color).length
  const title = titles.find(color => chroma(color) > 60 && timesOf(color) > 2 && timesOf(color) >= 0.8 * titles.length)
  const isUnwritten = (accent: string) => !!written?.length && !written.includes(accent) && chroma(accent) > 60
  const asTitles = (accent: string) =>
    title && isUnwritten(accent) && contrast(title, background) >= forWords ? title : undefined
  const inTone = ordered.map((accent, i) => (i === 0 ? asTitles(accent) : undefined) ?? asWords(accent))
  // A strong colour shows as a bar where it could be no word.
  const fills = ordered.map((accent, i) => {
    if (isMuddy(accent)) return text
    if (contrast(accent, background) >= (chroma(accent) > 120 ? inShapes : 2)) return accent
    return isYellow(accent) ? deepened(accent, text, background, inShapes) : (inTone[i] ?? accent)
  })
  const asOwn = inTone.find((accent, i) => i === 0 && written?.includes(accent))
  // Beside white words, those in a dull pale tone look switched off. Bold white ones do not.
  const isFaded = (accent: string) =>
    accent !== asOwn &&
    chroma(accent) < 80 &&
    luminance(accent) > luminance(background) &&
    contrast(accent, background) < Math.min(forWords, contrast(text, background))
  return {
    background,
    text,
    accents: inTone.map(accent => (isPlain || isFaded(accent) ? text : accent)),
    fills,
    asWritten: asOwn,
    isForFigures: !!asOwn && ofFigures?.includes(asOwn),
    isPlain,
  }
}

/** Black on it can be read, and white is what anybody would choose. */
export const isStrong = (color: string) => chroma(color) > 80 && luminance(color) < 0.4

/** Titles on a gradient may be faint at one end of it. `shareOf`: the share of their place where they reach a contrast. */
export const isAsDesigned = (shareOf: (least: number) => number) => shareOf(1.7) >= 0.8 && shareOf(2.2) >= 0.5

/**
 * The template's own colour where it can be read, or a tone of it. Else the first that can be read nearly everywhere in
 * the box; on a ground of many tones a little less will do, or the most that there is.
 */
export function clearest(colors: string[], ground: Ground, box: Box, ratio: number, isLight = false): string {
  const shareOf = (color: string, least: number) => ground.readable(color, box, least)
  const [own] = colors
  const main = ground.main(box)
  const isLarge = ratio === forLargeWords
  const usual = isLarge ? 2.2 : forLargeWords
  // On a dark grey, too, black was left there by a program.
  const isForWhite = (isStrong(main) && !isLight) || luminance(main) < 0.17
  if (isForWhite && (!own || luminance(own) < 0.02) && shareOf('#FFFFFF', usual) >= 0.8) return '#FFFFFF'
  // Large words in a template's own colour are as its designer wanted them, if they can be read at all.
  if (own && shareOf(own, usual) >= 0.8) {
    return chroma(own) < 40 ? own : deepened(own, luminance(main) > 0.4 ? '#000000' : '#FFFFFF', main, ratio)
  }
  if (own && isLarge && isAsDesigned(least => shareOf(own, least))) return own
  // A pale green on white is a darker green.
  const darker = own && isLarge && chroma(own) > 80 && luminance(main) > 0.4 && !isYellow(own)
  const tone = darker && contrast(own, main) > 1.4 ? deepened(own, '#000000', main) : undefined
  if (tone && shareOf(tone, 2.8) >= 0.93) return tone
  const all = [...colors, '#FFFFFF', '#000000']
  for (const least of [ratio, Math.min(ratio, forLargeWords), 2.4]) {
    const fine = all.find(color => shareOf(color, least) >= 0.93)
    if (fine) return fine
  }
  // On a ground of all tones nothing is clear: the designer's own choice is then as good as any.
  const worth = (color: string) => shareOf(color, 2.4) + (color === own ? 0.2 : 0)
  return all.toSorted((a, b) => worth(b) - worth(a))[0] ?? '#000000'
}

/** The first that can be read on a single colour, else black or white. */
export function readableOn(background: string, colors: string[], ratio = forWords): string {
  return [...colors, '#000000', '#FFFFFF'].find(color => contrast(color, background) >= ratio) ?? '#000000'
}

/** Black makes yellow a muddy olive. */
const brown = '#7A3E00'

function isYellow(color: string): boolean {
  const [red, green, blue] = channelsOf(color)
  return red > 180 && green > 0.65 * red && green <= 1.05 * red && blue < 0.6 * green
}

/** A colour that is too pale on this ground, or too dark, in a tone of it that is not. */
export function deepened(color: string, text: string, background: string, ratio = forLargeWords): string {
  const darker = isYellow(color) && luminance(text) < 0.3 ? brown : text
  for (let weight = 1; weight > 0.3; weight -= 0.1) {
    const tone = mixColor(color, darker, weight)
    if (contrast(tone, background) >= ratio) return tone
  }
  return text
}
