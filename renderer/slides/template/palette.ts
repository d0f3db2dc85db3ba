import { commonest } from '../../../shared/basics/commonest'
import { chroma, colorDistance, contrast, hueDistance, luminance, mixColor } from '../../../shared/slides/colors'
import type { TemplateFrame } from '../../../shared/slides/template-frames'
import { forWords, type Palette } from '../look/colors-on'
import type { DrawGround } from '../look/ground-painter'
import { lighterUntil } from './drawing/colors'
import { pageColors } from './drawing/text'
import type { TemplateLayout } from './layouts'
import type { DesignedSlide } from './old-slides/designed-slide'
import type { ExampleSlide } from './old-slides/example-slide'
import type { SlideLook } from './old-slides/slide-look'

export const given = (...colors: (string | undefined)[]) => colors.flatMap(color => color ?? [])

export function paletteOf({ context, body, title }: TemplateLayout): Palette {
  const { scheme } = context.theme
  const { text, background } = pageColors(context)
  return {
    texts: given(body?.color, text, title?.color, background, scheme.dk2, scheme.lt2),
    isLight: luminance(text ?? '#000000') > 0.6,
    accents: given(...[1, 2, 3, 4, 5, 6].map(n => scheme[`accent${n}`])),
  }
}

/** Without those that are much like an earlier one. */
function distinct(colors: string[]): string[] {
  return colors.filter((color, i) => colors.slice(0, i).every(other => colorDistance(color, other) > 90))
}

/** The strong colours that frames show besides that of the usual page. */
export async function seenColors(frames: TemplateFrame[], paper: string, draw: DrawGround): Promise<string[]> {
  const titles = frames.flatMap(({ title }) => title?.color ?? []).filter(color => chroma(color) >= 40)
  const grounds = await Promise.all(frames.map(({ under }) => draw(under)))
  const all = [...titles, ...grounds.flatMap(ground => ground.vivid(paper))]
  return distinct(all).slice(0, 4)
}

