/*
 * Turns notes at the end of a web page into footnotes. Links whose target is named like a note are
 * paired with the paragraphs at those targets; the links get numbers, and the paragraphs leave the
 * page. It changes the page's blocks and runs in place, and returns the notes in the order of
 * their numbers.
 */
import type { Block, Paragraph, Run, WrittenPage } from '../../in-page/records'
import { paragraphsIn } from './word-looks'

const noteId = /^(?:fn|footnote|endnote|note|脚注|注)[-_:]?\d+$/i
const notesTitle = /^(?:(?:foot|end)?notes?|脚注|注释|注)[:：]?$/i

/** Footnotes stand at the end of a web page, and links lead to them. Takes them out, to be written below their pages. */
export function takeNotes(page: WrittenPage): Paragraph[] {
  const marks = new Map<string, Run>()
  const paragraphs = paragraphsIn(page.blocks)
  for (const run of paragraphs.flatMap(({ runs }) => runs)) {
    // A link such as "#3" holds an index into `page.targets`; the name found there must look like
    // "fn-3". "fnref3" doesn't match, so ways back are no marks.
    const isNote = run.link?.startsWith('#') && noteId.test(page.targets[Number(run.link.slice(1))] ?? '')
    if (isNote && run.link && !marks.has(run.link)) marks.set(run.link, run)
  }
  const notes = page.blocks.flatMap(block => {
    const target = block.kind === 'paragraph' ? block.targets?.find(one => marks.has(`#${one}`)) : undefined
    const mark = marks.get(`#${target}`)
    // A paragraph that holds the mark itself is text, not its note.
    return block.kind === 'paragraph' && mark && !block.runs.includes(mark) ? [{ block, mark }] : []
  })
  const [first] = notes
  if (!first) return []
  notes.forEach(({ mark }, i) => {
    mark.note = i + 1
    mark.link = undefined
  })
  const start = page.blocks.indexOf(first.block)
  const taken = new Set<Block>(notes.map(({ block }) => block))
  for (const above of page.blocks.slice(Math.max(0, start - 2), start)) {
    const text = above.kind === 'paragraph' ? above.runs.map(run => run.text).join('') : undefined
    if (text === '' || notesTitle.test(text ?? '')) taken.add(above) // a line, or "Notes"
  }
  page.blocks = page.blocks.filter(block => !taken.has(block))
  return notes.map(({ block }) => ({
    ...block,
    item: undefined,
    tabs: undefined,
    indent: noIndent,
    runs: wordsOf(block),
  }))
}

const noIndent = { left: 0, right: 0, first: 0 }

/** Without the number that was typed before them, and the way back. */
function wordsOf({ runs }: Paragraph): Run[] {
  // Drops "↩" or "1" when it links within the page, but keeps a link with two letters in a row.
  const own = runs.filter(({ link, text }) => !(link?.startsWith('#') && !/\p{L}{2}/u.test(text)))
  return own.map((run, i) => (i === 0 ? { ...run, text: run.text.replace(/^\s*[[(]?\d*[\])]?\.?\s*/, '') } : run))
}
