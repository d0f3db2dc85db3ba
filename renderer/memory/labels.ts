/*
 * Turns memory paths, stored lines, change records and chat snippets into words and icons for the
 * screen. The functions hold no state and change nothing they are given.
 */
import { lookUp } from '../../shared/basics/look-up'
import { type MemoryChange, preferencesPath, profilePath } from '../../shared/memory'
import { translate } from '../../shared/texts/translate'
import { AccountIcon, GeneralIcon, type Icon, TextFileIcon } from '../kit/icons'

export function memoryFileLabel(path: string): string {
  if (path === profilePath) return translate('关于你')
  if (path === preferencesPath) return translate('偏好')
  // '/topics/rust.md' loses its first folder and its ending and becomes 'rust'.
  return path.replace(/^\/[^/]+\//, '').replace(/\.md$/, '')
}

export function memoryFileIcon(path: string): Icon {
  if (path === profilePath) return AccountIcon
  return path === preferencesPath ? GeneralIcon : TextFileIcon
}

export function cleanMemoryLine(line: string): string {
  return line
    .replace(/^\s*[-*+]\s*/, '')
    .replace(/\[stated\]/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

export function memoryChangeText({ op, path, added, removed, counts }: MemoryChange): string {
  const file = memoryFileLabel(path)
  // Every text is built before one is picked, so each must bear the fields of any other op. An
  // undo without a path is the recovery of a clear.
  const texts: Record<string, string> = {
    add: translate('在「{0}」记住了 {1} 条', file, added.length),
    replace: translate('更新了「{0}」里的一条', file),
    remove: translate('从「{0}」忘掉了 {1} 条', file, removed.length),
    write: translate('修改了「{0}」', file),
    delete: translate('删除了「{0}」', file),
    clear: translate('清空了全部记忆（{0} 条）', removed.length),
    undo: path ? translate('撤销了「{0}」的一次修改', file) : translate('恢复了清空的记忆（{0} 条）', added.length),
    tidy: counts ? translate('整理了「{0}」（{1} 条 → {2} 条）', file, ...counts) : translate('整理了「{0}」', file),
  }
  return lookUp(texts, op) ?? file
}

/** A piece of an earlier chat as plain words. It is cut anywhere, so a formula may lack its end. */
export function memoryPreviewText(snippet: string): string {
  // Block formulas go first, or the single-dollar rule would bite into them: 'see $$a+b' becomes
  // 'see …'. Whitespace collapses last, because marks at line starts are found by the line breaks.
  return snippet
    .replace(/\$\$.*?(\$\$|$)|\\\[.*?(\\\]|$)/gs, ' … ')
    .replace(/\$([^$]{1,40})\$/g, '$1')
    .replace(/\*\*|__|`|(?<!\w)#{1,6} |^> /gm, '')
    .replaceAll('User: ', translate('你：'))
    .replaceAll('Assistant: ', translate('回答：'))
    .replace(/\s+/g, ' ')
    .trim()
}
