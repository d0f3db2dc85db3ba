// Words get a colour that can be read where they stand; on photographs, what lies beneath them changes.
import { chroma, contrast, luminance, mixColor } from '../../../shared/slides/colors'
import type { Box, TextElement, TextPara, TextRun } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { bottomOf, liesInside, rightOf, sum } from '../layouts/pieces/geometry'
import { veilColor, white } from '../layouts/pieces/ink'
import { rect } from '../layouts/pieces/shapes'
import { asWritten, forLargeWords, forWords, isAsDesigned, readableOn } from './colors-on'
import type { Ground } from './ground'
import { besideTitle, kindOf, type Looked, linesOn, textsOnGround, wordsBox } from './looked'
import { bandAround, shadeIn } from './soft-band'

/** Gives words a colour that can be read where they stand. Those of one kind keep one colour. */
export function makeLegible(looked: Looked, isOurs: (color: string) => boolean): void {
  const { slide, theme, ground } = looked
  const boxes = new Map<string, Box[]>()
  // The words under a title go together.
  const groupOf = (text: TextElement) => (besideTitle.includes(text.name ?? '') ? text.color : kindOf(text))
  const { accentOfWords } = slide.theme ?? {}
  const isAsWritten = (color: string, places: Box[]) =>
    color === accentOfWords && shareOf(color, places, asWritten, ground) >= 0.85
  const lines = new Map(textsOnGround(slide).map(text => [text, linesOn(looked, text)]))
  for (const [text, own] of lines) boxes.set(groupOf(text), [...(boxes.get(groupOf(text)) ?? []), ...own])
  slide.els = slide.els.map(element => {
    if (element.t !== 'text' && element.t !== 'math') return element
    if (element.t === 'text' && element.highlight) return onHighlight(element, element.highlight)
    const places = element.t === 'math' ? [element] : boxes.get(groupOf(element))
    // What a template has at its foot is pale on purpose.
    const isOfTemplate = !!slide.theme && element.t === 'text' && ['Footer', 'Date'].includes(element.name ?? '')
    if (!places || element.tpl || isOfTemplate || (element.t === 'text' && element.inherits)) return element
    const own = element.t === 'text' ? lines.get(element) : undefined
    const readable = (color: string, { size = element.size, bold }: Partial<TextRun> = {}) => {
      if (!isOurs(color) || isAsWritten(color, places)) return color
      const seen = asSeen({ size, bold })
      const alike = nearest(color, places, seen, theme, ground)
      // From black to white, the ground may leave none that can be read in all places.
      const isLost = own?.some(line => ground.readable(alike, line, 2.4) < 0.5)
      return own && isLost ? nearest(color, own, seen, theme, ground) : alike
    }
    if (element.t === 'math') return { ...element, color: readable(element.color) }
    const paras = element.paras.map(para => ({
      ...para,
      runs: para.runs.map(run => (run.color ? { ...run, color: readable(run.color, { ...element, ...run }) } : run)),
    }))
    const isFine =
      !!slide.theme &&
      element.name === 'Title' &&
      luminance(element.color) > 0.02 &&
      isAsDesigned(least => shareOf(element.color, places, least, ground))
    return { ...element, color: isFine ? element.color : readable(element.color, element), paras }
  })
}

/** The place has a colour for its words that suits the highlight; stressed ones may have another. */
function onHighlight(text: TextElement, highlight: string): TextElement {
  const runs = ({ runs }: TextPara) =>
    runs.map(run => ({ ...run, color: run.color && readableOn(highlight, [run.color, text.color], forLargeWords) }))
  return { ...text, paras: text.paras.map(para => ({ ...para, runs: runs(para) })) }
}

/** The share of all these lines on which words of that colour reach the contrast. */
function shareOf(color: string, lines: Box[], ratio: number, ground: Ground): number {
  return sum(lines.map(line => ground.readable(color, line, ratio) * line.w)) / sum(lines.map(({ w }) => w))
}

const asSeen = ({ size, bold }: Pick<TextElement, 'size' | 'bold'>) => (bold ? size * 1.25 : size)

/** Plain red on white, in which people mark things, has hardly 4. */
const leastChosen = 3.6

/** Figures as large as a title may be faint, as signs behind what is said. */
export function leastContrast({ size, bold, paras: [first] }: TextElement): number {
  const seen = asSeen({ size, bold: bold || first?.runs[0]?.bold })
  return seen >= 40 ? 2 : Math.min(leastChosen, leastAt(seen))
}

const leastAt = (size: number) => (size >= 18 ? forLargeWords : 4)

