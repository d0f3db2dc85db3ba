/*
 * Drives a loaded page against a simulated main process and checks what becomes of conversations:
 * their versions, the undo and rewind of file changes, folds and summaries, reminders, and saving.
 * Tests build a chat with talk, or add answers with file changes of their own through work.
 * isPutBack sets how the main process answers a request to restore files, so it has to come before
 * the undo or rewind it is meant for; callsOfPutBack and pathsPutBack then tell what was asked.
 * Calling loadPage again stands for a restart: the new page knows only what the practice disk
 * holds.
 */
import { expect, test, vi } from 'vitest'
import type { OneShotRequest } from '../../../shared/channels/chat'
import { type Attachment, allMessages, type Conversation, type Message } from '../../../shared/chat/conversation'
import type { PutBackOptions, PutBackResult, RewindEntry, UndonePath } from '../../../shared/workspace'
import {
  comesDue,
  deleteChat,
  done,
  loadPage,
  type Page,
  pass,
  practice,
  provider,
  requests,
  startPractice,
  stored,
  tell,
  tellLate,
  text,
} from '../page.fixture'
import { callKey, isUndone } from './message-parts'

startPractice()

/**
 * A conversation of so many exchanges. Each question brings a picture, each answer changes a file: "1.png", "/1.ts". The
 * service numbers the calls of each answer anew.
 */
async function talk(page: Page, exchanges: number): Promise<Conversation> {
  // Questions and answers alternate from here on, so question n is at 2n - 2 and its answer at 2n
  // - 1: messages[2] is q2, messages[5] the answer a3. Many tests count on these places.
  page.newChat()
  for (let n = 1; n <= exchanges; n++) {
    const file = `${n}.png`
    const picture: Attachment = { id: file, kind: 'image', name: file, mime: 'image/png', size: 1, file }
    // The wait after it lets the request go out. editFile answers the newest request, which would
    // otherwise be that of the exchange before, or none.
    await page.sendMessage(`q${n}`, [picture])
    await pass(10)
    editFile(`/${n}.ts`, `a${n}`)
    await pass(10)
  }
  return opened(page)
}

function editFile(path: string, said = ''): void {
  // The time is that of the practice clock, as it would be for a real change. One test sets the
  // clock back to show that the order of changes does not hang on it.
  const meta = { kind: 'fs', op: 'edit', path, added: 1, at: Date.now() }
  const start = { type: 'tool_start', id: 'call', name: 'edit_file', args: '' } as const
  // The call id is the same in each answer, so code that looked for a card by this id alone would
  // hit the wrong one.
  answer(start, { type: 'tool_end', id: 'call', ok: true, meta }, text(said))
}

/**
 * Ends the newest request after telling it these events. Without events the answer ends empty;
 * without a request nothing happens.
 */
function answer(...events: Parameters<typeof tell>[1][]): void {
  const request = requests().at(-1)
  if (request) tell(request, ...events, done)
}

function opened(page: Page): Conversation {
  const { cache, currentId } = page.getStoreState()
  const conversation = cache[currentId ?? '']
  if (!conversation) throw new Error('No conversation is open')
  return conversation
}

/**
 * The cards of the answers on show, in the order of the chat. It reads the first variant of each
 * answer, so an answer that was written anew in place would not show its later variants here.
 */
const edits = (page: Page) =>
  opened(page).messages.flatMap(message =>
    message.role === 'assistant' ? (message.variants[0]?.parts ?? []).filter(part => part.type === 'tool') : [],
  )
const idOf = ({ messages }: Conversation, index: number) => messages[index]?.id ?? ''
/**
 * Reads from the disk, not from the page. Even places are questions as long as one answer follows
 * each; for a chat that is not stored the result is undefined.
 */
const questions = (id: string) => stored(id)?.filter((_, i) => i % 2 === 0)
const deletedFiles = () => practice.main.callsOf('deleteAttachment').flat()

test('what an edited message has replaced comes back whole, also after a restart', async () => {
  const before = await loadPage()
  const { id, messages } = await talk(before, 3)
  // Replaces q2 and what came after it, and the next edit replaces the whole chat from q1 on. The
  // versions are now nested: q1 anew hides q1 with q2 anew, which in turn hides q2 and q3.
  before.editAndResend(messages[2]?.id ?? '', 'q2 anew')
  await pass()
  answer()
  before.editAndResend(messages[0]?.id ?? '', 'q1 anew')
  await pass()
  // What all of them have changed is in the user's files still, and would be changed once more.
  expect(JSON.stringify(requests().at(-1)?.messages.at(-1))).toMatch(/1\.ts.*2\.ts.*3\.ts.*q1 anew/)
  // While an answer is being written the version must not change, or its events would come in
  // where it is no longer shown. The call is therefore expected to do nothing.
  before.switchVersion(messages[0]?.id ?? '', 0)
  expect(questions(id)).toEqual(['q1 anew']) // it is being answered
  answer()
  await pass()

  // This page has only the file to go by, so the replaced messages must have been written along
  // with those on show.
  const page = await loadPage()
  await page.openConversation(id)
  page.switchVersion(messages[0]?.id ?? '', 0)
  expect(questions(id)).toEqual(['q1', 'q2 anew'])
  // The outer version had to be chosen first: messages[2] is not part of the chat while q1 anew is
  // shown. Now the three exchanges from the start are back, and no picture was deleted on the way.
  page.switchVersion(messages[2]?.id ?? '', 0)
  expect(opened(page).messages).toMatchObject(messages)
  expect(deletedFiles()).toEqual([])

  // Whoever looks for an agent gets to see the answer that began it, wherever that stands.
  const answersIn = (all: Message[]) =>
    all.flatMap(one => (one.role === 'assistant' ? [one.variants[0]?.id ?? ''] : []))
  const answers = answersIn(allMessages(opened(page).messages))
  // Three answers from the start, one to q2 anew and one to q1 anew. allMessages reaches them also
  // where they are hidden.
  expect(answers).toHaveLength(5)
  // The list ends with the answers of the first versions, so that the chat shows these again when
  // the loop is over.
  for (const id of [...answers, ...answersIn(messages)]) {
    page.showAnswer(id)
    expect(answersIn(opened(page).messages)).toContain(id)
  }
  expect(opened(page).messages).toMatchObject(messages)

  // A rewind can still be undone where it was made, though other versions have been looked at.
  await page.rewindTo(id, messages[4]?.id ?? '', 'conversation')
  for (const place of [1, 0]) {
    // Place 1 shows q2 anew, where nothing was cut; place 0 shows q2 again, from which q3 was cut.
    // After the second undo the six messages have to be there.
    page.switchVersion(messages[2]?.id ?? '', place)
    await page.undoRewind()
  }
  expect(opened(page).messages).toMatchObject(messages)

  // Whoever goes back for good leaves nothing behind, whichever version is shown.
  page.switchVersion(messages[0]?.id ?? '', 1)
  isPutBack()
  // The version on show has changed no file, yet the three files are expected below: a rewind to
  // the first message also covers the versions hidden behind it.
  await page.rewindTo(id, messages[0]?.id ?? '', 'both')
  expect(pathsPutBack()).toEqual([['/1.ts', '/2.ts', '/3.ts']])
  await page.sendMessage('other')
  // The pictures are deleted only after the next message, since until then the rewind could be
  // undone. They are sorted because their order does not matter.
  expect(deletedFiles().toSorted()).toEqual(['1.png', '2.png', '3.png'])
})

