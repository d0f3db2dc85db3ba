/*
 * Makes a file from given content or from a file of the chat, and adds it to `context.files`.
 * `makeFile` puts leave and error handling around `make`, which either reads the file back or
 * passes it to `write`. That builds the file in a folder of its own, edits it there, and lets
 * `keep` store the bytes and give the new id. Text with a known source is rebuilt from that source
 * with the edits in it; everything else is copied and edited in its own format.
 */
import { readFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { plainName } from '../../../../shared/basics/file-types'
import { fieldsOf, listOf, valueText } from '../../../../shared/basics/values'
import { wordsIn, wordsTold } from '../../../../shared/basics/word-count'
import type { MadeFile } from '../../../../shared/chat/chat'
import { textEdits, withTextEdits } from '../../../../shared/edits/text-edits'
import { fileFacts, fileKind, isDocument } from '../../../../shared/formats/file-kinds'
import type { TextEdit } from '../../../../shared/slides/jobs'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult } from '../../../../shared/tools/tool'
import type { FileToolMeta } from '../../../../shared/tools/tool-cards'
import { functionTool, toolArgument } from '../../../../shared/tools/tool-declaration'
import { Refusal, ToolInputError } from '../../../../shared/tools/tool-failure'
import type { FileChangeMeta } from '../../../../shared/workspace'
import { type AttachmentStore, isChanged, storeFile } from '../../../shell'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { deniedText } from '../../approve-action'
import { inOwnFolder } from '../../disk/own-folder'
import { failureText } from '../../failure-text'
import type { FileToolContext } from '../../file-tool'
import { hasPageSource } from '../../pages/page-source'
import { workOnFile } from '../../work-on-file'
import { editFile } from '../edit/edit-file'
import { pictureLimitArguments, trackChanges } from '../file-tool-defs'
import { readBytes } from '../read-file'
import { withLeave } from '../with-leave'
import { writeFile } from '../write-file'
import { saveEditedPdf } from './save-file'

const { text } = toolArgument

/**
 * How the arguments combine is settled in `make` and `write`: content wins over edits, and a file
 * without a path, edits or limits is read back.
 */
export const makeFileToolDef = functionTool(
  'make_file',
  'Make a file for the user, shown in the chat to save. For when they want a file, not only an answer. Write HTML for .pdf and .docx (A4 unless @page says otherwise; pictures, also f1#1, by id; <img src="qr:…"> draws a QR code), CSV for .xlsx (a line `--- Name ---` begins each sheet, a cell `![](i1)` is a picture, lines like `A2:C9 if $C2>5 {color: red}` or `chart {type: line; data: A1:B9}` style it), dates as .ics for their calendar.',
  {
    path: text('Its name, with the ending.'),
    content: text(),
    file: text(
      'Instead of content: the id of a file of this chat. One made here (w1) is made anew with edits, or given again under a name; with neither, you read it. An Office file of theirs (by its name) keeps its look with edits. Decks (d1), Word files and pages of PDFs (f1#2,4-5 + f2) can become .pdf, pictures (i1) .jpg, .png or .webp, anything (i1 + i2) a .zip.',
    ),
    edits: textEdits,
    track: trackChanges,
    ...pictureLimitArguments,
  },
)

interface MakingContext extends FileToolContext {
  /** What is made is added. */
  files: MadeFile[]
  attachments: AttachmentStore
}

/** Makes a file of the conversation, which lies in no folder: the user saves it where they like. */
export async function makeFile(args: Record<string, unknown>, context: MakingContext): Promise<ToolResult> {
  try {
    // Awaited inside the try, so that a rejection becomes an error result. The inner `context` is
    // the one `withLeave` hands over, and no result means that leave was denied.
    const result = await withLeave(context, context => make(args, context))
    return result ?? { ok: false, denied: true, text: deniedText, meta: { kind: 'file' } }
  } catch (caught) {
    const error = failureText(caught)
    // The card shows what the refusal itself carries, while the model gets the failure text either
    // way.
    const meta: FileToolMeta = { kind: 'file', error: caught instanceof Refusal ? caught.card : error }
    return { ok: false, text: `Error: ${error}`, meta }
  }
}

