/*
 * Makes files for the user from text, or from a file made earlier in the conversation, and stores
 * them as attachments. `makeFile` turns every failure into a result with an error; `make` decides
 * between writing content, printing a slide deck, reading an old file and changing it. Whatever is
 * made ends in `keep`, which stores the bytes, gives the next id and adds the file to the list
 * shared by the turn. Old files are not overwritten: an edit gives a new file with its own id.
 */
import { readFile } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { anyOf } from '../../../shared/any-of'
import type { MadeFile } from '../../../shared/chat'
import { textEdits, withTextEdits } from '../../../shared/text-edits'
import { translate } from '../../../shared/texts/translate'
import type { MediaIndex, ToolResult } from '../../../shared/tool'
import type { FileToolMeta } from '../../../shared/tool-cards'
import { functionTool, toolArgument } from '../../../shared/tool-declaration'
import { Refusal } from '../../../shared/tool-failure'
import { listOf, valueText } from '../../../shared/values'
import type { Turn } from '../../chat'
import { type AttachmentStore, storeFile } from '../../shell'
import { decodeTextBytes, encodeLikeFile } from '../../shell/disk/text-encoding'
import { proofOf, unshown } from '../pages/look'
import { printWritten } from '../pages/print'
import { failureText, ToolInputError } from '../tool-failure'
import type { FileToolContext } from './file-tool'
import { noProof } from './save-made'
import { assertTextName } from './text-name'
import { isForOffice, noteOnNumbers } from './write-file'

const { text } = toolArgument

export const makeFileToolDef = functionTool(
  'make_file',
  'Make a file for the user, shown in the chat to open and save. For when they want a file, not only an answer. Write HTML for .pdf (A4 unless its @page says otherwise; pictures by id) and for Word (.doc), a table as .csv for Excel.',
  {
    name: text('With its ending.'),
    content: text(),
    from: text(
      'Instead of content: the id of a file made before (w1). With edits or another name, it is made anew; with neither, you read it. A slide deck (d1) can become a PDF.',
    ),
    edits: textEdits,
  },
)

/**
 * The user's words that ask for a file. A bare "word" is not enough, as it is common in English:
 * "as word" counts, but "a word of advice" does not.
 */