test('with a change, what came later in the same file counts as taken back', async () => {
  const page = await loadPage()
  const { id } = await talk(page, 2)
  await page.sendMessage('more')
  await pass(10)
  editFile('/1.ts')
  await pass(10)
  const [first] = edits(page)
  // The result does not say that the edit was taken back alone. The file thus went back to its
  // state before the first edit, which took the third one with it: hence true, false, true.
  isPutBack({ done: [{ path: '/1.ts', replaced: 'last version' }] })
  if (first) await page.undoCall(id, first)
  expect(edits(page).map(isUndone)).toEqual([true, false, true])
  expect(edits(page).at(-1)?.meta).toHaveProperty('replaced', 'last version')
  // Two keys, for the first and the third edit. The call ids could not tell these apart, as both
  // are "call"; callKey has to.
  const keys = edits(page).flatMap(call => (isUndone(call) ? callKey(call) : []))
  // A model that is at work in the chat hears it.
  const line = expect.stringMatching(/^Edited \/1\.ts .*\(the user undid this change later\. .*undone-last version/)
  expect(practice.main.callsOf('chatUndone')).toEqual([[id, Object.fromEntries(keys.map(key => [key, line]))]])

  // Going back must not stop at a version between the two: the file has been without them since.
  await page.sendMessage('again')
  await pass(10)
  editFile('/1.ts')
  await page.rewindTo(id, opened(page).messages[0]?.id ?? '', 'code')
  // The list also has the two edits that are undone, marked with undoneAt. Without them, the edit
  // of /2.ts and the newest one of /1.ts are left to be taken back.
  const [changes = []] = callsOfPutBack().at(-1) ?? []
  expect(changes.filter(({ undoneAt }) => !undoneAt).map(({ path }) => path)).toEqual(['/2.ts', '/1.ts'])
})

test('an edit is taken back where its file lies now, though it was moved since, or moved back', async () => {
  const page = await loadPage()
  page.newChat()
  const changes = [
    { op: 'edit', path: '/old/1.ts' },
    { op: 'move', path: '/old', to: '/new' },
    { op: 'edit', path: '/new/1.ts' },
  ]
  for (const change of changes) {
    await work(page, change)
  }
  const { id, messages } = opened(page)
  const [first, move] = edits(page)
  if (!first || !move) throw new Error('No cards')
  // Nothing was restored, so the first edit is still to be undone in the rewind further down.
  isPutBack({ skipped: [{ path: '/old/1.ts', why: 'open' }] })
  await page.undoCall(id, first)
  // The move goes along although it is not to be undone: stays marks it as a mere hint that
  // /old/1.ts now lies in /new. The later edit is not sent, since it is not affected.
  expect(callsOfPutBack().at(-1)?.[0]).toMatchObject([
    { op: 'edit', path: '/old/1.ts' },
    { op: 'move', to: '/new', stays: true },
  ])
  isPutBack()
  // Once the folder is back in its old place, the edit that was made at /new/1.ts must be looked
  // for at /old/1.ts.
  await page.undoCall(id, move)
  await page.rewindTo(id, messages[0]?.id ?? '', 'code')
  const places = callsOfPutBack()
    .at(-1)?.[0]
    .map(({ path, real = path }) => real)
  // An entry has real only if the file no longer lies at path, so the default gives the present
  // place of each. There are two entries, not three: the move was undone already.
  expect(places).toEqual(['/old/1.ts', '/old/1.ts'])
})

test('an Undo waits while another file lies where its own belongs, and follows none that has come and gone', async () => {
  const page = await loadPage()
  page.newChat()
  // What a move onto an existing file amounts to: the content of b.txt goes, with a copy kept, and
  // a.txt takes its name. Both are changes of one command and share one card.
  const replacing = [
    { op: 'write', path: '/b.txt', backup: '/copy', after: 'a', at: 0 },
    { op: 'move', path: '/a.txt', to: '/b.txt', at: 0 },
  ]
  for (const meta of [
    { kind: 'fs', op: 'edit', path: '/b.txt' },
    { kind: 'cmd', command: 'mv a.txt b.txt', cwd: '/', changes: replacing },
  ])
    await work(page, meta)
  const [edit, command] = edits(page)
  if (!edit || !command) throw new Error('No cards')
  isPutBack()
  const { id } = opened(page)
  await page.undoCall(id, edit)
  // The file now at /b.txt is the former a.txt, so the edit has nothing there that it could be
  // taken out of. The main process isn't even asked, and both cards stay as they are.
  expect([callsOfPutBack(), edits(page).map(isUndone)]).toEqual([[], [false, false]])
  // The order is the point: with the command undone, b.txt is itself again, and the edit can
  // follow.
  for (const call of [command, edit]) await page.undoCall(id, call)
  expect(callsOfPutBack().at(-1)?.[0]).toMatchObject([{ op: 'edit', path: '/b.txt' }])
  // The move onto this path was undone, so it must not lead the search anywhere else than to the
  // path itself.
  expect(callsOfPutBack().at(-1)?.[0]?.[0]).not.toHaveProperty('real')
})

// In each case the way back is blocked by the later change: the file's folder is gone, the folder
// to be moved back holds a stranger, or the file no longer lies where the move had put it.
test.each<[string, object, object]>([
  ['its folder was deleted', { op: 'edit', path: '/d/1.ts' }, { op: 'delete', path: '/d' }],
  [
    'others lie in the moved folder',
    { op: 'move', path: '/d', to: '/e' },
    { op: 'move', path: '/1.ts', to: '/e/1.ts' },
  ],
  ['it was moved on', { op: 'move', path: '/1.ts', to: '/2.ts' }, { op: 'move', path: '/2.ts', to: '/3.ts' }],
])('an Undo waits for a later one where %s', async (_, ...changes) => {
  const page = await loadPage()
  page.newChat()
  for (const change of changes) await work(page, change)
  isPutBack()
  const [first, later] = edits(page)
  if (!first || !later) throw new Error('No cards')
  await page.undoCall(opened(page).id, first)
  expect(page.getStoreState().toasts.at(-1)?.text).toMatch(/later moves or deletions have to be undone first/)
  for (const call of [later, first]) await page.undoCall(opened(page).id, call)
  // Two calls, for the later change and then for the first. The refused attempt at the start made
  // none.
  expect(callsOfPutBack()).toHaveLength(2)
})

test('of a command that has changed several files, each goes back once', async () => {
  const page = await loadPage()
  page.newChat()
  const changes = ['/1.ts', '/2.ts', '/3.ts'].map(path => ({ op: 'write', path, backup: '/copy', after: 'a', at: 0 }))
  // /1.ts is changed twice, by a card of its own and then by the command. Undoing the first card
  // restores it to before both, which leaves the command with two files to put back.
  await work(page, { op: 'write', path: '/1.ts' })
  await work(page, { kind: 'cmd', command: 'sed', cwd: '/', changes })
  const { id } = opened(page)
  const undo = async (index: number, result: Partial<PutBackResult>) => {
    isPutBack(result)
    const call = edits(page)[index]
    if (call) await page.undoCall(id, call)
  }
  await undo(0, { done: [{ path: '/1.ts' }] })
  await undo(1, { done: [{ path: '/2.ts' }], skipped: [{ path: '/3.ts', why: 'open' }] })
  // One of the command's files was open and could not be restored, so its card does not count as
  // undone yet and can be tried again.
  expect(edits(page).map(isUndone)).toEqual([true, false])
  await undo(1, { done: [{ path: '/3.ts' }] })
  // What was restored is not asked for twice: /1.ts went with the first card, /2.ts with the
  // second call, and the third is left with /3.ts.
  expect(pathsPutBack()).toEqual([['/1.ts'], ['/2.ts', '/3.ts'], ['/3.ts']])
  expect(edits(page).map(isUndone)).toEqual([true, true])
})

// A copy in the result means that something newer lay in the place and was set aside. Without one,
// as in the first row, nothing was replaced and the newer card stays. The last row has the newer
// file inside the deleted folder, which counts as well.
test.each([
  ['move', undefined, '/1', [true, false]],
  ['move', '/copy', '/1', [true, true]],
  ['delete', '/copy', '/1', [true, true]],
  ['delete', '/copy', '/1/new.ts', [true, true]],
])(
  'when an undone %s has replaced a newer file (%s, %s), that one’s card is undone, too',
  async (op, copy, newer, undone) => {
    const page = await loadPage()
    page.newChat()
    await work(page, { op, path: '/1', to: '/2' })
    await work(page, { op: 'write', path: newer, created: true })
    // Spreading undefined adds nothing, so in the first row the entry has no copy field at all.
    isPutBack({ done: [{ path: '/1', ...(copy && { copy }) }] })
    const [first] = edits(page)
    if (first) await page.undoCall(opened(page).id, first)
    expect(edits(page).map(isUndone)).toEqual(undone)
  },
)

test.each<[Partial<UndonePath>, unknown]>([
  [{ replaced: 'left' }, 'Restored to how it was before'],
  [{ replaced: 'left', later: true, copy: '/copy' }, expect.stringMatching(/^The whole file.*\/copy$/)],
  [{}, 'Restored from the backup'],
])('after an Undo in the same file, the next one says what it did (%j)', async (done, text) => {
  const page = await loadPage()
  const { id } = await talk(page, 1)
  await page.sendMessage('more')
  await pass(10)
  editFile('/1.ts')
  await pass(10)
  const [first, second] = edits(page)
  if (!first || !second) throw new Error('No cards')
  // Taken back alone, the first edit leaves the second card as it is, so that this one can be
  // undone next. What its notice then says is what the rows differ in.
  isPutBack({ done: [{ path: '/1.ts', alone: true }] })
  await page.undoCall(id, first)
  // In the third row nothing was replaced, so the opposite entry says that the restored file was
  // created. Otherwise the spread adds nothing.
  const opposite: RewindEntry = { op: 'write', path: '/1.ts', at: 0, ...(!done.replaced && { created: true }) }
  isPutBack({ done: [{ path: '/1.ts', ...done }], opposite: [opposite] })
  await page.undoCall(id, second)
  expect(page.getStoreState().toasts.at(-1)?.text).toEqual(text)
})

/** The model changes files in an answer of its own. */
async function work(page: Page, meta: object) {
  // The same steps as in talk: the request must be out before its answer can be told, and the
  // answer must be taken in before a test looks at the cards.
  await page.sendMessage('go on')
  await pass(10)
  const at = Date.now()
  // The changes of a command are written with time 0 in the tests and get the time of their answer
  // here, so that they fall in line with the other cards.
  const changes = 'changes' in meta && { changes: (meta.changes as RewindEntry[]).map(change => ({ ...change, at })) }
  const start = { type: 'tool_start', id: 'call', name: 'tool', args: '' } as const
  // Later spreads win: kind is "fs" unless meta names another, and the changes with their new time
  // replace those that came in meta.
  answer(start, { type: 'tool_end', id: 'call', ok: true, meta: { kind: 'fs', at, ...meta, ...changes } })
  await pass(10)
}

/** All that was asked for is as it was before. */
function isPutBack(more: Partial<PutBackResult> = {}, changedSince: string[] = []) {
  // The app first asks with look, to learn which files were changed since, and then without it to
  // restore them. changedSince is therefore told only in the first answer, and what was done only
  // in the second.
  const nothing = { changedSince, done: [], skipped: [], opposite: [] }
  // The one entry with an empty path says that something was restored. Whatever is not named as
  // skipped then counts as put back, so tests need not list the paths.
  const done = { ...nothing, changedSince: [], done: [{ path: '' }], ...more }
  practice.main.answers.putBack = (_, { look }) => (look ? nothing : done)
}

/**
 * One list for each call that was to restore files. Entries already undone are left out: they go
 * along for the main process to know of, not to be restored.
 */
const pathsPutBack = () =>
  callsOfPutBack().map(([changes]) => changes.filter(({ undoneAt }) => !undoneAt).map(({ path }) => path))

/**
 * The calls that merely look are dropped, so the number of calls here is the number of attempts to
 * touch files.
 */
const callsOfPutBack = () =>
  (practice.main.callsOf('putBack') as [RewindEntry[], PutBackOptions][]).filter(([, { look }]) => !look)

test('an edit taken back alone leaves the later ones, and goes with them in a rewind: their copies still have it', async () => {
  const page = await loadPage()
  const { id, messages } = await talk(page, 1)
  await page.sendMessage('more')
  await pass(10)
  editFile('/1.ts')
  await pass(10)
  const [first] = edits(page)
  // With alone set, the later edit in the same file stays as it is. Without it the second card
  // would go too, as in the test above of what came later in the same file.
  isPutBack({ done: [{ path: '/1.ts', alone: true }] })
  if (first) await page.undoCall(id, first)
  expect(edits(page).map(isUndone)).toEqual([true, false])
  isPutBack({ opposite: [{ op: 'write', path: '/1.ts', at: 0 }] })
  await page.rewindTo(id, messages[0]?.id ?? '', 'code')
  expect(edits(page).map(isUndone)).toEqual([true, true])
  await page.undoRewind()
  // The undo leads back to how things were before the rewind, where the first edit was undone by
  // hand already. It must not bring that one back as well.
  expect(edits(page).map(isUndone)).toEqual([true, false])

  // The file from before the second edit has the first one, which is to stay undone.
  await page.rewindTo(id, opened(page).messages[2]?.id ?? '', 'code')
  const entry = { path: '/1.ts', op: 'edit' }
  // The copy from before the second edit contains the first one. The undone edit therefore goes
  // along, marked, so that the main process can take it out of the restored file.
  expect(practice.main.callsOf('putBack').at(-1)?.[0]).toMatchObject([{ ...entry, undoneAt: expect.anything() }, entry])
})

test('a rewind takes back files and messages, and can itself be taken back', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 3)
  const { id } = conversation
  const opposite: RewindEntry[] = [{ op: 'write', path: '/2.ts', at: 0 }]
  // The opposite is what would undo the restoring itself. The page must keep it and hand it back,
  // which the check after the loop looks for.
  isPutBack({ opposite })
  expect(await page.rewindTo(id, idOf(conversation, 2), 'both')).toBe(true)
  expect(pathsPutBack()).toEqual([['/2.ts', '/3.ts']])
  expect(questions(id)).toEqual(['q1'])
  // The question that was cut goes back into the message box, together with its picture, and
  // replaces what is there.
  expect(page.getStoreState().composerFills.at(-1)).toMatchObject({
    text: 'q2',
    atts: [{ file: '2.png' }],
    replace: true,
  })

  // Where the user has worked since, a No leaves all as it is, and it can be tried again.
  isPutBack({}, ['/2.ts'])
  for (const yes of [false, true]) {
    expect(questions(id)).toEqual(['q1'])
    // Not awaited, since it goes on only when the user has answered the question, which happens a
    // few lines below.
    void page.undoRewind()
    await pass()
    page.getStoreState().confirm?.resolve(yes)
    await pass()
  }
  // After the rewind's own call there is just one more, from the round with a yes: the no has
  // touched nothing. It names the file whose newer state the user agreed to lose.
  expect(callsOfPutBack().slice(1)).toEqual([[opposite, { agreed: ['/2.ts'] }]])
  expect(opened(page).messages).toEqual(conversation.messages)
  // The message is back in the chat, so the box that the rewind had filled with it is emptied
  // again.
  expect(page.getStoreState().composerFills.at(-1)).toMatchObject({ text: '', replace: true })
  expect(deletedFiles()).toEqual([])

  // /2.ts is not named as skipped and counts as restored; /3.ts does not. The second of the two
  // rewinds must therefore ask for /3.ts alone.
  isPutBack({ skipped: [{ path: '/3.ts', why: 'gone' }] })
  await page.rewindTo(id, idOf(conversation, 2), 'code')
  await page.rewindTo(id, idOf(conversation, 2), 'code')
  expect(pathsPutBack().at(-1)).toEqual(['/3.ts']) // it can be tried again

  // An older notice would undo what its text doesn't name.
  isPutBack()
  for (const index of [4, 2]) await page.rewindTo(id, idOf(conversation, index), 'conversation')
  // Of the two rewinds the first notice has to be on its way out, leaving one offer to undo, which
  // names q2.
  const offers = page.getStoreState().toasts.filter(({ action, leaving }) => action && !leaving)
  expect(offers.map(({ text }) => text)).toEqual([expect.stringContaining('q2')])

  // One that does nothing leaves the last one undoable.
  isPutBack({ done: [], skipped: [{ path: '/1.ts', why: 'open' }] })
  await page.rewindTo(id, idOf(conversation, 0), 'code')
  await page.undoRewind()
  // The undo reaches the rewind to q2, not the later one that restored nothing. q3 stays cut: it
  // went with the rewind before that, which was given up for this one.
  expect(questions(id)).toEqual(['q1', 'q2'])
})

