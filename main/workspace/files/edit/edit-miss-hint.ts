import { plainMarks } from '../../../../shared/edits/plain-signs'
import { translate } from '../../../../shared/texts/translate'

/** What the model reads when the text it wanted to replace is not in the file: why, and what the file says instead. */
export function editMissHint(text: string, wanted: string): string {
  const lines = text.split('\n')
  const wantedLines = wanted.split('\n')
  const passage: Passage = { lines, file: normalised(lines), wanted: normalised(wantedLines) }
  return (
    hintOfSpaces(passage) ??
    hintOfPlace(passage, wantedLines.length) ??
    hintOfLikeness(passage, wantedLines.length) ??
    translate(
      '没在文件里找到 old_string，文件里也没有相近的内容（文件共 {0} 行）。请先用 read_file 或 search_files 找到要改的那段的准确原文。',
      lines.length - Number(text.endsWith('\n')),
    )
  )
}

interface Line {
  /** Its place in the file. */
  index: number
  /** Its text, with every run of white space as one space. */
  text: string
}

interface Passage {
  /** The file's lines as they are. */
  lines: string[]
  /** The file's lines that say something. */
  file: Line[]
  wanted: Line[]
}

/** Only white space differs. */
function hintOfSpaces({ lines, file, wanted }: Passage): string | null {
  if (wanted.length === 0) return null
  const last = wanted.length - 1
  const fits = (line: string, part: string, i: number) => {
    if (last === 0) return line.includes(part)
    if (i === 0) return line.endsWith(part)
    return i === last ? line.startsWith(part) : line === part
  }
  const start = file
    .slice(0, Math.max(0, file.length - last))
    .findIndex((_, at) => wanted.every(({ text }, i) => fits(file[at + i]?.text ?? '', text, i)))
  if (start < 0) return null
  const found = excerpt(lines, file[start]?.index ?? 0, file[start + last]?.index ?? 0)
  return translate(
    'old_string 和文件里的内容只差在空格、缩进或换行上（比如 Tab 和空格、行尾空格）。文件里{0}的原文如下，照它逐字复制 old_string 再试：\n{1}',
    found.name,
    found.text,
  )
}

/** Repeated lines, such as closing brackets, would vote for every place. */
const mostPlaces = 50
/** Shorter lines say nothing about a place. */
const isTelling = ({ text }: Line) => text.length >= 3

/** The passage has changed: most of its lines that are still there stand at the same distance from each other. */
function hintOfPlace({ lines, file, wanted: all }: Passage, length: number): string | null {
  const places = new Map<string, number[]>()
  for (const { text, index } of file.filter(isTelling)) {
    const known = places.get(text)
    if (!known) places.set(text, [index])
    else if (known.length < mostPlaces) known.push(index)
  }
  const wanted = all.filter(isTelling)
  const votes = new Map<number, number>()
  for (const { text, index } of wanted) {
    for (const place of places.get(text) ?? []) votes.set(place - index, (votes.get(place - index) ?? 0) + 1)
  }
  const [best] = [...votes].sort(([, a], [, b]) => b - a)
  if (!best) return null
  const [offset, count] = best
  const found = excerpt(lines, offset - 2, offset + length + 2)
  return translate(
    '没在文件里找到 old_string（需要逐字一致）。它的 {0} 行里有 {1} 行出现在文件{2}附近，文件现在的内容是：\n{3}\n\n可能是这段已经改过了，或者 old_string 里有几行和文件不一样。请按上面的原文重新写 old_string。',
    wanted.length,
    count,
    found.name,
    found.text,
  )
}

/** No line is as it was: the one that is most like the longest of those that were wanted. */
function hintOfLikeness({ lines, file, wanted }: Passage, length: number): string | null {
  const [longest] = wanted.filter(isTelling).sort((a, b) => b.text.length - a.text.length)
  if (!longest) return null
  const wantedWords = withoutNumbers(longest.text)
  const alike = file.filter(({ text }) => withoutNumbers(text).includes(wantedWords))
  if (alike.length > 1) {
    return translate(
      '没在文件里找到 old_string（需要逐字一致）。这几行只差在数字上：\n{0}\n\n请照其中一行的原文重新写 old_string。',
      alike
        .slice(0, mostAlike)
        .map(({ index }) => `${index + 1}: ${lines[index]?.slice(0, 300)}`)
        .join('\n'),
    )
  }
  let best = { likeness: 0.5, index: -1 }
  for (const { text, index } of file) {
    const words = withoutNumbers(text)
    const likeness = words.includes(wantedWords) ? 1 : likenessOf(words, wantedWords)
    if (likeness > best.likeness) best = { likeness, index }
  }
  if (best.index < 0) return null
  const offset = best.index - longest.index
  const found = excerpt(lines, offset - 2, offset + length + 2)
  return translate(
    '没在文件里找到 old_string（需要逐字一致）。文件{0}附近最像，现在的内容是：\n{1}\n\n请按上面的原文重新写 old_string。',
    found.name,
    found.text,
  )
}

const mostAlike = 20

/**
 * Most of all, numbers are remembered wrongly. Between the cells of a table, a search shows tabs where its text has commas,
 * and results where it was written with formulas.
 */
const withoutNumbers = (text: string) =>
  text
    .replace(/(?<=[,;\s])=[^\s,;]+/g, '0')
    .replace(/[,;]/g, ' ')
    .replace(/\d[\d. ]*/g, '0')

/** How much of the longer of two texts is their common beginning and end. */
function likenessOf(one: string, other: string): number {
  const shorter = Math.min(one.length, other.length)
  let start = 0
  while (start < shorter && one[start] === other[start]) start++
  let end = 0
  while (end < shorter - start && one.at(-1 - end) === other.at(-1 - end)) end++
  return (start + end) / Math.max(one.length, other.length)
}

function normalised(lines: string[]): Line[] {
  return lines
    .map(plainMarks.plain)
    .map((line, index) => ({ index, text: (/\s\s|[^\S ]/.test(line) ? line.replace(/\s+/g, ' ') : line).trim() }))
    .filter(({ text }) => text !== '')
}

const longestExcerpt = 3000

/** The lines from one index to another, as far as the file has them. */
function excerpt(lines: string[], from: number, to: number): { name: string; text: string } {
  const first = Math.max(0, from)
  const last = Math.min(lines.length - 1, to)
  const text = lines.slice(first, last + 1).join('\n')
  return {
    name: translate('第 {0}-{1} 行', first + 1, last + 1),
    text: text.length > longestExcerpt ? `${text.slice(0, longestExcerpt)}\n…` : text,
  }
}
