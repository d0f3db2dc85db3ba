/*
 * Tests `makeFile` from the outside: calls go in as a model would write them, and the result, the
 * list of files and the stored bytes are checked. `chat` sets up a conversation without a folder,
 * whose attachments really lie on disk. Attached files are played by `fileOfChat` and the reading
 * of documents by `extract`, which a test sets on the context before its first call. Ids count up
 * within one test, so the order of the calls decides which file w1 or w2 is.
 */
import { readFileSync } from 'node:fs'
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { xlsxText } from '../../../../renderer/documents/sheets/xlsx'
import { docxText } from '../../../../renderer/documents/word/text'
import type { MadeFile } from '../../../../shared/chat/chat'
import type { FileToolMeta } from '../../../../shared/tools/tool-cards'
import { writeWorkbook } from '../../../documents/sheets/write-workbook'
import { AttachmentStore, storeFile } from '../../../shell'
import { Workspace } from '../../workspace.fixture'
import { makeFile, makeFileToolDef } from './make-file'

/** A chat without a folder. */
function chat() {
  const { base, context } = new Workspace()
  const attachments = new AttachmentStore(base)
  const files: MadeFile[] = []
  // The context is spread anew at each call, so what a test sets on it afterwards still takes
  // effect. `files` stays the same array, in which the results gather.
  const make = (args: Record<string, unknown>) => makeFile(args, { ...context, roots: [], files, attachments })
  const bytesOf = (id: string) => {
    // An unknown id has no `src`, and the reading then throws, which fails the test.
    const { src = '' } = files.find(file => file.id === id) ?? {}
    return readFileSync(attachments.attachmentPathOfRef(src) ?? '')
  }
  return { make, bytesOf, attachments, read: (id: string) => bytesOf(id).toString(), files, context }
}

test('a letter is written, read, changed and taken into another format, and each version stays', async () => {
  const { make, read, files } = chat()
  const letter = await make({ path: 'letters/To the café?.html', content: '<p>Dear [name], dear [name]</p>' })
  // The folder is dropped and the question mark becomes a space. The content is plain ASCII, so
  // its 31 letters are 31 bytes.
  expect(letter.meta).toMatchObject({ kind: 'file', id: 'w1', name: 'To the café .html', bytes: 31 })
  expect((await make({ file: 'w1' })).text).toContain('Dear [name]')
  // One edit changes both places where the text stands, and makes w2.
  await make({ file: 'w1', edits: [{ find: '[name]', replace: 'Zoë' }] })
  expect((await make({ file: 'w2', path: 'letter.doc' })).meta).toMatchObject({ id: 'w3', name: 'letter.doc' })
  expect(read('w1')).toBe('<p>Dear [name], dear [name]</p>')
  expect(read('w3')).toBe('\ufeff<p>Dear Zoë, dear Zoë</p>') // else Word takes it for the system's old encoding
  // The name is already filled in w2, so nothing is found. The error shows the text as it is, from
  // which the next try can be made.
  const missed = await make({ file: 'w2', edits: [{ find: '[name]', replace: 'Ann' }] })
  expect(missed).toMatchObject({ ok: false, text: expect.stringContaining('Dear Zoë') })
  // Neither reading w1 nor the failed edit has added a file.
  expect(files).toHaveLength(3)
  // The character U+202E turns the direction of what follows, and the 99 spaces would push the
  // real ending out of sight. Both shrink to single spaces.
  const hidden = await make({ path: `bill\u202efdp.pdf${' '.repeat(99)}.html`, content: '<p>Pay' }) // seen as "billlmth.pdf"
  expect(hidden.meta).toMatchObject({ name: 'bill fdp.pdf .html' })
})

test('keys of an open folder come into the chat only with the user’s leave, and those that they sent at once', async () => {
  const space = new Workspace({ '.env': 'TOKEN=1' })
  const context = { ...space.context, mode: 'auto' as const, files: [], attachments: new AttachmentStore(space.base) }
  // The user says no to whatever is asked.
  space.answer = () => false
  const file = space.path('.env')
  // Even in the mode `auto` this file is asked about, and the refusal is marked as denied.
  expect(await makeFile({ path: 'a.txt', file }, context)).toMatchObject({ ok: false, denied: true })
  expect(space.asked).toMatchObject([{ risk: 'read' }])
  // Here the chat itself holds a file of that name. It is read without a question, so the count
  // below is still 1.
  const sent = { ...context, fileOfChat: async () => ({ bytes: Buffer.from('TOKEN=2'), ext: '', name: '.env' }) }
  expect((await makeFile({ file: '.env' }, sent)).text).toContain('TOKEN=2')
  expect(space.asked).toHaveLength(1)
})