test('before an undo touches files, its cards are those of changes again, and it lasts until all is done', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 1)
  isPutBack({ opposite: [{ op: 'write', path: '/1.ts', at: 0 }] })
  await page.rewindTo(conversation.id, idOf(conversation, 0), 'code')
  expect(edits(page).map(isUndone)).toEqual([true])
  practice.main.answers.putBack = (_, { look }) => {
    // During the look the card still counts as undone; once files are to be touched it has to be
    // that of a change again. The check runs inside the call, as it is too late to see this
    // afterwards.
    expect(edits(page).map(isUndone)).toEqual([look === true])
    const skipped = look ? [] : [{ path: '/1.ts', why: 'open' }]
    return { changedSince: [], done: [], skipped, opposite: [] }
  }
  // The file was open, so nothing came of it. The rewind has to stay undoable, and the second try
  // clears it.
  await page.undoRewind()
  expect(page.getStoreState().toasts.at(-1)?.text).toBe('1 not restored: 1.ts (open)')
  isPutBack()
  await page.undoRewind()
  expect(page.getStoreState().toasts.at(-1)?.text).toBe('Undone')
  expect(page.getStoreState().lastRewind).toBeNull()
})

test('what came after a message is known also where the clock was set back in between', async () => {
  const page = await loadPage()
  const now = Date.now()
  const write = (path: string) => ({ kind: 'fs', op: 'write', path, at: Date.now() }) as const
  // The first answer is written a year ahead of the second. Sorted by time, its changes would seem
  // to come after q2, and a rewind to q2 would take them back wrongly.
  vi.setSystemTime(now + 365 * 86_400_000)
  page.newChat()
  await page.sendMessage('q1')
  await pass(10)
  answer(
    { type: 'tool_start', id: 'agent', name: 'agent', args: '{}' },
    { type: 'agent', id: 'agent', rid: 'run', event: { type: 'tool_start', id: 'in', name: 'write_file', args: '' } },
    {
      type: 'agent',
      id: 'agent',
      rid: 'run',
      event: { type: 'tool_end', id: 'in', ok: true, meta: write('/agent.ts') },
    },
    { type: 'tool_start', id: 'own', name: 'write_file', args: '' },
    { type: 'tool_end', id: 'own', ok: true, meta: write('/own.ts') },
  )
  vi.setSystemTime(now)
  await page.sendMessage('q2')
  await pass(10)
  editFile('/own.ts')
  // Nothing gets restored, so the first rewind marks no card and the second one still has the
  // whole list to ask for.
  isPutBack({ done: [], skipped: [{ path: '/own.ts', why: 'open' }] })
  for (const index of [2, 0]) await page.rewindTo(opened(page).id, idOf(opened(page), index), 'code')
  // Back to q2 there is one change; back to q1 there are three, with that of the agent first, as
  // it stands before the answer's own call.
  expect(pathsPutBack()).toEqual([['/own.ts'], ['/agent.ts', '/own.ts', '/own.ts']])
})

