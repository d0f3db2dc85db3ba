// As on a poster, each line of a title may stand on a strip of its own, which is as long as that line was. New words need
// other strips: they get the colour of the old ones right behind them, in however many lines.
import type { Box, SlideElement } from '../../../../../shared/slides/elements'
import type { FrameBox } from '../../../../../shared/slides/template-frames'
import { middleAcross, middleDown, rightOf, spanOf } from '../../../layouts/pieces/geometry'
import { turnOf } from '../../drawing/placement'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import type { SlideWord } from '../slide-word'
import { monogram, wordmark } from './old-words'

interface Strip {
  piece: SlidePiece
  word: SlideWord
  fill: string
  box: Box
  turn: number
}

export function withMarkedTitle(cover: ExampleSlide, others: ExampleSlide[]): ExampleSlide {
  const strips = cover.pieces.flatMap(piece => stripIn(piece) ?? [])
  const largest = Math.max(...cover.pieces.flatMap(({ words }) => words.map(({ size }) => size)))
  const [first, ...more] = strips.filter(({ word }) => word.size === largest)
  const isAlike = ({ fill, turn }: Strip) => fill === first?.fill && Math.abs(turn - first.turn) < 1
  if (!first || more.length === 0 || !more.every(isAlike)) return cover
  const lines = [first, ...more]
  const title = {
    ...first.word,
    text: lines.map(({ word }) => word.text).join(' '),
    isAslant: false,
    box: { ...first.word.box, ...placeOf(lines, cover.layout.context.page), highlight: first.fill },
  }
  const marked = ({ word, fill }: Strip) => ({ ...word, box: { ...word.box, highlight: fill } })
  const pieces = cover.pieces.flatMap((piece): SlidePiece[] => {
    const strip = strips.find(one => one.piece === piece)
    if (!strip) return [isOfHouse(piece, others) ? { words: [], look: piece.whole } : piece]
    if (strip === first) return [{ words: [title] }]
    return lines.includes(strip) ? [] : [{ words: [marked(strip)] }]
  })
  return { ...cover, pieces }
}

/** Its initials on a plate stay, and are no line under the title. */
function isOfHouse({ words: [word, ...more] }: SlidePiece, others: ExampleSlide[]): boolean {
  const isSaid = ({ pieces }: ExampleSlide) => pieces.some(({ words }) => words.some(({ text }) => text === word?.text))
  return !!word && more.length === 0 && isShortName(word) && others.some(isSaid)
}

const isShortName = ({ text }: SlideWord) => monogram.test(text) || wordmark.test(text)

/** A filled shape around a single line. */
function stripIn(piece: SlidePiece): Strip | undefined {
  const [[word, ...others], [element, ...more]] = [piece.words, piece.look?.els ?? []]
  const fill = element && fillOf(element)
  const box = piece.look?.box
  if (!word || !fill || !box || word.ph || others.length + more.length > 0) return undefined
  const isOneLine = box.h < 2.2 * word.size && box.w > 2 * box.h
  return isOneLine && !isShortName(word) ? { piece, word, fill, box, turn: box.rot ?? 0 } : undefined
}

function fillOf(element: SlideElement): string | undefined {
  if (element.t === 'rect') return element.alpha ? undefined : element.fill
  return element.t === 'draw' ? / fill="(#[\dA-F]{6})"/i.exec(element.code ?? '')?.[1] : undefined
}

/** All that the strips take, slanting as they do, and on to the other margin of the page. */
function placeOf(strips: Strip[], page: Box): Pick<FrameBox, 'x' | 'y' | 'w' | 'h' | 'turn' | 'align' | 'anchor'> {
  const turn = strips[0]?.turn ?? 0
  const [cos, sin] = turnOf(turn)
  const upright = strips.map(({ box }) => {
    const [across, down] = [middleAcross(box), middleDown(box)]
    return { ...box, x: across * cos + down * sin - box.w / 2, y: down * cos - across * sin - box.h / 2 }
  })
  const { x, y, h } = spanOf(upright) ?? page
  const start = Math.min(...strips.map(({ box }) => box.x))
  const w = Math.max(page.w - 2 * start, ...upright.map(box => rightOf(box) - x))
  const [across, down] = [x + w / 2, y + h / 2]
  const middle = { x: across * cos - down * sin, y: across * sin + down * cos }
  return {
    x: middle.x - w / 2,
    y: middle.y - h / 2,
    w,
    h,
    turn: turn || undefined,
    align: 'l',
    anchor: 'bottom',
  }
}