test('an attached Word file is given back with the mistakes gone, and can be changed again', async () => {
  const { make, bytesOf, files, context } = chat()
  const essay = readFileSync('tests/documents/report.docx')
  // Every id but the essay's is looked up among the made files, so the second edit works on the
  // result of the first.
  context.fileOfChat = async id => ({
    bytes: id === 'essay.docx' ? essay : bytesOf(id),
    ext: 'docx',
    name: 'essay.docx',
  })
  // It only tells how many bytes it was given, which is enough to see that a real file was there
  // to be read.
  context.extract = async path => `read from ${readFileSync(path).length} bytes`
  const edits = (find: string, replace: string) => ({ edits: [{ find, replace }] })
  expect((await make({ file: 'essay.docx', ...edits('Second', 'Next') })).meta).toMatchObject({ name: 'essay.docx' })
  expect((await make({ file: 'w1', ...edits('Next', 'Last') })).ok).toBe(true)
  for (const id of ['essay.docx', 'w2']) expect((await make({ file: id })).text).toMatch(/read from \d+ bytes/)
  // A text that is not found makes the call fail, and the two files from before remain the only
  // ones.
  expect((await make({ file: 'essay.docx', ...edits('nowhere in it', '') })).ok).toBe(false)
  expect(files).toHaveLength(2)
})

test('an attached file is changed as what it is, and then becomes what it is to be; what it can not become is told', async () => {
  const { make, bytesOf, context } = chat()
  const [essay, pdf] = [readFileSync('tests/documents/report.docx'), Buffer.from('%PDF-1.4')]
  context.fileOfChat = async id => {
    // For "essay.docx" the last four letters are the ending; for "bill.pdf" they are ".pdf", from
    // which the dot is taken.
    const bytes = { 'essay.docx': essay, 'bill.pdf': pdf }[id]
    return bytes ? { bytes, ext: id.slice(-4).replace('.', ''), name: id } : null
  }
  const edits = [{ find: 'Second', replace: 'Next' }]
  const { ok } = await make({ file: 'essay.docx', path: 'essay.zip', edits })
  const packed = unzipSync(bytesOf('w1'))
  // The archive must hold the changed document under its old name. If it is missing, the unchanged
  // essay is compared instead, and the test fails with a readable difference.
  expect([ok, docxText(packed['essay.docx'] ?? essay)]).toEqual([true, docxText(essay).replaceAll('Second', 'Next')])
  const told = await make({ file: 'bill.pdf', path: 'bill.docx' })
  expect(told).toMatchObject({ ok: false, text: expect.stringContaining('path') })
  // The refusal above names `path`, so the tool must really have an argument called that.
  expect(makeFileToolDef.function.parameters.properties).toHaveProperty('path')
})

test('a letter that the user has changed in Word since is read and changed as it stands now', async () => {
  const { make, bytesOf, attachments, files, context } = chat()
  const letter = readFileSync('tests/documents/report.docx')
  context.fileOfChat = async id => ({ bytes: bytesOf(id), ext: 'docx' })
  context.extract = async () => 'as it stands'
  // The stored document and the HTML that it is said to be made from differ on purpose, so that
  // the answer shows which one was read.
  const [src, source] = [
    await storeFile({ attachments }, 'a.docx', letter),
    await storeFile({ attachments }, 'a.html', Buffer.from('<p>As made')),
  ]
  // w1 records the true size of the stored document, w2 records 9 bytes. The size that no longer
  // fits is the sign that the document was changed after it was made.
  for (const bytes of [letter.length, 9]) files.push({ id: `w${files.length + 1}`, name: 'a.docx', src, bytes, source })
  expect((await make({ file: 'w1' })).text).toContain('As made')
  expect((await make({ file: 'w2' })).text).toContain('as it stands')
  // "Second" does not occur in the HTML source, so this edit can only succeed on the document
  // itself.
  expect((await make({ file: 'w2', edits: [{ find: 'Second', replace: 'Next' }] })).ok).toBe(true)
})