test('a rewind also takes back what agents in the background still write while they end', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 1)
  const [request] = requests().slice(-1)
  // Called when the page ends the agents of what is cut. One of them still reports a write at this
  // point, so the list of files must be drawn up after this call, not before it.
  practice.main.answers.agentsAbandon = () => {
    const meta = { kind: 'fs', op: 'write', path: '/late.ts', at: Date.now() }
    const steps = [
      { type: 'tool_start', id: 'inner', name: 'write_file', args: '' },
      { type: 'tool_end', id: 'inner', ok: true, meta },
    ] as const
    // The events come under the call of an answer that is already complete, and its file still has
    // to join the list.
    if (request) tellLate(request, ...steps.map(event => ({ type: 'agent' as const, id: 'call', rid: 'run', event })))
  }
  isPutBack()
  await page.rewindTo(conversation.id, idOf(conversation, 0), 'both')
  expect(pathsPutBack()).toEqual([['/1.ts', '/late.ts']])
})

test('what an answer had sent out before it failed counts for the next try, and ends with any other', async () => {
  const page = await loadPage()
  await page.sendMessage('find out')
  await pass(10)
  const meta = { kind: 'agent', name: 'Scout', id: 'a1', background: true } as const
  const scout = [
    { type: 'tool_start', id: 'call', name: 'agent', args: '{}' },
    { type: 'tool_end', id: 'call', ok: true, meta },
  ] as const
  const [failed] = requests()
  // The agent runs in the background, so it outlives the answer that began it and failed right
  // after.
  if (failed) tell(failed, ...scout, { type: 'error', kind: 'other', message: 'busy', detail: '' })
  page.regenerateReply(idOf(opened(page), 1))
  await pass(10)
  const next = requests()[1]
  // The new answer takes over from the failed one: it is told which answer that was and, in its
  // last message, of the agent that is at work already, before the question itself.
  expect(next?.answersBefore).toContain(failed?.target?.variantId)
  expect(practice.main.callsOf('genBgAbandon')[0]?.[1]).toEqual([failed?.target?.variantId]) // videos are ordered anew
  expect(JSON.stringify(next?.messages.at(-1))).toMatch(/Scout \(a1\).*find out/)
  answer(...scout)
  page.regenerateReply(idOf(opened(page), 1))
  // The first try anew ended no agents, as the failed answer's count for it. The second one
  // follows an answer that did not fail, so the agents of that answer end.
  expect(practice.main.callsOf('agentsAbandon').map(([, answers]) => answers)).toEqual([[], [next?.target?.variantId]])
})

