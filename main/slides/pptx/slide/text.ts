import { clamp } from '../../../../shared/basics/values'
import { type Attributes, el, escapeXml, wrap } from '../../../../shared/office/write-xml'
import type { ParagraphMark, TextElement, TextPara, TextPlace, TextRun } from '../../../../shared/slides/elements'
import { hasKorean } from '../../../../shared/slides/fonts'
import { languageOf } from '../../../../shared/slides/language'
import { pageNumberField } from '../../../../shared/slides/own-layouts'
import { paragraphShape, runsLeftwards, runsText } from '../../../../shared/slides/paragraphs'
import { identity, type ShapeContext, type SlideWriteContext } from './context'
import { position, presetGeometry } from './geometry'
import { color, noFill, noOutline, solidFill, typefaces } from './paint'
import { centipoints, emu, percent, type Scaled } from './units'

export type TextLook = Pick<TextElement, 'size' | 'line' | 'color' | 'bold' | 'font' | 'letter' | 'face' | 'alpha'>

const anchors = { top: 't', middle: 'ctr', bottom: 'b' }
const alignments = { l: 'l', c: 'ctr', r: 'r' }
const baselines = { sup: 30000, sub: -25000 }

/** Other programs measure words a hair wider than the browser did; without this a full line would break early. */
const slack = 2

/** Says everything itself, since what its layout has for words was not measured. */
export function writeTextBox(text: TextElement, context: ShapeContext): string {
  const { fills, x, y, w, h } = text
  const body = {
    rot: 0,
    vert: 'horz',
    wrap: text.nowrap ? 'none' : 'square',
    ...{ lIns: 0, tIns: 0, rIns: 0, bIns: 0 },
    numCol: 1,
    anchor: anchors[text.valign ?? 'top'],
    anchorCtr: 0,
    rtlCol: 0,
  }
  const paras = text.paras.length > 0 ? text.paras : [{ runs: [] }] // a text body must have one
  // Where a wider typeface takes the place of its own, a title gets smaller instead of running into the points.
  const isLine = fills && !paras.some(({ bullet, number }) => bullet || number !== undefined)
  return wrap(
    'p:sp',
    wrap('p:nvSpPr', el('p:cNvPr', identity(text.name || 'Text', context)), kindOfBox(fills)),
    wrap(
      'p:spPr',
      position({ x, y, w: w + slack, h: h + slack }, context, text.turn),
      presetGeometry('rect'),
      noFill,
      fills && noOutline,
    ),
    wrap(
      'p:txBody',
      el('a:bodyPr', body, isLine ? '<a:normAutofit/>' : '<a:noAutofit/>'),
      fills || text.caps ? lettersIn(text.caps === true ? 'all' : text.caps || 'none') : '<a:lstStyle/>',
      ...paras.map(para => writeParagraph(para, text, context)),
    ),
  )
}

/** `locks`: what can't be done to it, besides putting it into a group. */
export function kindOfBox(place: TextPlace | undefined, locks: Attributes = {}): string {
  if (!place) return '<p:cNvSpPr txBox="1"/><p:nvPr/>'
  return wrap('p:cNvSpPr', el('a:spLocks', { noGrp: 1, ...locks })) + wrap('p:nvPr', markOfPlace(place))
}

export const markOfPlace = (place: TextPlace | undefined) => place && el('p:ph', { type: place.type, idx: place.idx })

/** Capitals and the like would be inherited, and take more room than was measured. */
function lettersIn(cap: 'all' | 'small' | 'none'): string {
  const look = el('a:defRPr', { i: 0, u: 'none', strike: 'noStrike', cap, spc: 0, baseline: 0 })
  return wrap('a:lstStyle', ...[1, 2].map(level => wrap(`a:lvl${level}pPr`, look)))
}

/** Lines are a fixed distance apart, so that the words are as tall in any typeface as they were laid out. */
export function writeParagraph(para: TextPara, look: TextLook, context: SlideWriteContext): string {
  const { size, line, rtl, align, indent, mark } = paragraphShape(para, look, context.theme)
  const words = runsText(para.runs)
  const own = { ...look, size }
  const spacing = (name: string, points: number) =>
    wrap(name, el('a:spcPts', { val: clamp(centipoints(points, context), 0, 158_400) }))
  const settings = el(
    'a:pPr',
    {
      lvl: para.level || undefined,
      algn: alignments[align],
      rtl: rtl ? 1 : 0,
      marL: Math.max(0, emu(indent, context)),
      indent: mark ? emu(mark.at - indent, context) : 0,
      // Korean templates let words be broken anywhere.
      latinLnBrk: hasKorean(words) ? 0 : undefined,
    },
    spacing('a:lnSpc', line),
    spacing('a:spcBef', para.before ?? 0),
    spacing('a:spcAft', 0),
    mark ? bullet(mark, para.number) : '<a:buNone/>',
  )
  return wrap(
    'a:p',
    settings,
    ...para.runs.map(run => run.text && writeTextRuns(run, words, own, context)),
    el('a:endParaRPr', { ...languageOf(words, '', context.languages), sz: fontSize(size, context), dirty: 0 }),
  )
}

function bullet(mark: ParagraphMark, number: number | undefined): string {
  // PowerPoint counts only from 1 to 32767: any other number is a mark that stays as it is.
  const counted = number !== undefined && number === clamp(Math.round(number), 1, 32767)
  return [
    wrap('a:buClr', color(mark.color)),
    el('a:buSzPct', { val: percent(mark.scale) }),
    el('a:buFont', { typeface: mark.font.name }),
    counted ? el('a:buAutoNum', { type: 'arabicPeriod', startAt: number }) : el('a:buChar', { char: mark.text }),
  ].join('')
}

/** Fields of one kind may share their id. */

function writeTextRuns(run: TextRun, around: string, look: TextLook, context: SlideWriteContext): string {
  const { theme } = context
  const ownFace = run.face ?? look.face
  const faces =
    run.mono || look.font === 'mono'
      ? { latin: theme.mono.latin, ea: theme.body.ea }
      : (ownFace ?? theme[look.font ?? 'body'])
  const language = languageOf(run.text, around, context.languages)
  const attributes = {
    ...language,
    // As Chinese, its quotation marks would not be in the Latin face in which they were measured.
    ...(ownFace && language.lang.startsWith('zh') && { lang: 'en-US' }),
    sz: fontSize(run.size ?? look.size, context),
    b: (run.bold ?? look.bold) ? 1 : 0,
    i: run.italic ? 1 : 0,
    u: run.underline && 'sng',
    strike: run.strike && 'sngStrike',
    // The letters of an Arabic word are joined.
    spc:
      look.letter && !runsLeftwards(around) ? clamp(centipoints(look.letter, context), -400_000, 400_000) : undefined,
    baseline: run.script && baselines[run.script],
    dirty: 0,
  }
  const settings = el('a:rPr', attributes, solidFill(run.color ?? look.color, look.alpha), typefaces(faces))
  if (run.isPageNumber)
    return el('a:fld', { id: pageNumberField, type: 'slidenum' }, settings, wrap('a:t', escapeXml(run.text)))
  return linesOf(run.text)
    .map(line => wrap('a:r', settings, wrap('a:t', escapeXml(line))))
    .join(wrap('a:br', settings))
}

const fontSize = (points: number, scale: Scaled) => clamp(centipoints(points, scale), 100, 400_000)

export function linesOf(text: string): string[] {
  return text.split(/\r\n?|\n/)
}