test('a sum in an Excel file of the chat takes in the row that it gets', async () => {
  const { make, bytesOf, context } = chat()
  context.fileOfChat = async id => ({ bytes: bytesOf(id), ext: 'xlsx' })
  context.extract = async path => xlsxText(readFileSync(path))
  await make({ path: 'a.xlsx', content: 'Day,Sold\nMon,3\nTue,4\nAll,=SUM(B2:B3)' })
  // The new row comes directly below the last one that the sum covers. The range must grow from
  // B2:B3 to B2:B4, and 3 + 4 + 5 gives 12.
  const { text } = await make({ file: 'w1', edits: [{ find: 'Tue,4', replace: 'Tue,4\nWed,5' }] })
  expect([text.includes('=SUM(B2:B4) → 12'), xlsxText(bytesOf('w2'))]).toEqual([
    true,
    expect.stringContaining('All\t12'),
  ])
})

test('what new formulas come to in an attached Excel file is told, and that its dates are texts', async () => {
  const { make, context } = chat()
  const { file } = await writeWorkbook('Day,Sold\n3/4/2026,3\n5/4/2026,4')
  const sales = await file.bytes()
  context.fileOfChat = async () => ({ bytes: sales, ext: 'xlsx', name: 'sales.xlsx' })
  context.extract = async path => xlsxText(readFileSync(path))
  // The line with dashes begins a new sheet called Sums, whose two formulas are separated by a
  // tab.
  const sums = '--- Sums ---\n=SUM(Sheet1!B:B)\t=SUMIFS(Sheet1!B:B,Sheet1!A:A,">="&DATE(2026,1,1))'
  // `find` goes by the extracted text, where a tab stands between cells, not by the commas with
  // which the workbook was written.
  const { text } = await make({ file: 'sales.xlsx', edits: [{ find: '2026\t4', replace: `2026\t4\n\n${sums}` }] })
  // The plain sum is 3 + 4 = 7. The one with a condition on the date is 0, because a text is never
  // at or after a date.
  expect(text).toMatch(/Sheet1!A are texts.*Sums!A1 =.* → 7; Sums!B1 =.* → 0\.$/)
})

test('what is attached to a mail is given out', async () => {
  const { make, read, context } = chat()
  const mail = 'Content-Disposition: attachment; filename=a.csv\n\ntea,3'
  // Only the mail is known by its id; for the longer path the answer is null, so the attachment
  // has to be found inside the mail.
  context.fileOfChat = async id => (id === 'offer.eml' ? { bytes: Buffer.from(mail), ext: 'eml' } : null)
  expect((await make({ file: 'offer.eml/a.csv' })).meta).toMatchObject({ id: 'w1', name: 'a.csv' })
  expect(read('w1')).toBe('tea,3')
})

// Each row holds the arguments and a piece of the message that must come back: a format to use
// instead, a name with an ending, what is lacking, or the file that is not to be had. The row with
// this test's own path shows that a file which exists on disk is refused too when no folder is
// open.
test.each([
  [{ path: 'letter.odt', content: '<p>Hello</p>' }, '.docx'],
  [{ path: 'letter', content: 'Hello' }, 'letter.pdf'],
  [{ path: 'letter.pdf', content: 'Hello' }, 'HTML'],
  [{ path: 'letter.pdf' }, 'content'],
  [{ file: import.meta.filename, path: 'stolen.ts' }, import.meta.filename],
  [{ file: 'w7', path: 'old.pdf' }, 'w7'],
])('%j is refused with what to do instead, and nothing is made', async (args, hint) => {
  const { make, files } = chat()
  const { ok, text, meta } = await make(args)
  // All three are compared at once, with the message beside them, so a failure shows what was
  // answered.
  expect({ ok, files, told: text.includes(hint) }, text).toEqual({ ok: false, files: [], told: true })
  expect((meta as FileToolMeta).error).toBeTruthy()
})
