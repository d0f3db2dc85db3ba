/*
 * Compares `estimateTokens` with the count of gpt-tokenizer, on the program's own texts and source
 * code and on all of them together. It reports the error for each text first, then the time that
 * both need for the whole.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { countTokens } from 'gpt-tokenizer'
import { estimateTokens } from '../shared/models/token-estimate'
import { ms, race, row, times } from './measure'

const root = join(import.meta.dirname, '..')
const english = JSON.parse(readFileSync(join(root, 'shared/texts/english.json'), 'utf8')) as Record<string, string>
const code = readdirSync(join(root, 'shared'))
  .filter(name => name.endsWith('.ts'))
  .map(name => readFileSync(join(root, 'shared', name), 'utf8'))

/**
 * The keys of `english.json` serve as the Chinese texts and its values as the English ones.
 */
const texts = {
  Chinese: Object.keys(english).join('\n'),
  English: Object.values(english).join('\n'),
  code: code.join('\n'),
}

/** The estimate beside a real tokenizer: how far it is off, and what it saves. */
export async function main(): Promise<void> {
  const all = Object.values(texts).join('\n')
  const { ours, theirs } = await race(10, { ours: () => void estimateTokens(all), theirs: () => void countTokens(all) })
  const errors = Object.entries({ ...texts, all }).map(([name, text]) => {
    // An estimate of 110 for 100 real tokens gives +10 %, one of 90 gives -10 %.
    const error = (estimateTokens(text) / countTokens(text) - 1) * 100
    return `${name} ${error > 0 ? '+' : ''}${error.toFixed(0)} %`
  })
  row('Tokens estimated', errors.join(', '), 'off gpt-tokenizer')
  row(`  time for ${(all.length / 1e6).toFixed(1)} million letters`, ms(ours), `${times(ours, theirs)} gpt-tokenizer`)
}