const intent = anyOf(
  /pdf|excel|docx?\b|xlsx?\b|csv|打印|文档|表格|[做写建].{0,10}网页|传单|海报|证书|试卷|请假条|收据/,
  /word ?(版|文档|格式)|[用存成要发]个? ?word|\b(in|into|as|to|for|an?) (ms |microsoft )?word\b(?! (for|that|of|with|to)\b)|\bword (doc\w*|files?|version|format)\b/,
  /\bprint(?!\(| statement)(s|ed|er|able|out|ing)?\b|for the (fridge|wall|door|notice ?board)\b|spreadsheet|\b(leaflet|flyer|poster|invoice|receipt|certificate|worksheet)s?\b/,
  /\b(make|build|create|write)\b.{0,30}\b(web ?(page|site)|html)\b|\b(as|in) an? (\w+ )?(file|document)\b|文件(发|给)我|[做存]成.{0,6}文件/,
)

/** In an open folder, `write_file` does it. There, this tool only goes on with what it has made before. */
export function offersFiles(turn: Turn): boolean {
  // Files made before are enough, even in an open folder. Without them there must be no folder,
  // and either a stated need or fitting words.
  if (!turn.mayChange) return false
  return (
    madeFilesOf(turn).length > 0 || (turn.roots.length === 0 && (turn.needs.has('files') || intent.test(turn.words)))
  )
}

/** A turn and its sub-agents have one media list, and so one list of files: no id is given twice. */
const lists = new WeakMap<MediaIndex, MadeFile[]>()

/**
 * On the first call for a media list the files come from the request; after that the same array is
 * given back, with whatever `keep` has added. The filter copies, so the request's own list does
 * not grow. It also keeps out ids that `keep` could not count on from.
 */
export function madeFilesOf({ request, media }: Turn): MadeFile[] {
  const files = lists.get(media) ?? (request.files ?? []).filter(({ id, src }) => /^w\d+$/.test(id) && Boolean(src))
  lists.set(media, files)
  return files
}

interface MakingContext extends FileToolContext {
  /** What is made is added. */
  files: MadeFile[]
  attachments: AttachmentStore
}

/** Makes a file of the conversation, which lies in no folder: the user saves it where they like. */
export async function makeFile(args: Record<string, unknown>, context: MakingContext): Promise<ToolResult> {
  try {
    return await make(args, context)
  } catch (caught) {
    // The text goes to the model, while the card may show the shorter form that a `Refusal`
    // carries.
    const error = failureText(caught)
    const meta: FileToolMeta = { kind: 'file', error: caught instanceof Refusal ? caught.card : error }
    return { ok: false, text: `Error: ${error}`, meta }
  }
}

async function make(args: Record<string, unknown>, context: MakingContext): Promise<ToolResult> {
  const from = valueText(args.from).trim()
  const old = context.files.find(({ id }) => id === from)
  // Without a new name the old file's name is taken, and with it the format.
  const name = nameIn(args) || old?.name || ''
  if (!extname(name)) throw new ToolInputError(translate('name 要带扩展名，比如 letter.pdf'))
  // Content wins over `from`. Empty content counts as given, as only null and undefined are passed
  // over.
  if (args.content != null) return keep(await written(name, valueText(args.content), context), context)
  // An id that is not among the made files may be that of a slide deck.
  if (!old) return keep(await printedDeck(name, from, context), context)
  const text = await textOf(old, context)
  const edits = listOf(args.edits)
  // Nothing to change means reading: the text is given back and no file is added.
  if (edits.length === 0 && name === old.name) {
    return { ok: true, text: `${old.id} ${name}:\n\n${text}`, meta: { kind: 'file', name } }
  }
  return keep(await written(name, withTextEdits(text, edits), context), context)
}

/** What it is called where the user saves it. */
function nameIn({ name }: Record<string, unknown>): string {
  // Folders before the name are dropped, and a run of characters that file names can't hold
  // becomes one space: "a/b?*c.html" gives "b c.html".
  return basename(valueText(name).trim()).replace(/[\\/:*?"<>|\x00-\x1f]+/g, ' ')
}

interface Made {
  name: string
  bytes: Uint8Array
  /** What it was made of, to be changed later. A deck's PDF has none. */
  content?: string
  note?: string
}

async function written(name: string, content: string, context: MakingContext): Promise<Made> {
  if (isPdf(name)) {
    const { bytes, missing } = await printWritten(content, name, context)
    return { name, bytes, content, note: unshown(missing) }
  }
  const forUser = { commands: false }
  assertTextName(name, forUser)
  const bytes = encodeLikeFile(content, isForOffice(name, content, forUser) ? 'utf8bom' : 'utf8')
  const note = noteOnNumbers(name, content)
  // It is put straight after a sentence without a full stop, so it brings its own.
  return { name, bytes, content, note: note && `. ${note}` }
}

async function printedDeck(name: string, id: string, { printDeck }: MakingContext): Promise<Made> {
  // Both another ending than .pdf and a deck that yields no bytes lead to the error below, which
  // differs by whether an id was given.
  const bytes = isPdf(name) && (await printDeck?.(id))
  if (bytes) return { name, bytes }
  throw new ToolInputError(id ? translate('这个对话里没有文件 {0}', id) : translate('没有给出 content'))
}

async function textOf({ source = '', id }: MadeFile, { attachments }: MakingContext): Promise<string> {
  // A reference without a path and a file that can't be read end alike, in the error that asks for
  // a new text.
  const bytes = await readFile(attachments.attachmentPathOfRef(source) ?? '').catch(() => null)
  if (bytes) return decodeTextBytes(bytes)
  throw new ToolInputError(translate('{0} 没有可以修改的文字，请重新写一份', id))
}

async function keep({ name, bytes, content, note = '' }: Made, context: MakingContext): Promise<ToolResult> {
  const { files, signal } = context
  // The proof is a help, not a condition: when it fails, the file is still kept, without look or
  // pages.
  const { look, pages } = isPdf(name) ? await proofOf(name, bytes, context).catch(noProof) : noProof()
  // Checked before anything is stored, so that a stopped turn leaves no new file in the list.
  signal.throwIfAborted()
  const src = await storeFile(context, name, bytes)
  // A PDF can't be edited as text, so its HTML is stored beside it. Any other file is its own
  // source.
  const source = isPdf(name) && content ? await storeFile(context, 'source.html', Buffer.from(content)) : src
  // One above the highest number: w1 and w3 give w4, an empty list gives w1. Nothing is awaited
  // between here and the push, so two calls that run at once can't take the same id.
  const id = `w${Math.max(0, ...files.map(file => Number(file.id.slice(1)))) + 1}`
  // A deck's PDF has no content and so gets no source; a later edit of it is refused by `textOf`.
  const file: MadeFile = { id, name, src, ...(content !== undefined && { source }) }
  files.push(file)
  const meta: FileToolMeta = { kind: 'file', ...file, bytes: bytes.length, ...(pages > 0 && { pages }) }
  const length = pages > 0 ? translate('（{0}）', translate('{0} 页', pages)) : ''
  const text = translate('已做好 {0}：{1}{2}。用户在对话里看得到，可以打开和保存', id, name, length)
  return { ok: true, text: `${text}${note}`, meta, look }
}

const isPdf = (name: string) => /\.pdf$/i.test(name)