test('an answer that failed further up is written anew at the end, on the terms of its message', async () => {
  const page = await loadPage()
  const { id, messages } = await talk(page, 1)
  const failure = { type: 'error', kind: 'other', message: 'busy', detail: '' } as const
  comesDue({ id: 'nine', convId: id, prompt: 'the news', kind: 'cron', wsMode: 'ask' })
  await pass(10)
  // The first request was that of talk; the second came from the timer, without anything typed.
  const [, byTimer] = requests()
  if (byTimer) tell(byTimer, failure)
  // Sends the picture of q1 once more, so two messages share one file. That matters at the end of
  // the test.
  await page.sendMessage('Like this', messages[0]?.role === 'user' ? messages[0].attachments : [])
  await pass(10)
  const [, , withFile] = requests()
  if (withFile) tell(withFile, failure)
  await page.sendMessage('And now?')
  await pass(10)
  answer()

  page.regenerateReply(byTimer?.target?.msgId ?? '')
  await pass(10)
  // The message from the timer brought its own wsMode, and the new try must keep it rather than
  // take what holds for typed messages.
  expect(requests().at(-1)).toMatchObject({ wsMode: 'ask', ask: 'the news' })
  answer()
  page.regenerateReply(withFile?.target?.msgId ?? '')
  await pass(10)
  expect(requests().at(-1)?.sent).toHaveLength(3)
  answer()
  // Neither failed answer is replaced where it stands, as the chat has gone on since. Their
  // questions are asked once more at the end, which makes six; the old failure is still at place
  // 3.
  expect(questions(id)).toEqual(['q1', 'the news', 'Like this', 'And now?', 'the news', 'Like this'])
  expect(stored(id)?.[3]).toBe('error: ')

  // Its file is still that of the message above.
  await page.rewindTo(id, idOf(opened(page), 10), 'conversation')
  // Place 10 was the repeated "Like this". This message makes the cut final, which would be the
  // moment to delete the file.
  await page.sendMessage('Something else')
  expect(deletedFiles()).toEqual([])
})

test('a loop follows the message that began it, and ends once that is gone for good', async () => {
  const page = await loadPage()
  // The id is what ties the loop to the message: the calls to reword and to delete it are checked
  // for it below.
  practice.main.answers.cronLoop = () => ({ prompt: 'look', id: 'five', label: 'every 5 min' })
  practice.main.answers.cronList = () => ({ crons: [], loop: null })
  await page.sendMessage('/loop 5m look')
  await pass(10)
  answer()
  page.editAndResend(idOf(opened(page), 0), 'look closely')
  // Editing the message that began the loop changes the loop's prompt under the same id, instead
  // of adding a second loop beside it.
  expect(practice.main.callsOf('cronReword')).toMatchObject([[{ id: 'five', prompt: 'look closely' }]])
  await pass(10)
  answer()
  await page.rewindTo(opened(page).id, idOf(opened(page), 0), 'conversation')
  expect(practice.main.callsOf('cronDelete')).toEqual([]) // it can still be undone
  await page.sendMessage('something else')
  expect(practice.main.callsOf('cronDelete')).toMatchObject([[{ id: 'five' }]])
})

test('a reminder goes once another answer in the place of its own has set one, and no later one does', async () => {
  const page = await loadPage()
  practice.main.answers.cronList = () => ({ crons: [], loop: null })
  const remind = (id: string) => {
    // One id serves as that of the call and that of the reminder, which keeps the expected lists
    // readable.
    const meta = { kind: 'schedule', op: 'cron', id } as const
    answer({ type: 'tool_start', id, name: 'cron_create', args: '{}' }, { type: 'tool_end', id, ok: true, meta })
  }
  await page.sendMessage('Remind me at five')
  await pass(10)
  remind('five')
  // The answer written instead sets "five again", and with that "five" has been replaced and can
  // go.
  page.regenerateReply(idOf(opened(page), 1))
  await pass(10)
  remind('five again')
  await page.sendMessage('And at nine')
  await pass(10)
  remind('nine')
  // The edit also hides the question about nine. No answer took the place of the one that set that
  // reminder, so it has to stay.
  page.editAndResend(idOf(opened(page), 0), 'Remind me at six')
  await pass(10)
  remind('six')
  await page.rewindTo(opened(page).id, idOf(opened(page), 0), 'conversation')
  const deleted = () => practice.main.callsOf('cronDelete').map(([cron]) => (cron as unknown as { id: string }).id)
  expect(deleted()).not.toContain('six') // it can still be undone
  await page.sendMessage('Something else')
  // "nine" is not among them. Sets are compared because neither the order of the deletions nor a
  // repeated one matters.
  expect(new Set(deleted())).toEqual(new Set(['five', 'five again', 'six']))
})

test('a reminder stays until the answer that is written instead has set its own, however that ends', async () => {
  const page = await loadPage()
  practice.main.answers.cronList = () => ({ crons: [], loop: null })
  const steps = (id: string) =>
    [
      { type: 'tool_start', id, name: 'cron_create', args: '{}' },
      { type: 'tool_end', id, ok: true, meta: { kind: 'schedule', op: 'cron', id } },
    ] as const
  const failure = { type: 'error', kind: 'other', message: 'busy', detail: '' } as const
  const again = async (...events: Parameters<typeof tell>[1][]) => {
    page.regenerateReply(idOf(opened(page), 1))
    await pass(10)
    const request = requests().at(-1)
    if (request) tell(request, ...events)
    await pass(10)
    // The deletions of the whole test so far, not just of this try.
    return practice.main.callsOf('cronDelete').map(([cron]) => (cron as unknown as { id: string }).id)
  }
  await page.sendMessage('Remind me at five')
  await pass(10)
  answer(...steps('five'))
  // A try that fails, or that ends well without a reminder, leaves "five" in place, or the user
  // would have none. The third try sets one and then fails; "five" goes all the same, since its
  // successor exists.
  expect(await again(failure)).toEqual([])
  expect(await again(text('Five it is.'), done)).toEqual([])
  expect(await again(...steps('five again'), failure)).toEqual(['five'])
})

// The cases are acts that reach beyond the chat: a scheduled task, a click said to send something,
// and a click said to do nothing whose card has allowed set. The last is to be told of as well,
// whatever the arguments claim.
test.for([
  [
    'scheduled_task_create',
    {},
    { kind: 'schedule', op: 'task', id: 't1', name: 'News', label: 'daily at 09:00' },
    /scheduled_task_update.*News.*t1/,
  ],
  [
    'browser',
    { action: 'click', does: 'sends', message: 'Books a table for four' },
    { kind: 'browser', action: 'click', target: 'Confirm' },
    /Confirm.*Books a table for four/,
  ],
  [
    'browser',
    { action: 'click', does: 'nothing' },
    { kind: 'browser', action: 'click', target: 'Book now', allowed: true },
    /Book now/,
  ],
] as const)(
  'who answers anew is told what the answers before have done, and does it no second time: %s',
  async ([name, args, meta, told]) => {
    const page = await loadPage()
    await page.sendMessage('A table every Friday')
    await pass(10)
    answer(
      { type: 'tool_start', id: 'call', name, args: JSON.stringify(args) },
      { type: 'tool_end', id: 'call', ok: true, meta },
    )
    // These run one after the other in the same chat. By the third, the answer that acted has been
    // replaced twice and then cut, and the next request must still speak of what it did.
    const again = [
      () => page.regenerateReply(idOf(opened(page), 1)),
      () => page.editAndResend(idOf(opened(page), 0), 'A table every Saturday'),
      async () => {
        await page.rewindTo(opened(page).id, idOf(opened(page), 0), 'conversation')
        await page.sendMessage('A table every Sunday')
      },
    ]
    for (const ask of again) {
      ask()
      await pass(10)
      // The hint belongs into the last message of the request, where the question is.
      expect(JSON.stringify(requests().at(-1)?.messages.at(-1))).toMatch(told)
      answer()
    }
  },
)

