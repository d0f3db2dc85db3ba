import { wordsOf } from '../../../../shared/edits/line-runs'
import { elementsIn } from '../../../../shared/office/write-xml'
import type { WordLine } from './word-paragraphs'

/** What moves as a whole: a paragraph, a table, or all that one field reaches over. */
interface Block {
  markup: string
  lines: string[]
}

/**
 * Puts the paragraphs and tables of a document into the order in which a new text has them, so that each takes its look,
 * pictures and cells along. Those with other words now go with the neighbour beside which most of their words stand.
 */
export function inOrderOf(next: readonly string[], xml: string, lines: readonly WordLine[]): string {
  if (!xml.includes('</w:body>')) return xml
  const { start, end, elements } = bodyIn(xml)
  const blocks = blocksIn(elements, xml, start, lines)
  const places = placesOf(blocks, next)
  const known = places.filter(place => place !== undefined)
  if (known.every((place, i) => i === 0 || place > (known[i - 1] ?? 0))) return xml

  /** How many letters of it stand in words that are there, too. */
  const likeness = (lines: readonly string[], at: number) => {
    const there = new Set(wordsOf(next.slice(Math.max(0, at), at + lines.length).join(' ')))
    return wordsOf(lines.join(' '))
      .filter(word => /[\p{L}\p{N}]/u.test(word) && there.has(word))
      .join('').length
  }
  /** For each block, where it would stand above the next one that is known. */
  const below: { group: number; at: number }[] = []
  let nearest = { group: next.length, at: next.length - 1 }
  for (const [i, { lines }] of [...blocks.entries()].reverse()) {
    const place = places[i]
    nearest = place === undefined ? { ...nearest, at: nearest.at - lines.length } : { group: place, at: place }
    below[i] = nearest
  }
  let above = { group: -1, at: 0 }
  const moved = blocks.map(({ markup, lines }, i) => {
    const under = below[i] ?? above
    const goesBelow =
      places[i] !== undefined || above.group === under.group || likeness(lines, under.at) > likeness(lines, above.at)
    const { group, at } = goesBelow ? under : above
    above = { group, at: at + lines.length }
    return { markup, group }
  })
  moved.sort((one, other) => one.group - other.group)
  return xml.slice(0, start) + moved.map(({ markup }) => markup).join('') + xml.slice(end)
}

/** What stands before the settings of the last pages. */
export function bodyIn(xml: string): { start: number; end: number; elements: string[] } {
  const start = xml.indexOf('>', xml.indexOf('<w:body')) + 1
  const elements = elementsIn(xml.slice(start, xml.lastIndexOf('</w:body>')))
  const page = elements.at(-1)?.startsWith('<w:sectPr') ? elements.pop() : undefined
  return { start, end: xml.lastIndexOf(page ?? '</w:body>'), elements }
}

function blocksIn(elements: readonly string[], xml: string, start: number, lines: readonly WordLine[]): Block[] {
  const blocks: Block[] = []
  let [end, line, openFields] = [start, 0, 0]
  for (const markup of elements) {
    end = xml.indexOf(markup, end) + markup.length
    const from = line
    while ((lines[line]?.end?.start ?? Infinity) < end) line++
    const own = lines.slice(from, line).map(({ text }) => text)
    const last = blocks.at(-1)
    if (openFields > 0 && last) {
      last.markup += markup
      last.lines.push(...own)
    } else blocks.push({ markup, lines: own })
    openFields += markup.split('w:fldCharType="begin"').length - markup.split('w:fldCharType="end"').length
  }
  return blocks
}

/** Where the text of each stands now, if there is one such text before and after. */
function placesOf(blocks: readonly Block[], next: readonly string[]): (number | undefined)[] {
  const [before, after] = [blocks.flatMap(({ lines }) => lines), next].map(singleLines)
  return blocks.map(({ lines }) => {
    const sign = lines.findIndex(text => before?.has(text) && after?.has(text))
    const place = (after?.get(lines[sign] ?? '') ?? -1) - sign
    return sign >= 0 && lines.every((text, i) => text === next[place + i]) ? place : undefined
  })
}

/** Those that stand there once, with their places. */
function singleLines(lines: readonly string[]): Map<string, number> {
  const places = new Map<string, number>()
  const doubles = new Set<string>()
  for (const [i, text] of lines.entries()) {
    if (places.has(text)) doubles.add(text)
    places.set(text, i)
  }
  return new Map([...places].filter(([text]) => text.trim() && !doubles.has(text)))
}