async function make(args: Record<string, unknown>, context: MakingContext): Promise<ToolResult> {
  const from = valueText(args.file).trim()
  const made = context.files.find(({ id }) => id === from)
  const found = from ? await context.fileOfChat(from) : null
  const edits = editsIn(args)
  const called = made?.name ?? found?.name ?? basename(from)
  // With edits, the name to work under is one whose format can be changed, which may differ from
  // what the file is called.
  const own = edits.length > 0 ? asChangeable(called) : called
  const name = nameIn(args) || own
  const isCopy = args.content == null && edits.length === 0 && !args.pixels && !args.max_kb
  const isKept = args.track === true || /\.xlsx$/i.test(own)
  // Made anew, it would lose what the user has changed since in Word.
  const isTheirs = !!made && /\.docx$/i.test(own) && isChanged(made, context.attachments)
  // Null sends the edits to the file itself. A text means that the file can be rebuilt from what
  // it was made of.
  const text = isKept || isTheirs ? null : await textOf(made?.source ?? found?.source, context)
  // What the user has sent needs not be given back as it is. What was made, they may not find again.
  const isSent = !made && !from.includes('/')
  // Sent "a.pdf" with the path "a.pdf" is read, with "b.pdf" it is given out under that name. A
  // made file is given out again even under its own name.
  if (isCopy && (!nameIn(args) || (isSent && name === own))) {
    if (text !== null) {
      const told = `${from} ${name}${wordsTold(wordsIn(name, text))}:\n\n${text}`
      return { ok: true, text: told, meta: { kind: 'file', name } }
    }
    if (found) {
      // The reader gets a path with an ending: "scan" with the ext "pdf" is read as "scan.pdf".
      const path = extname(own) || !found.ext ? own : `${own}.${found.ext}`
      const { text, look } = await readBytes(path, found.bytes, {}, context)
      return { ok: true, text, meta: { kind: 'file', name: own }, ...(look && { look }) }
    }
  }
  if (!extname(name)) throw new ToolInputError(translate('path 要带扩展名，比如 letter.pdf'))
  // `own` goes along so that `write` can edit the file in its own format before it takes on the
  // ending of `name`.
  if (args.content != null || text === null) return write(name, args, context, undefined, own)
  // With the same ending the bytes are copied rather than rebuilt, and the text goes along as
  // source, so that the copy can still be made anew with edits later.
  if (isCopy && found && extname(name) === extname(own)) return write(name, { file: from }, context, text)
  return write(name, { content: withTextEdits(text, edits) }, context)
}

/** Files of the older Office can't be changed: they become new ones. */
function asChangeable(name: string): string {
  const { office } = fileFacts(name) ?? {}
  // A name that already has the newer kind, or is an rtf, stays as it is. Otherwise only the
  // ending is swapped: where `office` is "docx", "letter.doc" becomes "letter.docx".
  return office && isDocument(name) && ![office, 'rtf'].includes(fileKind(name) ?? '')
    ? name.replace(/\.\w+$/, `.${office}`)
    : name
}

const editsIn = (args: Record<string, unknown>): TextEdit[] =>
  listOf(args.edits)
    .map(fieldsOf)
    .map(({ find, replace }) => ({ find: valueText(find), replace: valueText(replace) }))

/** What it is called where the user saves it. */
function nameIn({ path }: Record<string, unknown>): string {
  // Folders in the path are dropped: "letters/a.pdf" gives "a.pdf".
  return plainName(basename(valueText(path).trim()))
}

async function textOf(source: string | undefined, { attachments }: MakingContext): Promise<string | null> {
  const path = source && attachments.attachmentPathOfRef(source)
  // A source that can't be read counts as none, and the caller then works on the file itself.
  const bytes = path ? await readFile(path).catch(() => null) : null
  return bytes && decodeTextBytes(bytes)
}

/**
 * Has `write_file` make it, in a folder that is there only for this. `source`: what a file that is copied was made of. With
 * edits, it is changed as what it is (`own`), and only then becomes what it is to be.
 */