test('once the conversation goes on, a rewind stays, and the files of what was cut go', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 3)
  await page.rewindTo(conversation.id, idOf(conversation, 2), 'conversation')
  // A rewind of the conversation alone leaves files in the workspace as they are.
  expect(pathsPutBack()).toEqual([])
  expect(practice.main.callsOf('noteUnsent')).toEqual([[['2.png', '3.png']]]) // no chat names them until it is undone
  page.setStoreState(() => ({ draftFiles: ['2.png'] })) // it has gone back into the message box
  await page.sendMessage('q2 anew', [])
  await page.undoRewind()
  expect(page.getStoreState().toasts.at(-1)?.text).toMatch(/can't be undone/)
  expect(questions(conversation.id)).toEqual(['q1', 'q2 anew'])
  // 2.png is named by the draft and has to survive, though it was cut with the rest; 3.png is
  // named nowhere any more. The refused undo shows why it can go.
  expect(deletedFiles()).toEqual(['3.png'])
})

test('going back deletes no picture of another chat, whose address came along with a copied answer', async () => {
  const page = await loadPage()
  const { id } = await talk(page, 1)
  // Addresses like these are found in the text of messages too, not just among attachments. Being
  // named in a cut message can't be reason enough to delete a file.
  const [own, foreign] = ['made.png', 'elsewhere.png'].map(name => `![](zivel-file://att/${name})`)
  await page.sendMessage(`Like this: ${foreign}`, [])
  await pass()
  answer(text(`As in ${foreign}, but red: ${own}`))
  await pass()
  await page.rewindTo(id, idOf(opened(page), 2), 'conversation')
  await page.sendMessage('No', [])
  // elsewhere.png came with the user's own words before the answer repeated it, so it isn't the
  // chat's to delete. The other one first appears in the answer.
  expect(deletedFiles()).toEqual(['made.png'])
})

test('a picture that came back with a rewind and was taken out goes from the disk once no undo can need it', async () => {
  const page = await loadPage()
  const { id, messages } = await talk(page, 1)
  const [question] = messages
  await page.rewindTo(id, question?.id ?? '', 'conversation')
  page.dropAttachments((question?.role === 'user' && question.attachments) || [], id)
  // The picture is out of the message box, but undoing the rewind would bring back the message
  // that shows it. The next message rules that out, and the file goes.
  expect(deletedFiles()).toEqual([])
  await page.sendMessage('Without it', [])
  expect(deletedFiles()).toEqual(['1.png'])
})

/**
 * Its last words, "many things.", serve a later test as a mark by which it finds this summary
 * again inside the next request.
 */
const summaryText =
  'At first of shoes, then of ships, of sealing-wax, of cabbages and of kings. They spoke of many things.'
/**
 * The second message of each request for a summary: the text that is to be summarised. The first
 * one holds the instructions.
 */
const summarised = () =>
  practice.main.callsOf('chatComplete').map(([request]) => String((request as OneShotRequest).messages[1]?.content))

test('a fold replaces messages in what is sent, and gives the first one back to the composer', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 3)
  practice.main.answers.chatComplete = () => summaryText
  expect(await page.foldMessages(conversation.id, idOf(conversation, 2), 'the numbers')).toBe(true)
  expect(summarised()[0]).toMatch(/q2[\s\S]*a3[\s\S]*keep this in particular: the numbers$/)
  // The fold covers q2 to a3, four messages. They stay in the chat, which still has six; just what
  // is sent to the model has the summary in their place.
  expect(opened(page)).toMatchObject({ messages: { length: 6 }, folds: [{ count: 4, text: summaryText }] })
  expect(page.getStoreState().composerFills.at(-1)?.text).toBe('q2')
  await page.sendMessage('go on')
  await pass()
  const sent = JSON.stringify(requests().at(-1)?.messages)
  expect(sent).toContain(summaryText)
  expect(sent).not.toContain('q3')
})

test('an answer that is written anew ends the fold that tells of the one before', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 3)
  practice.main.answers.chatComplete = () => summaryText
  await page.foldMessages(conversation.id, idOf(conversation, 2))
  // Place 5 is the answer to q3, the last message under the fold. The summary tells of its old
  // wording, so the messages themselves have to be sent again.
  page.regenerateReply(idOf(conversation, 5))
  await pass()
  answer(text('better'))
  await page.sendMessage('translate that')
  await pass()
  const sent = JSON.stringify(requests().at(-1)?.messages)
  expect(sent).toMatch(/q2.*q3.*better.*translate that/)
  expect(sent).not.toContain(summaryText)

  answer()
  practice.main.answers.chatComplete = async () => {
    // The last answer starts anew while its summary is being made, so the fold would tell of
    // something that is gone. It must be dropped and reported as not done.
    page.regenerateReply(idOf(opened(page), 7))
    return summaryText
  }
  expect(await page.foldMessages(conversation.id, idOf(conversation, 0))).toBe(false)
})

test('a chat that the model cannot read at once is summarised part by part', async () => {
  const page = await loadPage()
  page.newChat()
  for (const n of [1, 2, 3, 4]) {
    // Each question has some 6000 characters, so the exchanges up to the fourth question do not
    // fit into one request for a summary.
    await page.sendMessage(`q${n} ${'long '.repeat(1200)}`)
    await pass()
    answer(text(`a${n}`))
    await pass()
  }
  // The request being answered is counted already, so the summaries end in 1, 2 and 3, and show in
  // which order they were used.
  practice.main.answers.chatComplete = () => `${summaryText} ${summarised().length}`
  expect(await page.summarizeUpTo(opened(page).id, idOf(opened(page), 6))).toBe(true)
  // Each request after the first starts with the summary of what came before, followed by the next
  // exchange. The last summary thus stands for all six messages.
  expect(summarised().map(asked => asked.match(/\b[qa]\d\b|many things\. \d/g)?.join(' '))).toEqual([
    'q1 a1',
    'many things. 1 q2 a2',
    'many things. 2 q3 a3',
  ])
  expect(opened(page).summary).toMatchObject({ text: `${summaryText} 3`, count: 6 })
})

test('of a long chat, what is summarised stays when the service fails on the way', async () => {
  const page = await loadPage()
  practice.main.answers.chatComplete = () => "I'm sorry, but I can't help with that." // no summary
  page.newChat()
  for (const n of [1, 2, 3, 4, 5, 6]) {
    await page.sendMessage(`q${n} ${'long '.repeat(6000)}`)
    await pass()
    // Until the sixth question no summary can come about, so there is enough left to need several
    // parts. The answer below then sets them off.
    if (n === 6)
      practice.main.answers.chatComplete = () => {
        // The third exchange makes the service fail. What the parts before it gave must not be
        // lost with it.
        if (summarised().at(-1)?.includes('q3')) throw new Error('429 too many tokens')
        return summaryText
      }
    answer(text(`a${n}`))
    await pass()
  }
  // Four messages, from q1 to the answer of q2. compacting is empty again, so the failure leaves
  // no sign of work still going on.
  expect(opened(page).summary).toMatchObject({ text: summaryText, count: 4, upTo: idOf(opened(page), 3) })
  expect(page.getStoreState().compacting).toEqual({})
})

