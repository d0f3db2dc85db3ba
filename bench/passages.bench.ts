/*
 * Takes sentences from a long text, changes each a little, and counts how often `findPassage`
 * still leads to the right place. A plain search for the same quotes runs beside it as the measure
 * of how many the changes left intact. The time of each search is kept, for a median and a worst
 * case.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { findPassage } from '../main/web/passages/find-passage'
import { ms, row } from './measure'

const packages = join(import.meta.dirname, '../node_modules')

/** How models change what they quote, without meaning to. */
const differences: ((words: string[]) => string[])[] = [
  words => words.map(word => word.replaceAll("'", '’').replaceAll('"', '”')),
  words => words.map(word => word.replace(/,$/, '')),
  words => words.map(word => word.toUpperCase()),
  words => words.filter((_, i) => i !== 3),
  words => words.with(2, 'some'),
  words => ['…', ...words.slice(2)],
  words => [...words.slice(0, 4), '...', ...words.slice(7)],
  words => words.map(word => word.replace(/[`*_]/g, '')),
]

/** Finds quotes with small differences in a long page: the readmes of the packages we use. */
export async function main(): Promise<void> {
  const text = readmes().join('\n\n').slice(0, 600_000)
  // A capital at the start of a line or after a sentence's end, then 60 to 200 characters up to
  // the next mark. Line breaks, pipes and brackets are ruled out, which keeps tables, tags and
  // links away.
  const sentences = text.match(/(?<=^|[.!?]\s)[A-Z][^.!?\n|<>[\]]{60,200}(?=[.!?](\s|$))/gm) ?? []
  // Spreads the 1,000 picks over all sentences: with 2,500 of them the step is 2.5 and the picks
  // are 0, 2, 5, 7 and so on. With fewer than 1,000, some are picked again.
  const step = sentences.length / 1000
  const page = { url: 'https://a.test/', title: '', text }
  const times: number[] = []
  let [found, exact] = [0, 0]
  for (let i = 0; i < 1000; i++) {
    const sentence = sentences[Math.floor(i * step)] ?? ''
    // The eight changes take turns, so each gets 125 quotes.
    const quote = differences[i % differences.length]?.(sentence.split(' ')).join(' ') ?? ''
    const start = performance.now()
    const match = await findPassage(page, '', quote)
    times.push(performance.now() - start)
    // Either end of the unchanged sentence will do, as the passage may be cut off at the other.
    if (match.passage.includes(sentence.slice(0, 60)) || match.passage.includes(sentence.slice(-60))) found++
    if (text.includes(quote)) exact++
  }
  // Sorted, the middle time is at 500 and the worst at 999.
  times.sort((a, b) => a - b)
  row('Quotes with small differences, found in a page', `${found} of 1,000`, `plain search: ${exact}`)
  row('  time for a quote', `${ms(times[500] ?? 0)}, worst ${ms(times[999] ?? 0)}`, '', '1 s')
}

function readmes(): string[] {
  return readdirSync(packages).flatMap(name => {
    try {
      return [readFileSync(join(packages, name, 'README.md'), 'utf8')]
    } catch {
      return [] // it has none
    }
  })
}
