import { messageOf } from '../../shared/basics/values'
import { ownNote } from '../../shared/model-texts/own-notes'
import { estimateTokens } from '../../shared/models/token-estimate'
import type { ToolResult } from '../../shared/tools/tool'
import type { FetchMeta, PageDigest, WebPage } from '../../shared/workspace'
import {
  longPageNote,
  number,
  type PagePart,
  pageHead,
  partFacts,
  rangeText,
  splitPagePart,
} from './reading/page-parts'
import { textArgument, type WebTool, type WebToolContext } from './web-tool'

/** Shorter texts cost less than the notes on them. */
const worthNotes = 1500
const leastPart = 2000

export const runFetchUrl: WebTool = async (args, context) => {
  const { full, pageChars } = context.reading
  const page = await context.getPage(textArgument(args.url))
  const { length } = page.text
  const from = full ? Math.min(length, Math.max(0, Math.floor(Number(args.offset) || 0))) : 0
  if (from > 0 && from === length) return nothingThere(page, from)
  const notes = await takeNotes(page, from, args, context)
  if (notes && 'text' in notes) return notes
  const part = splitPagePart(page.text, from, Math.max(leastPart, pageChars))
  const meta: FetchMeta = { ...factsOf(page), ...partFacts(page, part), ...(notes && { digest: notes }) }
  return { ok: true, text: full ? partText(page, part) : startText(page, part), meta }
}

function factsOf({ url, title, text, pdf }: WebPage): FetchMeta {
  return { kind: 'fetch', url, title, chars: text.length, ...(pdf !== undefined && { pdf }) }
}

function nothingThere(page: WebPage, at: number): ToolResult {
  const note = ownNote(`[Tavrin: the page has ${number(at)} characters; there is nothing after offset ${at}.]`)
  return {
    ok: true,
    text: `Title: ${page.title}\nURL: ${page.url}\n\n${note}`,
    meta: { ...factsOf(page), from: at, to: at },
  }
}

/** Null when the model gets the page itself, by its own wish or as it is short; after a failure the reason of it. */
async function takeNotes(
  page: WebPage,
  from: number,
  args: Record<string, unknown>,
  { reader, reading: { full }, signal, show }: WebToolContext,
): Promise<ToolResult | Extract<PageDigest, { error: string }> | null> {
  const rest = page.text.slice(from)
  if (!reader || String(args.raw) === 'true' || estimateTokens(rest) <= worthNotes) return null
  const { model } = reader
  show({ ...factsOf(page), digest: { model, reading: true } })
  try {
    const notes = await reader.read({ ...page, text: rest }, textArgument(args.focus), signal)
    const part = { from, to: from + notes.read }
    const digest = { model, read: notes.read, chars: notes.text.length }
    return {
      ok: true,
      text: notesText(page, part, { model, full, notes: notes.text }),
      meta: { ...factsOf(page), ...partFacts(page, part), digest },
    }
  } catch (error) {
    if (signal.aborted) throw error
    return { model, error: messageOf(error) }
  }
}

/** The notes with what the model has to know about them: who took them, of which part, and how to get the page itself. */
function notesText(
  page: WebPage,
  part: PagePart,
  { model, full, notes }: { model: string; full: boolean; notes: string },
): string {
  const { length } = page.text
  const kind = page.pdf === undefined ? 'page' : 'document'
  const sentences = [
    `a model on the user's computer (${model}) read this ${kind} (${number(length)} characters) and noted what bears on the task.`,
    (part.from > 0 || part.to < length) && `It read characters ${rangeText(part)}.`,
    full && part.to < length && `For what comes after, call fetch_url again with "offset": ${part.to}.`,
    'For the page\'s own text — exact wording, code, a table, or details the notes may have missed — call fetch_url again with "raw": true.',
  ]
  return `${pageHead(page)}\n\n${ownNote(`[Tavrin: ${sentences.filter(Boolean).join(' ')}]`)}\n\n${notes}`
}

/** For models that read on: each part says where it is, and where the next begins. */
function partText(page: WebPage, part: PagePart): string {
  const text = page.text.slice(part.from, part.to)
  if (text.length === page.text.length) return `${pageHead(page)}\n\n${text}`.trim()
  const next = part.to < page.text.length ? `\n\n[… continues: "offset": ${part.to}]` : ''
  return `${pageHead(page)}\n${longPageNote(page, part)}\n\n${text.trim()}${next}`
}

/** For all others: the start of the page is all they get. */
function startText(page: WebPage, { to }: PagePart): string {
  const { length } = page.text
  const cut = to < length ? `\n…(truncated: the first ${number(to)} of ${number(length)} characters)` : ''
  return `${pageHead(page)}\n\n${page.text.slice(0, to).trim()}`.trim() + cut
}