test('a summary that comes too late, or says nothing, changes nothing', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 2)
  practice.main.answers.chatComplete = async () => {
    // The chat changes while the summary is on its way, and the summary would cover messages that
    // were just replaced.
    page.editAndResend(idOf(conversation, 0), 'q1 anew')
    return summaryText
  }
  expect(await page.summarizeUpTo(conversation.id, idOf(conversation, 2))).toBe(false)
  // Too little to stand for a conversation: taking it would lose what was said.
  practice.main.answers.chatComplete = () => 'OK.'
  answer()
  expect(await page.foldMessages(conversation.id, idOf(opened(page), 0))).toBe(false)
  expect(opened(page).summary).toBeUndefined()
  expect(page.getStoreState().summarizing).toEqual({})
})

test('who goes back before the end of a summary has the one before it, and the last again with the version it was for', async () => {
  const page = await loadPage()
  const conversation = await talk(page, 4)
  const { id } = conversation
  for (const index of [2, 6]) {
    practice.main.answers.chatComplete = () => `Summary of what was said before ${index}.`
    await page.summarizeUpTo(id, idOf(conversation, index))
  }
  const summarySent = async () => {
    // An edit has sent its request already, and then just the answer is due. In the other cases a
    // new message is needed to see what goes out.
    if (!page.getStoreState().streaming[id]) await page.sendMessage('go on')
    await pass()
    answer(text('well'))
    await pass()
    // The digit in the summary at the head of the newest request tells which of the two was used;
    // undefined means that none was sent.
    return String(requests().at(-1)?.messages[0]?.content).match(/before (\d)\./)?.[1]
  }
  expect(await summarySent()).toBe('6')
  page.editAndResend(idOf(conversation, 4), 'q3 anew')
  // The edited message is the fifth, inside the six that the newer summary covers. The older one
  // ends before it and still holds.
  expect(await summarySent()).toBe('2')
  page.switchVersion(idOf(conversation, 4), 0)
  expect(await summarySent()).toBe('6')
  await page.foldMessages(id, idOf(conversation, 4))
  // The fold starts at the fifth message too. Were the newer summary used beside it, the model
  // would be told of the same messages twice.
  expect(await summarySent()).toBe('2')
  page.dropFold(id, opened(page).folds?.[0]?.id ?? '')
  expect(await summarySent()).toBe('6')
  await page.rewindTo(id, idOf(conversation, 4), 'conversation')
  expect(await summarySent()).toBe('2')
  page.removeSummary(id)
  expect(await summarySent()).toBeUndefined()
})

test('older messages are summarised by themselves once the conversation is long', async () => {
  const page = await loadPage()
  practice.main.answers.chatComplete = () => summaryText
  await talk(page, 3)
  expect(summarised()).toEqual([])
  await page.sendMessage('long '.repeat(30_000))
  await pass()
  answer()
  await pass()
  expect(summarised()).toHaveLength(1)
  // The chat has eight messages by now. The first four are summarised, and the last two exchanges
  // are still sent word for word.
  expect(opened(page).summary).toMatchObject({ text: summaryText, count: 4, upTo: idOf(opened(page), 3) })

  // The user removes the summary while the next one is being made. What arrives afterwards must
  // not put one back.
  practice.main.answers.chatComplete = () => {
    page.removeSummary(opened(page).id)
    return summaryText
  }
  await page.sendMessage('long '.repeat(30_000))
  await pass()
  answer()
  await pass()
  expect(summarised()).toHaveLength(2)
  expect(opened(page)).not.toHaveProperty('summary') // the user has just removed it
})

test('in a small window tools count, and the summary leaves them their room', async () => {
  const models = provider.models.map(model => ({ ...model, context: 8192 }))
  practice.settings = { ...practice.settings, providers: [{ ...provider, models }] }
  const page = await loadPage()
  practice.main.answers.chatComplete = () => summaryText
  page.newChat()
  // System and tools take 5100 of the 8192, which leaves 3092 for messages. Counting the messages
  // alone, the chat would seem to have plenty of room.
  const parts = { system: 1300, tools: 3800, messages: 0, media: 0 }
  for (let n = 1; n <= 5; n++) {
    await page.sendMessage(`q${n}`)
    await pass()
    const context = { used: 0, window: 8192, parts, estimated: false }
    answer(text('long '.repeat(250)), { type: 'context', context })
    await pass()
  }
  expect(summarised()).toHaveLength(1)
  const [asked] = practice.main.callsOf('chatComplete')[0] as [OneShotRequest]
  expect(asked).toMatchObject({ maxTokens: 2048 })
  // The length asked for has to suit the small window, as the summary is sent along with each
  // request that follows.
  expect(asked.messages[0]?.content).toContain('about 400 words')
})

test('a summary that always fails is asked for more and more seldom', async () => {
  const page = await loadPage()
  practice.main.answers.chatComplete = () => 'OK.' // no summary
  const tries: number[] = []
  for (let n = 0; n < 16; n++) {
    const before = summarised().length
    await page.sendMessage(n === 2 ? 'long '.repeat(40_000) : `q${n}`)
    await pass()
    answer()
    await pass()
    if (summarised().length > before) tries.push(n)
  }
  // The long message at 2 makes a summary due. After three failures in a row the next try waits
  // until 13, nine messages later, instead of costing a request with each one.
  expect(tries).toEqual([2, 3, 4, 13])
})

test.each([true, false])('the first and the next chat start with Ultracode only with workflows (%s)', async on => {
  practice.settings.agents = { ultracode: true, workflows: on }
  const page = await loadPage()
  // This chat begins without newChat, from the draft the page loaded with; the one in talk begins
  // with it. Both ways must heed the workflows setting.
  await page.sendMessage('first')
  await pass()
  await talk(page, 1)
  expect(requests().map(({ ultracode }) => ultracode === true)).toEqual([on, on])
})

test('a conversation that was slow to read does not come in front of a later choice', async () => {
  const { id } = await talk(await loadPage(), 1)
  const page = await loadPage()
  // The user starts a new chat while the file is still being read. currentId has to stay null,
  // even though the reading ends later.
  practice.whileReading = () => page.newChat()
  await page.openConversation(id)
  expect(page.getStoreState().currentId).toBeNull()
})

test('a message does not wait until its long chat is written', async () => {
  const page = await loadPage()
  const { id } = await talk(page, 1)
  // Taken after the page was loaded, since the note has to land in the saveTimes that this page
  // uses.
  const { noteLength } = await import('./conversation-cache')
  // 100,000,000 bytes are noted as 1000 ms, above the 300 ms that count as slow. saveBesideRequest
  // then puts the save off by 500 ms instead of writing at once.
  noteLength(id, 100_000_000)
  await page.sendMessage('now')
  await pass()
  // The second request is out, while the disk still has the chat without its message. Half a
  // second later it has both.
  expect([requests().length, questions(id)]).toEqual([2, ['q1']])
  await pass(500)
  expect(questions(id)).toEqual(['q1', 'now'])
})