/** The colour itself when it can be read in all the boxes, else the one of the theme's that is most like it. */
function nearest(color: string, boxes: Box[], size: number, theme: DeckTheme, ground: Ground): string {
  const share = (one: string, ratio: number) => shareOf(one, boxes, ratio, ground)
  const ratio = leastAt(size)
  // A little darker, or paler, a colour is still the one that was chosen.
  const tones = [1, 0.9, 0.8, 0.7].map(weight => mixColor(color, theme.text, weight))
  const tone = tones.find(one => share(one, ratio) >= 0.85)
  // Nobody chose black where white is clearer.
  const isLeftOver = luminance(color) < 0.02 && share(white, forWords) > 0.6
  if (!isLeftOver && (tone || share(color, size >= 20 ? 2.4 : forLargeWords) >= 0.85)) return tone ?? color
  // In the grey of sources, what was written in a strong colour or a clearer one would look switched off.
  const isStronger = chroma(color) >= 40 || contrast(color, theme.bg) > contrast(theme.muted, theme.bg)
  const ofTheme = [theme.accent, theme.accent2, ...(isStronger ? [] : [theme.muted]), theme.text, theme.onAccent]
  const others = [...ofTheme, '#FFFFFF', '#000000']
  const shares = [color, ...others].map(one => ({ one, share: share(one, ratio) }))
  const isGrey = (one: string) => chroma(one) < 40
  // In place of white, black or a grey is less of a change than a colour.
  const fine = shares
    .filter(({ share }) => share >= 0.9)
    .sort((a, b) => contrast(a.one, color) - contrast(b.one, color))
    .sort((a, b) => (isGrey(color) ? Number(isGrey(b.one)) - Number(isGrey(a.one)) : 0))
  const [clearest] = fine.length > 0 ? fine : shares.toSorted((a, b) => b.share - a.share)
  // On a ground of all tones nothing is clear, and what is hardly clearer is not worth another colour.
  return clearest && clearest.share > (shares[0]?.share ?? 0) + 0.2 ? clearest.one : color
}

/** A table or a chart in the colours of the page would be lost on a panel of another colour. */
export function suitPanels({ slide, theme, ground }: Looked): void {
  slide.els = slide.els.map(element => {
    if (element.tpl || (element.t !== 'table' && element.t !== 'chart')) return element
    const bg = ground.main(element)
    const isEven = ground.readable(bg, element, 1.3) < 0.15
    if (!isEven || ground.readable(theme.text, element, forLargeWords) >= 0.5) return element
    // A house mostly has a dark colour of its own in place of black.
    const dark = theme.series.filter(color => luminance(color) < 0.03)
    return { ...element, ground: { bg, text: readableOn(bg, [white, ...dark]) } }
  })
}

/** The words of a table or a chart have one colour, which a ground that runs from black to white needs paper for. */
export function putOnPaper({ slide, theme, ground }: Looked): void {
  slide.els = slide.els.flatMap(element => {
    if (element.tpl || (element.t !== 'table' && element.t !== 'chart')) return element
    if (element.ground || ground.readable(theme.text, element, forLargeWords) >= 0.85) return element
    const { x, y, w, h } = element
    const box = { x: x - 10, y: y - 8, w: w + 20, h: h + 16 }
    const fill = luminance(theme.text) < 0.3 ? white : veilColor
    // A chart keeps lines away from its numbers in the colour behind them.
    if (slide.theme) slide.theme = { ...slide.theme, bg: fill }
    return [rect(box, fill, { alpha: 0.8, radius: 6, name: 'Sheet' }), element]
  })
}

/** Pale words on a template's photograph stay as they are: what lies beneath them gets a little darker, without an edge. */
export function shadePhotograph({ slide, theme, m, ground }: Looked): boolean {
  const isPaleTitle = (text: TextElement) =>
    text.name === 'Title' &&
    !!slide.bare &&
    luminance(text.color) > 0.8 &&
    ground.readable(text.color, wordsBox(text, m, theme), 2.2) < 0.85
  const small = textsOnGround(slide).filter(text => besideTitle.includes(text.name ?? '') || isPaleTitle(text))
  const boxes = small.map(text => wordsBox(text, m, theme))
  const [first] = boxes
  const isOnPicture = ({ x, y }: Box) =>
    slide.els.some(one => one.tpl && one.t === 'image' && liesInside({ x, y, w: 1, h: 1 }, one, 0))
  const isPale = ({ color }: TextElement, i: number) =>
    luminance(color) > 0.6 && ground.readable(color, boxes[i] ?? ground.page, forLargeWords) < 0.85
  if (!first || !isOnPicture(first) || !small.some(isPale)) return false
  const band = bandAround(boxes, ground.page)
  // A white panel or a wave at the foot would turn grey.
  if (ground.readable(white, band.box, 1.3) < 0.97) return false
  // Black would make the photograph grey.
  const isBusy = boxes.some(box => ground.readable(ground.main(box), box, 1.4) > 0.3)
  const color = mixColor(ground.main(band.box), veilColor, isBusy ? 0.2 : 0.4)
  const at = slide.els.findIndex(({ tpl }) => !tpl)
  slide.els = slide.els.toSpliced(at, 0, shadeIn(band, color, isBusy ? 0.75 : 0.5))
  return true
}

/** On a busy photograph no colour makes small words clear: something even has to lie beneath them. */
export function veilPhotograph({ slide, theme, m, ground }: Looked): void {
  const small = textsOnGround(slide).filter(({ name = '', size }) => besideTitle.includes(name) && size < 26)
  const boxes = small.map(text => wordsBox(text, m, theme))
  const isLost = ({ color }: TextElement, i: number) => {
    const box = boxes[i] ?? ground.page
    return ground.readable(color, box, 3.5) < 0.75 && ground.readable(ground.main(box), box, 1.4) > 0.25
  }
  const [first] = small
  if (!first || !small.some(isLost)) return
  const [x, y] = [Math.min(...boxes.map(box => box.x)) - 12, Math.min(...boxes.map(box => box.y)) - 6]
  const [w, h] = [Math.max(...boxes.map(rightOf)) + 12 - x, Math.max(...boxes.map(bottomOf)) + 8 - y]
  const veil = rect({ x, y, w, h }, veilColor, { alpha: 0.6, radius: 6, name: 'Veil' })
  slide.els = slide.els.flatMap(element => {
    const words = small.find(text => text === element)
    return words ? [...(words === first ? [veil] : []), { ...words, color: white }] : element
  })
}