function write(
  name: string,
  args: Record<string, unknown>,
  context: MakingContext,
  source?: string,
  own = name,
): Promise<ToolResult> {
  const content = args.content == null ? undefined : valueText(args.content)
  return inOwnFolder('', async folder => {
    const inFolder: FileToolContext = {
      ...context,
      roots: [folder, ...context.roots],
      ...{ mode: 'full', commands: false, approve: async () => true },
      backupDir: join(folder, '.tavrin', 'backups'),
    }
    const edits = content === undefined ? editsIn(args) : []
    // For "letter.docx" wanted as "letter.pdf", the copy is made and edited as "letter.docx" and
    // turned into the PDF after the last edit.
    const becomesOther = edits.length > 0 && extname(own).toLowerCase() !== extname(name).toLowerCase()
    const path = join(folder, becomesOther ? plainName(own) : name)
    const isPdf = edits.length > 0 && /\.pdf$/i.test(path)
    const { pixels, max_kb, ...plain } = args
    // The limits wait for the conversion, since they are meant for the final file and not for the
    // copy in between.
    const order = becomesOther ? plain : args
    const asked = { ...order, path, ...(content !== undefined && { file: '' }) }
    const copy = await writeFile(asked, { ...inFolder, mode: context.mode }) // it may be made of a file of an open folder
    let made = isPdf ? await saveEditedPdf(path, edits, inFolder) : copy
    // Must be read after the copy and before the first edit, as the formulas are compared with
    // this state.
    const old = edits.length > 0 && /\.xlsx$/i.test(path) ? await readFile(path) : null
    let { words, cleaned = '' } = made.meta as FileChangeMeta
    // Edits run one after another on the same file, so each has to find its text in what the ones
    // before left. A PDF took all of its edits at once above.
    for (const { find, replace } of isPdf ? [] : edits) {
      const edit = { path, old_string: find, new_string: replace, replace_all: true, track: args.track }
      const now = (await editFile(edit, inFolder)).meta as FileChangeMeta
      // The count after the last edit is the one that stands, while the notes on cleaning add up.
      words = now.words
      cleaned += now.cleaned ?? ''
    }
    const formulas = old && (await workOnFile('toldFormulas', [await readFile(path), old], context.signal))
    if (becomesOther) made = await writeFile({ pixels, max_kb, file: path, path: join(folder, name) }, inFolder)
    // A call that was stopped leaves no entry in the list of files.
    context.signal.throwIfAborted()
    const { text, meta, look } = made
    const { pages } = meta as FileChangeMeta
    const told = [text, !isPdf && edits.length > 0 && wordsTold(words) + cleaned, formulas && `. ${formulas}.`]
    const bytes = await readFile(join(folder, name))
    const file = await keep(name, bytes, content ?? source, context)
    return {
      ok: true,
      text: translate(
        '{0} 做好了，用户在对话里看得到，可以保存；要打印，就点它卡片上的箭头，用电脑上的程序打开。{1}',
        file.id,
        told.filter(Boolean).join(''),
      ),
      meta: { kind: 'file', ...file, ...(pages && { pages }), ...(words && { words }) },
      ...(look && { look }),
    }
  })
}

async function keep(name: string, bytes: Uint8Array, content: string | undefined, context: MakingContext) {
  const { files } = context
  const src = await storeFile(context, name, bytes)
  // A printed page can't give its HTML back, so that is stored beside it. Other files made from
  // text are their own source, and without content no source is noted.
  const isPrinted = content !== undefined && hasPageSource(name)
  const source = isPrinted ? await storeFile(context, 'source.html', Buffer.from(content)) : src
  // One above the highest number: w1 and w3 give w4, an empty list w1. Nothing is awaited between
  // this and the push, so calls that run side by side can't get the same id.
  const id = `w${Math.max(0, ...files.map(file => Number(file.id.slice(1)))) + 1}`
  const file: MadeFile = { id, name, src, bytes: bytes.length, ...(content !== undefined && { source }) }
  files.push(file)
  return file
}