test('the user is told that a chat whose file is damaged can be neither pinned nor renamed', async () => {
  const page = await loadPage()
  practice.main.answers.getConv = () => null
  for (const change of [() => page.togglePin('gone'), () => page.renameConversation('gone', 'New')]) {
    await change()
    // One notice for each attempt, and no change made to a chat that could not be read. The
    // notices are cleared so that the next round starts from none.
    expect(page.getStoreState().toasts.map(({ text }) => text)).toEqual(["Can't open this chat"])
    page.setStoreState(() => ({ toasts: [] }))
  }
})

test('a long chat comes as bytes; where they are no chat, the main process looks at it itself', async () => {
  const { id } = await talk(await loadPage(), 2)
  const whole = JSON.stringify(practice.disk.get(id))
  // Without its last nine characters the text is no valid JSON, as if the file had been cut off
  // while it was written.
  const cut = whole.slice(0, -9)
  for (const [text, messages, calls] of [
    [whole, 4, 1],
    [cut, undefined, 2],
  ] as const) {
    const page = await loadPage()
    // The first call gets bytes. Only the second, made when these can't be parsed, passes true,
    // and null then says that nothing can be read from the file.
    const getConv = vi.fn((_id: string, isWhole?: boolean) => (isWhole ? null : new TextEncoder().encode(text)))
    practice.main.answers.getConv = getConv
    const opened = vi.fn()
    void page.openConversation(id).then(opened)
    await vi.waitFor(() => expect(opened).toHaveBeenCalled())
    expect([page.getStoreState().cache[id]?.messages.length, getConv.mock.calls.length]).toEqual([messages, calls])
  }
})

test('files that all stayed as they are count as restored in no message', async () => {
  const page = await loadPage()
  const { id, messages } = await talk(page, 2)
  isPutBack({ done: [], skipped: [{ path: '/2.ts', why: 'gone' }] })
  const told = () => page.getStoreState().toasts.map(toast => toast.text)
  await page.rewindTo(id, messages[2]?.id ?? '', 'code')
  // Just the file that was left alone is mentioned; a notice of restored files would be untrue.
  // With "both", the conversation is still rewound and has a notice of its own.
  expect(told()).toEqual(['1 not restored: 2.ts (gone)'])
  await page.rewindTo(id, messages[2]?.id ?? '', 'both')
  expect(told()).toContain('Conversation rewound to before “q2”')
})

test('a conversation that joins a project gets its folders, also when nobody has opened it yet', async () => {
  const { id } = await talk(await loadPage(), 1)
  const thesis = { id: 'thesis', name: '', color: '', folders: ['/thesis'], instructions: '', modelRef: null }
  practice.settings = { ...practice.settings, projects: [{ ...thesis, createdAt: 0 }] }
  // A new page has not loaded the chat, so its folders can't simply be changed in the cache: the
  // file has to be read first.
  const page = await loadPage()
  practice.main.answers.setConvProject = () => true
  expect(await page.moveToProject([id], 'thesis')).toBe(true)
  await pass()
  expect(practice.disk.get(id)).toMatchObject({ projectId: 'thesis', folders: ['/thesis'] })
})

test('the chats of a project go on in the folders that it has now, beside those that the user opened', async () => {
  const lake = { id: 'lake', name: 'Lake', color: '', folders: ['/old'], instructions: '', modelRef: null }
  practice.settings = { ...practice.settings, projects: [{ ...lake, createdAt: 0 }] }
  const folders = ['/old', '/own']
  const first = await loadPage()
  const inside = await talk(first, 1)
  const outside = await talk(first, 1)
  practice.disk.set(inside.id, { ...inside, folders, projectId: 'lake' })
  practice.disk.set(outside.id, { ...outside, folders })
  // Three chats of the project in all, with the one from above. The chat outside has the same
  // folders, to show that it is the project that counts.
  for (const id of ['second', 'third']) practice.disk.set(id, { ...inside, id, folders, projectId: 'lake' })
  const page = await loadPage()
  const moved = () => [...practice.disk.values()].filter(one => one.folders.includes('/new')).length
  const movedBefore: number[] = []
  // Notes at each reading how many chats are done. Reading all three before writing would give 0,
  // 0, 0.
  practice.whileReading = () => movedBefore.push(moved())
  await page.saveProject({ ...lake, folders: ['/new'] })
  await pass()
  expect(movedBefore).toEqual([0, 1, 2]) // hundreds at once would hold up the window
  // The project's old folder goes and its new one comes, while /own, which the user had opened,
  // stays.
  expect(practice.disk.get(inside.id)?.folders).toEqual(['/own', '/new'])
  expect(practice.disk.get(outside.id)?.folders).toEqual(folders)
})

test('saving a project opens to models only the folders that it has got, not one that the user has closed to them', async () => {
  const lake = { id: 'lake', name: 'Lake', color: '', folders: ['/closed'], instructions: '', modelRef: null }
  practice.settings = { ...practice.settings, projects: [{ ...lake, createdAt: 0 }] }
  const page = await loadPage()
  await page.saveProject({ ...lake, name: 'Sea', folders: ['/closed', '/new'] })
  // /closed is in the project before and after, but not among the allowed folders. Saving under a
  // new name must not open it again.
  expect(page.getStoreState().settings?.workspace.folders).toEqual(['/new'])
})

test('whoever deletes a conversation is told of the reminders that go with it', async () => {
  const page = await loadPage()
  const [reminding, other] = [await talk(page, 1), await talk(page, 1)]
  // The answer depends on the chat asked about, so the second deletion shows that schedules of
  // another chat aren't counted.
  practice.main.answers.cronList = (id: string) => ({ crons: id === reminding.id ? [{}, {}] : [], loop: null })
  expect(await deleteChat(page, reminding.id)).toContain('2 schedules')
  expect(await deleteChat(page, other.id)).not.toContain('schedule')
})

test('what was picked for a deleted conversation does not hold for the next', async () => {
  const page = await loadPage()
  page.newChat()
  // No conversation is open yet, so this goes into the draft, from which the first message takes
  // it.
  page.setResearch(true)
  await page.sendMessage('q1')
  page.chooseModel({ providerId: 'p', model: 'other' })
  await deleteChat(page, opened(page).id)
  const state = page.getStoreState()
  // Research was part of the deleted chat and is off again. The model stays, because chooseModel
  // also makes it the default in the settings.
  expect([page.isResearchOn(state), page.currentModelRef(state)?.model]).toEqual([false, 'other'])
})

test.each<[string, (page: Page) => unknown]>([
  ['with the next save', page => talk(page, 1)],
  ['before quitting', () => dispatchEvent(new Event('pagehide'))],
  ['soon after there is room', () => pass(10_000)],
])('what a full disk refused is written %s', async (_, next) => {
  // A failed save is logged, which is expected here and would clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = await loadPage()
  practice.diskFull = true
  const [kept, deleted] = [await talk(page, 1), await talk(page, 1)]
  page.updateSettings(settings => ({ ...settings, userName: 'Ada' }))
  // Its save failed as well and may still be waiting. When it is tried again the chat is no longer
  // in the cache, so nothing is written and the chat does not come back.
  await deleteChat(page, deleted.id)
  await pass(5000)
  practice.diskFull = false
  await next(page)
  await pass()
  // Three kinds of writing were refused: a chat, a deletion's leftover save, and the settings. The
  // first and last must arrive, the second must not.
  expect([questions(kept.id), stored(deleted.id), practice.settings.userName]).toEqual([['q1'], undefined, 'Ada'])
})
