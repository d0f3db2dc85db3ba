import { firstCharacters } from '../basics/values'
import { translate } from './translate'

/** A Markdown text as one line of plain words; what has no words is named. */
export function plainPreview(markdown: string, limit = 260): string {
  const text = steps
    .reduce((text, [pattern, replacement]) => text.replace(pattern, replacement), markdown.slice(0, mostRead))
    .replace(/(?:[\ue000-\ue003]\s*)+/g, run => ` ${nameOf(run)} `) // of several in a row the last one is named
    .replace(/\s+/g, ' ')
    .trim()
  return text.length > limit ? `${firstCharacters(text, limit).trimEnd()}…` : text
}

/** Enough to get past a long thought or some code at the start. */
const mostRead = 30_000

// Stand in the text for what can't be shown, until everything else is done.
const code = '\ue000'
const table = '\ue001'
const formula = '\ue002'
const image = '\ue003'

const names: Record<string, string> = { [code]: '[代码]', [table]: '[表格]', [formula]: '[公式]', [image]: '[图片]' }

const nameOf = (run: string) => translate(names[run.trim().at(-1) ?? ''] ?? '')

const steps: [pattern: RegExp, replacement: string][] = [
  [/<think>[\s\S]*?(?:<\/think>|$)/g, ''],
  [/^[ \t]*(```|~~~)[\s\S]*?(?:\n[ \t]*\1[^\n]*|$(?![\s\S]))/gm, code],
  [/(?:^[ \t]*\|[^\n]*(?:\n|$))+/gm, `${table}\n`],
  [/\$\$[\s\S]*?(?:\$\$|$)|\\\[[\s\S]*?(?:\\\]|$)/g, formula],
  [/!\[[^\]]*\]\([^)]*\)/g, image],
  [/\[([^\]]*)\]\([^)]*\)/g, '$1'],
  [/<\/?[a-z][^>]*>/gi, ''],
  [/^ {0,3}#{1,6}\s+/gm, ''],
  [/^[ \t]*>+[ \t]?/gm, ''],
  [/^[ \t]*(?:[-*+]|\d+[.)])[ \t]+/gm, ''],
  [/^[ \t]*(?:-{3,}|\*{3,})[ \t]*$/gm, ' '],
  [/\|/g, ' '],
  [/(\*\*|__)(.+?)\1/g, '$2'],
  [/(?<!\w)\*([^*\n]+)\*(?!\w)/g, '$1'],
  [/`([^`\n]*)`/g, '$1'],
  [/~~(.+?)~~/g, '$1'],
  [/\\\((.+?)\\\)/g, '$1'],
  [/\$(?!\s)([^$\n]*[^$\s])\$(?!\w)/g, '$1'], // $5 of the $7 are amounts
]
