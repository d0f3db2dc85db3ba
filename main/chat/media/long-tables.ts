import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { copiedTable, pastedText } from '../../models'
import { perTurn, type RunningTurn } from '../state/running-turn'

/** A shorter table costs less than the steps in which the model would read it again. */
const longTable = 20_000
/** Of what stays: lines of a sheet, and letters in all. */
const mostLines = 20
const mostLetters = 4000

/** Begins the block of an attached table, as `textBlock` writes it. */
const opening = /^<(file(?:-\d+)?) name="[^"\n]*\.(?:[ct]sv|xls[xm]?|ods)"[^>\n]*>\n/gim

/** Each shortened text with the whole one. */
const wholeTexts = perTurn(() => new Map<string, string>())

/**
 * Once a question about a table is answered, later ones bring only its beginning: `calculate` has all of it. The whole of
 * a long one would cost more than the rest of the chat, with every message.
 */
export function shortenTables(turn: RunningTurn): void {
  const answered = turn.messages.findLastIndex(({ role }) => role === 'assistant')
  const pasted = copiedTable(pastedText(turn.request.messages))
  const earlier = new Set(turn.messages.slice(0, answered).filter(({ role }) => role === 'user'))
  turn.dialogue.rewrite(messages =>
    messages.map(message =>
      earlier.has(message) ? withTexts(message, text => shortened(text, pasted, turn)) : message,
    ),
  )
}

/** The service has refused all tools. */
export function restoreTables(turn: RunningTurn): void {
  const whole = wholeTexts(turn)
  if (whole.size === 0) return
  turn.dialogue.rewrite(messages => messages.map(message => withTexts(message, text => whole.get(text) ?? text)))
}

function withTexts(message: ProviderMessage, change: (text: string) => string): ProviderMessage {
  const { content } = message
  if (message.role !== 'user' || !content) return message
  if (typeof content === 'string') return { ...message, content: change(content) }
  return {
    ...message,
    content: content.map(part => (part.type === 'text' ? { ...part, text: change(part.text) } : part)),
  }
}

function shortened(text: string, pasted: string, turn: RunningTurn): string {
  const withShortFiles = shortenFiles(text)
  const short =
    pasted.length < longTable
      ? withShortFiles
      : withShortFiles.replace(pasted, () => beginningOf(pasted, ' with files: ["message"]'))
  if (short !== text) wholeTexts(turn).set(short, text)
  return short
}

function shortenFiles(text: string): string {
  let [short, at] = ['', 0]
  for (const { index, 0: tag, 1: name } of text.matchAll(opening)) {
    const start = index + tag.length
    const end = text.indexOf(`\n</${name}>`, start)
    if (index < at || end - start < longTable) continue
    short += text.slice(at, start) + beginningOf(text.slice(start, end))
    at = end
  }
  return short + text.slice(at)
}

/** Of each sheet, under its name. */
function beginningOf(table: string, way = ''): string {
  const sheets = table.split(/^(?=--- 工作表：.* ---$)/m)
  const lines = Math.max(4, Math.floor(mostLines / sheets.length))
  const starts = sheets.map(sheet => {
    const all = sheet.trimEnd().split('\n')
    return all.length > lines ? `${all.slice(0, lines).join('\n')}\n…` : all.join('\n')
  })
  return `${starts.join('\n\n').slice(0, mostLetters)}\n[Only the beginning of a long table. calculate has all of it${way}: tables[0].slice(100, 200) reads on.]`
}