/** The strong colours in which layouts and slides draw and write, the most common first. */
export function drawnColors(layouts: TemplateLayout[], slides: DesignedSlide[], least = 60): string[] {
  const drawn = [
    layouts.map(({ bg, deco, title, body }) => [bg, deco, title?.color, body?.color]),
    slides.map(({ bg, looks, words }) => [bg, looks.map(({ els }) => els), words.map(({ box }) => box.color)]),
  ]
  const counts = new Map<string, number>()
  for (const color of JSON.stringify(drawn).match(/#[\dA-F]{6}\b/g) ?? [])
    if (chroma(color) >= least) counts.set(color, (counts.get(color) ?? 0) + 1)
  return [...counts.keys()].sort((a, b) => (counts.get(b) ?? 0) - (counts.get(a) ?? 0))
}

/** Where the theme has Office's own colours, the template's are those that it shows. A single one gets the dark grey `beside` it, or a paler tone. */
export function withDrawn(
  own: Palette,
  drawn: string[],
  seen: string[],
  page: string,
  muted: string[],
  beside?: string,
  /** What its people fill their shapes with tells more than what they write in. */
  filled: string[] = [],
): Palette {
  const isDark = luminance(page) < 0.1
  // A house of one colour may have a pale strip of it, and draw in its full strength.
  const isTone = (color: string) => contrast(color, page) < 2 && drawn.every(own => hueDistance(own, color) < 0.08)
  // What a picture shows dimly on a dark page, the slides themselves may write in its full colour.
  const asDrawn = (color: string) =>
    isDark || isTone(color)
      ? drawn.find(own => hueDistance(own, color) < 0.08 && contrast(own, page) > contrast(color, page))
      : undefined
  // Its dull tones are brighter where they are to show there.
  const shown = seen.map(
    color => asDrawn(color) ?? lighterUntil(color, tone => !isDark || contrast(tone, page) >= forWords),
  )
  const isClear = (color: string) => isDark || luminance(color) < 0.7
  const all = distinct([...shown, ...drawn.filter(isClear)])
  const ranked = shown.length > 0 && all.length > 1 ? distinct([...shown, ...filled.filter(isClear), ...all]) : all
  const accents = distinct([ranked, drawn, muted].find(colors => colors.length > 0) ?? []).slice(0, 6)
  const [main] = accents
  if (!main) return own
  if (accents.length === 1 && beside && contrast(beside, page) > 2) return { ...own, accents: [main, beside] }
  // On a dark page, a darker tone would be a muddy one.
  const isPaler = luminance(main) < 0.3 || luminance(page) < 0.2
  const pale = mixColor(main, isPaler ? '#FFFFFF' : '#000000', 0.55)
  return { ...own, accents: accents.length > 1 ? accents : [main, pale] }
}

/** The one that most of `fills` are, if it returns. */
function usualOf(fills: string[]): string | undefined {
  const alike = commonest(fills)
  return alike.length >= 3 ? alike[0] : undefined
}

const fillsIn = (looks: SlideLook[]) =>
  looks.flatMap(({ els }) => (JSON.stringify(els).match(/(?<=fill(?:":|=\\)")#[\dA-F]{6}/g) ?? []).slice(0, 1))

/** Dark greys are as much a house's colour as its orange, where its slides draw in both. */
export function drawnGrey(slides: DesignedSlide[]): string | undefined {
  const fills = slides.flatMap(({ looks }) => fillsIn(looks))
  return usualOf(fills.filter(color => chroma(color) < 40 && luminance(color) > 0.01 && luminance(color) < 0.2))
}

/** The colours in which the slides write more than once. */
export function writtenColors(slides: DesignedSlide[]): string[] {
  const colors = slides.flatMap(({ words }) => words.flatMap(({ box }) => box.color ?? []))
  return [...new Set(colors)].filter(color => colors.filter(other => other === color).length > 1)
}

/** Of the colours that slides write in, those that only figures have. */
export function colorsOfFigures(slides: DesignedSlide[]): string[] {
  const words = slides.flatMap(({ words }) => words)
  const isWord = (text: string) => (text.match(/\p{L}/gu)?.length ?? 0) > 2
  return writtenColors(slides).filter(color => !words.some(({ box, text }) => box.color === color && isWord(text)))
}

/** What a template in soft tones, in greys or in black and white has in place of strong colours. */
export function mutedColors(
  layouts: TemplateLayout[],
  slides: DesignedSlide[],
  { texts }: Palette,
  page: string,
): string[] {
  const soft = drawnColors(layouts, slides, 12).filter(color => luminance(color) < 0.5 && contrast(color, page) > 2)
  if (soft.length > 0) return soft
  const [clearest = '#000000'] = texts.toSorted((one, other) => contrast(other, page) - contrast(one, page))
  return [clearest, mixColor(clearest, page, 0.5)]
}

/** A main colour that a house shows in no tone was left over in its theme, if there is another that it draws in. */
export function isLeftover([main = '']: string[], drawn: string[], seen: string[], page: string): boolean {
  // The tones of a dark page itself would not show on it.
  const isDrawn = drawn.some(color => luminance(page) > 0.1 || contrast(color, page) >= forWords)
  return isDrawn && ![...drawn, ...seen].some(color => hueDistance(color, main) < 0.08)
}

/** Of a theme's further colours, those that the layouts draw in are the company's choice for a usual page. */
export function usedFirst(own: Palette, layouts: TemplateLayout[]): Palette {
  const shown = JSON.stringify(layouts.map(({ bg, deco, title, body }) => [bg, deco, title?.color, body?.color]))
  const [main, ...others] = own.accents
  if (!main || !shown.includes(main)) return own
  const isUnused = (color: string) => Number(!shown.includes(color))
  return { ...own, accents: [main, ...others.toSorted((one, other) => isUnused(one) - isUnused(other))] }
}

/** Where a house's slides show its second colour next to never, the black of its covers or a tone of the main one stands beside that. */
export function withoutRare(own: Palette, slides: ExampleSlide[], page: string): Palette {
  const shown = JSON.stringify(slides.map(({ bg, pieces }) => [bg, pieces]))
  const timesOf = (color: string) => shown.split(color).length - 1
  const [main, second, ...others] = own.accents
  if (!main || !second || slides.length < 4 || timesOf(main) < 8 || timesOf(second) > 0.07 * timesOf(main)) return own
  const isShown = (color: string) => timesOf(color) > 0.1 * timesOf(main)
  const [ink = ''] = own.texts
  const isGround = slides.some(({ bg, layout }) => JSON.stringify(bg ?? layout.bg ?? '').includes(`"fill":"${ink}"`))
  const beside = others.find(isShown) ?? (isGround ? ink : mixColor(main, page, 0.5))
  return { ...own, accents: [main, beside, second, ...others.filter(color => color !== beside)] }
}
