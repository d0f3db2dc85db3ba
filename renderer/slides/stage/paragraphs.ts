import type { ParagraphMark, TextElement, TextPara, TextRun } from '../../../shared/slides/elements'
import { hasChinese, hasKorean } from '../../../shared/slides/fonts'
import { paragraphShape, runsText } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import { escapeHtml } from '../../content/texts/escape-html'
import { alignments, css, tag } from '../markup'
import { roundedUp } from './lowered'

export type TextLook = Pick<
  TextElement,
  'size' | 'line' | 'color' | 'font' | 'bold' | 'caps' | 'letter' | 'face' | 'nowrap'
>

/** The typefaces of words that have none of their own. */
export const facesOf = ({ face, font = 'body' }: Pick<TextLook, 'face' | 'font'>, theme: DeckTheme) =>
  face?.css ?? theme[font].css

/** Words are measured and drawn by this one markup, so a box is as tall as what it shows. */
export function paragraphsHtml(paras: readonly TextPara[], look: TextLook, theme: DeckTheme): string {
  const style = css({
    'font-family': facesOf(look, theme),
    'font-weight': look.bold ? '700' : '400',
    color: look.color,
    'text-transform': look.caps === true && 'uppercase',
    'font-variant-caps': look.caps === 'small' && 'small-caps',
    'letter-spacing': look.letter,
    'white-space': look.nowrap ? 'pre' : 'pre-wrap',
    'overflow-wrap': 'anywhere',
    display: 'flow-root', // the space above the first paragraph counts
  })
  return tag('div', { style }, ...paras.map(para => paragraphHtml(para, look, theme)))
}

function paragraphHtml(para: TextPara, look: TextLook, theme: DeckTheme): string {
  const { size, line, rtl, align, indent, mark } = paragraphShape(para, look, theme)
  const style = css({
    position: 'relative',
    top: roundedUp({ size, line }, facesOf(look, theme)),
    direction: rtl && 'rtl',
    'letter-spacing': rtl && !!look.letter && 'normal', // the letters of a word are joined
    'padding-inline-start': indent,
    'margin-block-start': para.before,
    'text-align': alignments[align],
    'word-break': hasKorean(runsText(para.runs)) && 'keep-all',
    'font-size': size,
    'line-height': line,
  })
  const words = para.runs.some(run => run.text) ? runsHtml(para.runs, theme) : '\u200b'
  return tag('div', { style }, mark ? markHtml(mark, size) : '', words)
}

function markHtml({ text, at, color, font, scale }: ParagraphMark, size: number): string {
  const place = { position: 'absolute', 'inset-inline-start': at, top: 0, 'white-space': 'pre' }
  const style = css({ ...place, color, 'font-family': font.css, 'font-size': size * scale })
  // As English: where Arial is missing, a Chinese face would set its bullet in the middle of a wide cell.
  return tag('span', { lang: 'en', style }, escapeHtml(text))
}

export function runsHtml(runs: readonly TextRun[], theme: DeckTheme): string {
  return runs.map(run => tag('span', { style: runStyle(run, theme) }, escapeHtml(run.text))).join('')
}

function runStyle(run: TextRun, theme: DeckTheme): string {
  // Where a Chinese face stands in for a missing one, "don’t" would have a gap as wide as a character.
  const hasWesternQuotes = /[‘’“”]/.test(run.text) && !hasChinese(run.text)
  return css({
    'font-variant-east-asian': hasWesternQuotes && 'proportional-width',
    'font-weight': run.bold !== undefined && (run.bold ? '700' : '400'),
    'font-style': run.italic && 'italic',
    'text-decoration': [run.underline && 'underline', run.strike && 'line-through'].filter(Boolean).join(' ') || false,
    color: run.color,
    'font-family': run.mono ? theme.mono.css : run.face?.css,
    'font-size': run.size ? run.size * (run.script ? 0.7 : 1) : run.script && '70%',
    'vertical-align': run.script && (run.script === 'sup' ? 'super' : 'sub'),
    // Small letters stand on the same line as the others.
    ...((run.size || run.script) && { 'line-height': 0 }),
  })
}
