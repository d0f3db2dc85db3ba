import { translate } from '../../../shared/texts/translate'
import { factKey, toFactLines } from './fact-lines'
import { MemoryError } from './memory-error'

interface Replaced {
  body: string
  added: string[]
  removed: string[]
}

/** A quote shorter than this share of its line stands for these words, a longer one for the line. */
const shareOfWords = 0.6

/** Puts a text in the place of the one that a model quotes. `path` names the file in refusals. */
export function replaceLines(body: string, old: string, text: string, path: string): Replaced {
  const wanted = withoutBullet(old)
  if (!wanted) throw new MemoryError(translate('没有指明要改哪一行'))
  const lines = body.split('\n')
  const [from, count] = findLines(lines, old, path)
  const removed = lines.slice(from, from + count)
  const [line = ''] = removed
  const areWords = count === 1 && line.includes(wanted) && wanted.length < shareOfWords * withoutBullet(line).length
  const fitsInLine = /^.+$/.test(text.trim())
  const added = areWords && fitsInLine ? [line.replace(wanted, () => withoutBullet(text))] : toFactLines(text)
  return { body: lines.toSpliced(from, count, ...added).join('\n'), added, removed }
}

function findLines(lines: string[], old: string, path: string): [from: number, count: number] {
  const wanted = withoutBullet(old)
  const key = factKey(wanted)
  const where = (fits: (line: string) => boolean) => lines.flatMap((line, at) => (fits(line) ? [at] : []))
  const holding = where(line => line.includes(wanted))
  const candidates = holding.length > 0 ? holding : where(line => key !== '' && factKey(line) === key)
  if (candidates.length === 0) return findRun(lines.join('\n'), old, path)
  const [found, another] = candidates.length > 1 ? where(line => withoutBullet(line) === wanted) : candidates
  if (found !== undefined && another === undefined) return [found, 1]
  throw new MemoryError(
    translate(
      '「{0}」在 {1} 里出现了 {2} 处，请多引用一些那一行的原文。',
      wanted.slice(0, 80),
      path,
      candidates.length,
    ),
  )
}

/** A quote of several lines. The refusal shows the file, so that the model can try again. */
function findRun(body: string, old: string, path: string): [from: number, count: number] {
  const quote = old.trim()
  const at = body.indexOf(quote)
  if (at >= 0) return [body.slice(0, at).split('\n').length - 1, quote.split('\n').length]
  const wanted = withoutBullet(old).slice(0, 80)
  throw new MemoryError(
    translate('在 {0} 里没找到「{1}」。\n文件现在的内容：\n{2}', path, wanted, body || translate('（空）')),
  )
}

const withoutBullet = (line: string) => line.trim().replace(/^[-*+]\s+/, '')
