// The one look at a slide after it has been laid out: what a designer would not let pass is mended here, or told to the
// model by slide and element.
import { chroma, contrast, luminance, mixColor } from '../../../shared/slides/colors'
import type { DeckSpec, SlideLayout } from '../../../shared/slides/deck'
import type { Box, LaidSlide, LayoutResult, SlideElement, TextElement, TextRun } from '../../../shared/slides/elements'
import { paragraphShape, runsText } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import { diagramId, diagramSize } from '../drawings/mermaid'
import { svgSize } from '../drawings/svg'
import { areaOf, bottomOf, liesInside, overlapOf, rightOf, seenBox, sum } from '../layouts/pieces/geometry'
import { veilColor, white } from '../layouts/pieces/ink'
import { TextMeasurer } from '../layouts/pieces/measurer'
import { rect } from '../layouts/pieces/shapes'
import { wordsOfText } from '../layouts/pieces/text'
import { describeElement } from '../layouts/pieces/warnings'
import { forLargeWords, forWords } from './colors-on'
import { breakBetweenWords } from './east-asian-lines'
import type { Ground, GroundPainter } from './ground'
import { Clearance } from './keep-clear'
import { fitToRules } from './ruled-page'

/** On these the model places and colours things itself, so it is told. Only what it left to the theme is mended. */
const free: SlideLayout[] = ['canvas', 'html']

const besideTitle = ['Subtitle', 'Authors']

/** Meant to be faint. */
const ornaments = ['Watermark', 'Mark']

interface Looked {
  slide: LaidSlide
  theme: DeckTheme
  m: TextMeasurer
  ground: Ground
  tell(text: string): void
}

export async function lookOver(laid: LayoutResult, deck: DeckSpec, painter: GroundPainter): Promise<void> {
  const m = new TextMeasurer(laid.theme)
  const clearance = new Clearance(laid, painter)
  await clearance.settleTitles()
  for (const [i, slide] of laid.slides.entries()) {
    const layout = deck.slides[i]?.layout ?? 'bullets'
    const tell = (text: string) => laid.warnings.push(`slide ${i + 1} (${layout}): ${text}`)
    const theme = slide.theme ?? laid.theme
    fitToRules(slide, theme, m, free.includes(layout))
    await clearance.dropLostFeet(slide, deck)
    const seenUnder = () =>
      painter.on(
        theme,
        slide.els.filter(({ t, tpl }) => tpl || !['text', 'math', 'table', 'chart'].includes(t)),
      )
    const looked = { slide, theme, m, ground: await seenUnder(), tell }
    if (shadePhotograph(looked)) looked.ground = await seenUnder()
    if (free.includes(layout)) {
      makeLegible(looked, color => color === laid.theme.text)
    } else {
      keepWordsWhole(looked)
      keepLastWordsTogether(looked)
      keepShortWords(looked)
      for (const text of ownTexts(slide)) breakBetweenWords(text, theme, m)
      makeLegible(looked, () => true)
      veilPhotograph(looked)
    }
    tellOfFaintWords(looked)
    tellOfSmallLabels(looked)
    // What is too much for a slide comes out small and crowded: that has been said.
    const isTold = () => laid.warnings.some(text => text.startsWith(`slide ${i + 1} (`))
    if (isTold()) continue
    if (!free.includes(layout)) {
      tellOfSmallWords(looked)
      tellOfCollisions(looked)
    }
    const touching = isTold() ? undefined : await clearance.touching(slide)
    if (touching)
      tell(
        `"${describeElement(touching)}" touches something that the template draws there — shorter text or another layout may keep clear of it`,
      )
    if (clearance.hasEmptyPlate(slide)) tell('what the template draws for a title is empty — give it a title')
  }
  m.done()
}

/** A template has its page numbers as it wants them. */
function ownTexts({ els, theme }: LaidSlide): TextElement[] {
  const others = theme ? [...ornaments, 'Slide Number'] : ornaments
  return els.filter(element => element.t === 'text').filter(({ tpl, name = '' }) => !tpl && !others.includes(name))
}

const kindOf = ({ name, size, color }: TextElement) => `${name} ${size} ${color}`

