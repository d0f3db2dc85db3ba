// A page as the search sees it: its running text, its captions, and the pieces that are neither.

import { findBodyTextLines, findFootnotes, findTextColumns } from './body-text'
import { type Area, heightOf, isMostlyIn, type Span, widthOf } from './boxes'
import { type Caption, findCaptions } from './captions'
import type { Drawing, PageContent } from './drawings'
import { findFurniture } from './furniture'
import { findPieces, type Piece } from './pieces'
import { codeFonts, type PdfTextLine, type Type, typeOfText } from './text-lines'

export interface Page extends PageContent, Type {
  /** Words across the page, such as "Draft". */
  stamps: Area[]
  plainFonts: ReadonlySet<string>
  columns: Span[]
  captions: Caption[]
  /** Lines at which a figure or table ends: running text and captions. */
  borders: Set<PdfTextLine>
  pieces: Piece[]
}

interface Paper extends Type {
  /** Those of pages without figures. */
  plainFonts: ReadonlySet<string>
  isFurniture: ReturnType<typeof findFurniture>
}

/** `goesOn`: a table of the page before or after may go on here, without a caption. */
export function readPage(content: PageContent, { isFurniture, ...rest }: Paper, goesOn = false): Page {
  const lines = content.lines.filter(line => !isFurniture(line, content))
  const paper = { ...rest, ...typeOfPage(lines, rest) }
  const { bodySize, codeFonts } = paper
  const columns = findTextColumns({ ...content, lines }, bodySize)
  const furniture = new Set<Area>([...content.turned, ...content.drawings].filter(thing => isFurniture(thing, content)))
  const ruled = content.drawings.filter(drawing => !furniture.has(drawing))
  const footnotes = findFootnotes({ ...content, lines }, ruled, columns, bodySize)
  const drawings = ruled.filter(drawing => drawing !== footnotes?.rule)
  // On a page that lies on its side, the head and foot stand at the sides.
  const turned = content.turned.filter(
    words =>
      !furniture.has(words) && (content.w < content.h || (words.x0 > 0.1 * content.w && words.x1 < 0.9 * content.w)),
  )
  const captions = findCaptions(lines, drawings, paper)
  const text = {
    ...content,
    lines,
    drawings: drawings.filter(one => !isGround(one, captions, drawings, bodySize)),
    turned,
  }
  const captionLines = new Set(captions.flatMap(caption => caption.lines))
  const paragraphs = findBodyTextLines(
    lines.filter(line => !captionLines.has(line)),
    columns,
    bodySize,
    codeFonts,
    captions.filter(({ kind }) => kind === 'table'),
    goesOn,
  )
  const borders = new Set([...paragraphs, ...captionLines, ...(footnotes?.lines ?? [])])
  const pieces = findPieces({ ...text, borders, captionLines, columns, bodySize })
  // What stands in a picture or a frame is no running text.
  for (const { drawn, lines } of pieces) for (const line of lines) if (drawn) borders.delete(line)
  return { ...text, ...paper, stamps: [...furniture], columns, captions, borders, pieces }
}

/** A thesis or manual may hold a paper, in type of its own. So are references, which have a year in each. */
function typeOfPage(lines: readonly PdfTextLine[], { bodySize, codeFonts }: Type): Partial<Type> {
  const long = lines.filter(line => line.text.length > 30 && !codeFonts.has(line.font))
  const isUsual = long.some(({ size }) => Math.abs(size - bodySize) < 0.12 * bodySize)
  const withYear = long.filter(({ text }) => /\b(?:1[89]|20)\d\d\b/.test(text))
  return long.length < 40 || isUsual || withYear.length > 0.3 * long.length ? {} : typeOfText(long)
}

/** A box behind a caption, and behind more than that, is no part of a picture. */
function isGround(
  drawing: Drawing,
  captions: readonly Caption[],
  drawings: readonly Drawing[],
  bodySize: number,
): boolean {
  const held = captions.filter(caption => isMostlyIn(caption, drawing))
  const isOwn = !drawing.frame && held.some(caption => heightOf(drawing) < heightOf(caption) + 2 * bodySize)
  const holds = (one: Area) => one !== drawing && heightOf(one) > 30 && widthOf(one) > 30 && isMostlyIn(one, drawing)
  return held.length > 0 && (isOwn || drawings.some(one => holds(one) && !isMostlyIn(drawing, one)))
}

export function readPaper(texts: readonly PageContent[]): Paper {
  const lines = texts.flatMap(({ lines }) => lines)
  const code = codeFonts(lines)
  // Slides say the same at their edges again and again.
  const isDeck = texts.every(({ w, h }) => w > h)
  const said = isDeck ? [...new Map(lines.map(line => [line.text, line])).values()] : lines
  const type = {
    ...typeOfText(said.filter(({ font }) => !code.has(font))), // a manual may hold its program
    codeFonts: code,
  }
  const plain = texts.filter(text => !hasCaptions(text, type))
  return {
    ...type,
    plainFonts: new Set(plain.flatMap(text => text.lines.map(({ font }) => font))),
    isFurniture: findFurniture(texts),
  }
}

export const hasCaptions = ({ lines, drawings }: PageContent, type: Type) =>
  findCaptions(lines, drawings, type).length > 0
