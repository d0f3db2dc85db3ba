import { structuredPatch } from 'diff'
import { lineDiff } from '../main/workspace/files/line-diff'
import { ms, race, row, times } from './measure'

/** What a card shows of changes in a long file, beside the library that most programs compare texts with. */
export async function main(): Promise<void> {
  const lines = Array.from({ length: 20_000 }, (_, i) => (i % 5 === 0 ? '}' : `  line ${i} of a long file`))
  const before = lines.join('\n')
  for (const edits of [2, 200]) {
    const every = Math.floor(lines.length / edits)
    const after = lines.map((line, i) => (i % every === 7 ? `${line}, edited` : line)).join('\n')
    const { ours, theirs } = await race(10, {
      ours: () => void lineDiff(before, after),
      theirs: () => void structuredPatch('a', 'a', before, after, '', '', { context: 3 }),
    })
    row(`${edits} changes in 20,000 lines`, ms(ours), `${times(ours, theirs)} the package diff`)
  }
}