/** Nobody breaks a word or a number by hand. All words of one kind on a slide keep one size. */
function keepWordsWhole({ slide, theme, m, tell }: Looked): void {
  const shrunk = new Map<string, number>()
  for (const text of ownTexts(slide)) {
    for (const para of text.paras) {
      const { size, indent } = paragraphShape(para, text, theme)
      const pieces = text.nowrap
        ? [runsText(para.runs)]
        : wordsOfText(runsText(para.runs)).flatMap(word => word.split(afterHyphen))
      const look = { size, font: text.font, caps: text.caps, bold: text.bold || para.runs.some(({ bold }) => bold) }
      const longest = m.width(
        pieces.map(piece => ({ runs: [{ text: piece }] })),
        look,
      )
      // A title's typeface is the company's own, and may be replaced by a wider one.
      const scale = ((text.name === 'Title' ? 0.9 : 1) * (text.w - indent)) / longest
      if (scale < 0.995) shrunk.set(kindOf(text), Math.min(scale, shrunk.get(kindOf(text)) ?? 1))
    }
  }
  const tooLong = ownTexts(slide).filter(text => {
    const size = Math.floor(2 * text.size * (shrunk.get(kindOf(text)) ?? 1)) / 2
    const least = Math.max(size, Math.min(text.size, leastSize(text)))
    Object.assign(text, { size: least, line: Math.round((text.line * least) / text.size) })
    return size < least
  })
  if (tooLong[0]) tell(`"${describeElement(tooLong[0])}" has a word that is too long for its place — shorten it`)
}

/** A word alone on the last line of a heading or a quote takes the one before it along. */
function keepLastWordsTogether({ slide, m }: Looked): void {
  for (const text of ownTexts(slide).filter(({ name = '' }) => headings.includes(name))) {
    const [para, ...more] = text.paras
    const words = para && more.length === 0 ? runsText(para.runs).trimEnd() : ''
    const gap = words.lastIndexOf(' ')
    if (!para || gap < 0) continue
    // Most Vietnamese words have two syllables and a space between them.
    const gaps = vietnamese.test(words) ? [gap, words.lastIndexOf(' ', gap - 1)] : [gap]
    let at = 0
    const runs = para.runs.map(run => {
      const start = at
      at += run.text.length
      return {
        before: { ...run, text: run.text.slice(0, Math.max(0, gap - start)) },
        joined: { ...run, text: run.text.replace(/ /g, (space, i) => (gaps.includes(start + i) ? '\u00a0' : space)) },
      }
    })
    const joined = runs.map(run => run.joined)
    // Another program may break a little earlier or later.
    const heights = (runs: TextRun[]) =>
      [1.05, 1, 0.95].map(share => m.text([{ ...para, runs }], share * text.w, text).h)
    const usual = heights(para.runs)
    const isAlone = heights(runs.map(run => run.before)).some((h, i) => h < (usual[i] ?? 0))
    if (isAlone && heights(joined).every((h, i) => h <= (usual[i] ?? 0))) text.paras = [{ ...para, runs: joined }]
  }
}

const headings = ['Title', 'Quote', 'Statement', 'Takeaway']
const vietnamese = /[ạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹ]/i

/** Slavic and Romance languages have words of one letter, which never end a line. */
function keepShortWords({ slide, m }: Looked): void {
  for (const text of ownTexts(slide)) {
    const paras = text.paras.map(para => {
      const runs = para.runs.map(run => ({ ...run, text: run.text.replace(shortWord, '\u00a0') }))
      const heightOf = (runs: TextRun[]) => m.text([{ ...para, runs }], text.w, text).h
      const isChanged = runsText(runs) !== runsText(para.runs)
      return isChanged && heightOf(runs) <= heightOf(para.runs) ? { ...para, runs } : para
    })
    text.paras = paras
  }
}

/** What follows one. In English, only "a" is short. */
const shortWord = /(?<=(?:^|[\s(„«"])[^\P{Ll}a]) (?=\S)/gu

const afterHyphen = /(?<=\p{L}[-–/])(?=\p{L})/u
const leastSize = ({ name }: TextElement) => (name === 'References' ? 9 : 10)

/** Gives words a colour that can be read where they stand. Those of one kind keep one colour. */
function makeLegible({ slide, theme, m, ground }: Looked, isOurs: (color: string) => boolean): void {
  const boxes = new Map<string, Box[]>()
  // The words under a title go together.
  const groupOf = (text: TextElement) => (besideTitle.includes(text.name ?? '') ? text.color : kindOf(text))
  for (const text of ownTexts(slide))
    boxes.set(groupOf(text), [...(boxes.get(groupOf(text)) ?? []), wordsBox(text, m, theme)])
  slide.els = slide.els.map(element => {
    if (element.t !== 'text' && element.t !== 'math') return element
    const places = element.t === 'math' ? [element] : boxes.get(groupOf(element))
    // What a template has at its foot is pale on purpose.
    const isOfTemplate = !!slide.theme && element.t === 'text' && element.name === 'Footer'
    if (!places || element.tpl || isOfTemplate) return element
    const readable = (color: string, { size = element.size, bold }: Partial<TextRun> = {}) =>
      isOurs(color) ? nearest(color, places, bold ? size * 1.25 : size, theme, ground) : color
    if (element.t === 'math') return { ...element, color: readable(element.color) }
    const paras = element.paras.map(para => ({
      ...para,
      runs: para.runs.map(run => (run.color ? { ...run, color: readable(run.color, { ...element, ...run }) } : run)),
    }))
    return { ...element, color: readable(element.color, element), paras }
  })
}

/** The colour itself when it can be read in all the boxes, else the one of the theme's that is most like it. */
function nearest(color: string, boxes: Box[], size: number, theme: DeckTheme, ground: Ground): string {
  const shareOf = (one: string, ratio: number) => sum(boxes.map(box => ground.readable(one, box, ratio))) / boxes.length
  const ratio = size >= 18 ? forLargeWords : 4
  // A little darker, or paler, a colour is still the one that was chosen.
  const tones = [1, 0.9, 0.8, 0.7].map(weight => mixColor(color, theme.text, weight))
  const tone = tones.find(one => shareOf(one, ratio) >= 0.85)
  if (tone || shareOf(color, size >= 30 ? 2.4 : forLargeWords) >= 0.85) return tone ?? color
  const others = [theme.accent, theme.accent2, theme.muted, theme.text, theme.onAccent, '#FFFFFF', '#000000']
  const shares = [color, ...others].map(one => ({ one, share: shareOf(one, ratio) }))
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

/** Pale words on a template's photograph stay as they are: what lies beneath them gets a little darker, without an edge. */
function shadePhotograph({ slide, theme, m, ground }: Looked): boolean {
  const isPaleTitle = (text: TextElement) =>
    text.name === 'Title' &&
    !!slide.bare &&
    luminance(text.color) > 0.8 &&
    ground.readable(text.color, wordsBox(text, m, theme), 2.2) < 0.85
  const small = ownTexts(slide).filter(text => besideTitle.includes(text.name ?? '') || isPaleTitle(text))
  const boxes = small.map(text => wordsBox(text, m, theme))
  const [first] = boxes
  const isOnPicture = ({ x, y }: Box) =>
    slide.els.some(one => one.tpl && one.t === 'image' && liesInside({ x, y, w: 1, h: 1 }, one, 0))
  const isPale = ({ color, size }: TextElement, i: number) =>
    luminance(color) > 0.6 && ground.readable(color, boxes[i] ?? ground.page, size < 22 ? forWords : 4) < 0.85
  if (!first || !isOnPicture(first) || !small.some(isPale)) return false
  const [top, bottom] = [Math.min(...boxes.map(({ y }) => y)), Math.max(...boxes.map(bottomOf))]
  const soft = 0.6 * (bottom - top) + 30
  const band = { ...ground.page, y: top - soft, h: bottom - top + 2 * soft }
  // A white panel or a wave at the foot would turn grey.
  if (ground.readable(white, band, 1.3) < 0.97) return false
  // Black would make the photograph grey.
  const isBusy = boxes.some(box => ground.readable(ground.main(box), box, 1.4) > 0.3)
  const color = mixColor(ground.main(band), veilColor, isBusy ? 0.2 : 0.4)
  const edge = soft / band.h
  const stops = [0, edge, 1 - edge, 1].map(pos => ({ pos, color, alpha: pos % 1 ? (isBusy ? 0.75 : 0.5) : 0 }))
  const at = slide.els.findIndex(({ tpl }) => !tpl)
  slide.els = slide.els.toSpliced(at, 0, { t: 'rect', ...band, grad: { angle: 180, stops }, name: 'Shade' })
  return true
}

/** On a busy photograph no colour makes small words clear: something even has to lie beneath them. */
function veilPhotograph({ slide, theme, m, ground }: Looked): void {
  const small = ownTexts(slide).filter(({ name = '', size }) => besideTitle.includes(name) && size < 26)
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

/** Where the words really stand: a box is often much larger. */
function wordsBox(text: TextElement, m: TextMeasurer, theme: DeckTheme): Box {
  const { x, y, w, h, paras, valign = 'top' } = text
  const [natural, block] = [m.width(paras, text), m.text(paras, w, text)]
  const width = Math.min(w, natural)
  const height = text.nowrap ? text.line * paras.length : Math.min(h, block.h)
  const left = { l: 0, c: 0.5, r: 1 }[paras[0] ? paragraphShape(paras[0], text, theme).align : 'l']
  const above = { top: 0, middle: 0.5, bottom: 1 }[valign]
  const box = { x: x + (w - width) * left, y: y + Math.max(0, h - height) * above, w: width, h: height }
  return text.turn ? seenBox({ ...text, ...box, x: x + (w - width) / 2, y: y + (h - height) / 2 }) : box
}

/** Around slanting words lies much that they don't touch. */
const isAslant = (element: SlideElement) => element.t === 'text' && (element.turn ?? 0) % 90 !== 0

function tellOfFaintWords({ slide, theme, m, ground, tell }: Looked): void {
  const faint = ownTexts(slide).filter(text => {
    const colors = [
      ...new Set([text.color, ...text.paras.flatMap(({ runs }) => runs.flatMap(({ color }) => color ?? []))]),
    ]
    const box = wordsBox(text, m, theme)
    return (text.alpha ?? 1) > 0.5 && colors.every(color => ground.readable(color, box, 2) < 0.5)
  })
  for (const text of faint.slice(0, 4))
    tell(`"${describeElement(text)}" can hardly be read on what lies under it — give it another colour`)
}

function tellOfSmallWords({ slide, tell }: Looked): void {
  const small = ownTexts(slide).find(text => text.size < leastSize(text) && text.name !== 'Label')
  if (small)
    tell(
      `"${describeElement(small)}" is ${small.size} pt, too small to read — say it in fewer words, or split the slide`,
    )
  const table = slide.els.find(element => element.t === 'table' && element.size < 9)
  if (table) tell('its table is set too small to read — fewer rows or columns, or split it')
}

/** The size of letters that a drawing names, in its own units. Diagrams of ours have them all alike. */
function labelSize(code: string): number {
  const sizes = [...code.matchAll(/font-size\s*[:=]\s*["']?([\d.]+)(?:px)?[;"'\s}]/g)].map(([, size]) => Number(size))
  return code.includes(diagramId) ? diagramSize : Math.min(...sizes)
}

function tellOfSmallLabels({ slide, tell }: Looked): void {
  for (const element of slide.els) {
    if (element.t !== 'draw' || element.tpl || element.kind !== 'svg') continue
    const size = (labelSize(element.code) * element.w) / (svgSize(element.code)?.w ?? element.w)
    if (size < 9) {
      const about = Math.max(1, Math.round(size))
      tell(
        `the labels of its drawing come out about ${about} pt, too small to read — give it more room, or fewer boxes in a row`,
      )
    }
  }
}

function tellOfCollisions({ slide, theme, m, ground, tell }: Looked): void {
  const standing = slide.els.flatMap((element): { element: SlideElement; box: Box }[] => {
    if (
      element.tpl ||
      isAslant(element) ||
      ornaments.includes(element.name ?? '') ||
      element.t === 'line' ||
      element.t === 'path'
    )
      return []
    if (element.t === 'rect' || element.t === 'ellipse' || element.w >= ground.page.w - 2) return []
    return [{ element, box: element.t === 'text' ? wordsBox(element, m, theme) : element }]
  })
  const off = standing.find(
    ({ box }) => box.x < -2 || box.y < -2 || rightOf(box) > ground.page.w + 2 || bottomOf(box) > ground.page.h + 2,
  )
  if (off) tell(`"${describeElement(off.element)}" runs off the page — say it in fewer words`)
  const [pair] = standing.flatMap((one, i) =>
    standing.slice(i + 1).flatMap(other => {
      const shared = overlapOf(one.box, other.box)
      return shared.w > 4 && shared.h > 4 && areaOf(shared) > 0.03 * Math.min(areaOf(one.box), areaOf(other.box))
        ? [[one, other]]
        : []
    }),
  )
  const [one, other] = pair ?? []
  if (one && other)
    tell(
      `"${describeElement(one.element)}" runs into "${describeElement(other.element)}" — say it in fewer words, or split the slide`,
    )
}
