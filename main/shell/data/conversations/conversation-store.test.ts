/*
 * Checks the conversation store and what works with it against real files: index, saves, deletion,
 * import, export, branches and unsent files. The tests share one variable, `dir`, a temporary
 * folder made before each test and removed after it. A test plays several runs of the program by
 * opening stores again on that folder. What a crash would leave is written there by hand, in some
 * cases with its time set back. Results are read from the stores and from the folder itself.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  type AnswerMessage,
  attachmentUrl,
  type Conversation,
  conversationSummaryOf,
  type Message,
  type MessagePart,
  type MessageVariant,
  newAnswerMessage,
  newSentMessage,
  newVariant,
} from '../../../../shared/chat/conversation'
import { attachmentsIn, attachmentsOf } from '../../../../shared/chat/stored-files'
import type { ToolMeta } from '../../../../shared/tools/tool'
import { AttachmentStore } from '../attachments/attachment-store'
import { openStores } from '../stores'
import { exportConversations, exportedConversations } from './conversation-export'
import { ConversationStore } from './conversation-store'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'conversations-'))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

/**
 * Makes new stores on the same folder, as the next start of the program would. `open().store` in
 * an expectation therefore tells what has reached the disk, not what an earlier store still holds
 * in memory.
 */
const open = () => {
  const attachments = new AttachmentStore(dir)
  return { attachments, store: new ConversationStore(dir, attachments) }
}
const conversation = (id: string, more: Partial<Conversation> = {}): Conversation => ({
  id,
  title: id,
  createdAt: 1,
  updatedAt: 1,
  messages: [],
  modelRef: { providerId: 'p', model: 'm' },
  folders: [],
  ...more,
})
const titles = (store: ConversationStore) => store.listConversations().map(entry => entry.title)

test('the list survives a lost index, a program ended too early, and files that came or went by hand', () => {
  const { store } = open()
  for (const id of ['first', 'second', 'third']) store.saveConversation(conversation(id))
  store.flushIndex()

  // Saved, and ended before the index was written.
  writeFileSync(join(dir, 'conversations/second.json'), JSON.stringify(conversation('second', { title: 'renamed' })))
  // Times are in seconds since 1970, so the index now looks older than the conversation files.
  // Otherwise a file written within the same tick of the clock could count as known, and `second`
  // would keep its former title.
  utimesSync(join(dir, 'index.json'), 1, 1)
  rmSync(join(dir, 'conversations/third.json'))
  writeFileSync(join(dir, 'conversations/fourth.json'), JSON.stringify(conversation('fourth', { updatedAt: 2 })))
  writeFileSync(join(dir, 'conversations/halved.json'), '{"id":"halved","title":"ha')
  // Holds the id `first` under another file name. In the expected list `first` stands once, so
  // neither this copy nor the halved text may make an entry.
  writeFileSync(join(dir, 'conversations/first-copy.json'), JSON.stringify(conversation('first')))
  expect(titles(open().store)).toEqual(['fourth', 'first', 'renamed'])

  rmSync(join(dir, 'index.json'))
  expect(titles(open().store).sort()).toEqual(['first', 'fourth', 'renamed'])
})

test('a save that was cut short just before its end is finished, any other is dropped', () => {
  const { conversations } = openStores(dir)
  for (const id of ['whole', 'halved', 'deleted']) conversations.saveConversation(conversation(id))
  conversations.flushIndex()
  conversations.deleteConversation('deleted')
  // Such a name stands for a write that ended before its rename: the new text lies beside the
  // `.json` file, which still has the former one or, for `deleted`, is gone.
  const unfinished = (id: string, text: string) => writeFileSync(join(dir, `conversations/${id}.json.12.34.tmp`), text)
  for (const id of ['whole', 'deleted']) unfinished(id, JSON.stringify(conversation(id, { title: 'later' })))
  unfinished('halved', '{"id":"halved","ti')
  // Complete text replaces the older save, so `whole` is now called `later`. Half a text is
  // dropped and the older save stays. Complete text without a save beside it belongs to a deleted
  // chat and must not bring it back.
  expect(titles(openStores(dir).conversations).sort()).toEqual(['halved', 'later'])
  expect(readdirSync(join(dir, 'conversations')).sort()).toEqual(['halved.json', 'whole.json'])
})

test.each(['.12.34.tmp', '.part'])('a file that was cut short while %s was copied over it is made whole', ending => {
  const file = join(dir, 'conversations/chat.json')
  const text = JSON.stringify(conversation('chat', { title: 'later' }))
  openStores(dir).conversations.saveConversation(conversation('chat'))
  writeFileSync(file + ending, text)
  // The complete copy is made older than the damaged file. A choice by time alone would take the
  // newer one, whose 20 characters are no JSON.
  utimesSync(file + ending, 1, 1)
  writeFileSync(file, text.slice(0, 20))
  expect(openStores(dir).conversations.getConversation('chat')?.title).toBe('later')
})

const saveLong = (store: ConversationStore, id: string, title: string) => {
  const bytes = Buffer.from(JSON.stringify(conversation(id, { title })))
  const entry = conversationSummaryOf(conversation(id, { title }))
  // With a Chinese title the cut falls inside a character: `{"id":"chat","title":"` takes 22 bytes
  // and 长 the next three, of which two go into the first piece. Pieces decoded one by one would
  // garble it.
  return store.saveLongConversation(entry, [bytes.subarray(0, 24), bytes.subarray(24)])
}

// The last column holds the titles that must be left. A move into a project changes no words, so
// there the long save's own title stays. In the last row `[1]` hands back the second long save's
// promise, which the test has to await.
test.each<[string, (store: ConversationStore) => unknown, string[]]>([
  ['a later one', store => saveLong(store, 'chat', '后来'), ['后来']],
  ['a short save', store => store.saveConversation(conversation('chat', { title: 'short' })), ['short']],
  ['a move into a project', store => store.setProject(['chat'], 'project'), ['长的']],
  ['a deletion', store => store.deleteConversation('chat'), []],
  ['the deletion of all', store => store.deleteAll(), []],
  [
    'a short save and a long one',
    store => [store.saveConversation(conversation('chat')), saveLong(store, 'chat', 'last')][1],
    ['last'],
  ],
])('a long save that is followed by %s does not win', async (_, follow, left) => {
  // Lets the second action come at two moments: in the same turn as the start of the long save,
  // and one microtask later. Each round begins with the folder removed, so nothing of the former
  // one can help.
  for (const hasBegun of [false, true]) {
    rmSync(dir, { recursive: true })
    const { store } = open()
    const saving = saveLong(store, 'chat', '长的')
    if (hasBegun) await Promise.resolve()
    const following = follow(store)
    const read = store.getConversation('chat')
    expect(titles(store)).toEqual(left)
    await Promise.all([saving, following])
    store.flushIndex()
    // What a new store reads from the disk must equal what was read while the writes were still
    // under way. After a deletion `read` is null, so `read?.title` and `left[0]` are both
    // undefined, and the new store has to give null as well.
    expect([titles(store), read?.title, open().store.getConversation('chat')]).toEqual([left, left[0], read])
    expect(readdirSync(join(dir, 'conversations'))).toEqual(left.map(() => 'chat.json'))
  }
})

test('a long save that fails says so and is made at the end; one that was killed leaves nothing', async () => {
  const { store } = open()
  // Without its folder the save fails with ENOENT, but the store still holds the chat: the export
  // counts 1, and `flush` writes it once the folder is back.
  rmSync(join(dir, 'conversations'), { recursive: true })
  await expect(saveLong(store, 'chat', 'kept')).rejects.toThrow('ENOENT')
  expect(await exportConversations(store, join(dir, 'rescued'))).toBe(1)
  mkdirSync(join(dir, 'conversations'))
  store.flush()
  // Complete, but beside a `chat.json` that can be read. It has to go without being used, whereas
  // a `.part` beside a cut file makes that one whole.
  writeFileSync(join(dir, 'conversations/chat.json.part'), JSON.stringify(conversation('chat', { title: 'older' })))
  expect(titles(openStores(dir).conversations)).toEqual(['kept'])
  expect(readdirSync(join(dir, 'conversations'))).toEqual(['chat.json'])
})

test('no id leads out of the folder', () => {
  const { store, attachments } = open()
  // Saving throws, while reading answers null. `abc` contains nothing that leads elsewhere and is
  // refused too; `chat`, one letter longer, is accepted in other tests.
  for (const id of ['../..', '../settings', 'abc', 'a/bcd']) {
    expect(() => store.saveConversation(conversation(id))).toThrow('invalid id')
    expect(store.getConversation(id)).toBeNull()
  }
  expect(attachments.attachmentPath('../settings.json')).toBeNull()
})

test('a deleted conversation takes its files along and does not come back with a late save', async () => {
  const { store, attachments } = open()
  const [sent, mask, shown, generated, kept, pasted] = await Promise.all(
    ['a.PNG', 'b.png', 'c.png', 'd.tar.mp4', 'e', 'f.png'].map(name =>
      attachments.saveAttachment(name, new Uint8Array(4)),
    ),
  )
  // A command has looked into an export, which names the files of other conversations.
  const printed = { kind: 'cmd', output: `"src": "${attachmentUrl(kept ?? '')}"` }
  // Names four files in ways that count differently. `shown` stands in the text and `generated` is
  // the `src` of a card, so both go with the chat. `kept` appears just in what tools have printed,
  // which doesn't make it the chat's. `pasted` is in the text too, but the user's message before
  // it already had it.
  const answer = newAnswerMessage('m', 'p')
  answer.variants[0]?.parts.push(
    { type: 'text', text: `![](${attachmentUrl(shown ?? '')}). Done, as in ![](${attachmentUrl(pasted ?? '')})` },
    { type: 'tool', id: '1', name: 't', args: '', status: 'done', startedAt: 0, output: attachmentUrl(kept ?? '') },
    {
      type: 'tool',
      id: '2',
      name: 't',
      args: '',
      status: 'done',
      startedAt: 0,
      meta: { kind: 'gen', src: attachmentUrl(generated ?? '') },
    },
    { type: 'tool', id: '3', name: 'run_command', args: '', status: 'done', startedAt: 0, meta: printed },
  )
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 4, file: sent, mask } as const
  // An answer that was copied from another chat, with its picture.
  const versions = [[newSentMessage({ text: `As in ![](${attachmentUrl(pasted ?? '')})` }), answer]]
  // The answer with the files lies among the versions of an edited message, not in the row of
  // messages that is shown. Deleting the chat has to look there as well, or `shown` and
  // `generated` would be left behind.
  const edited = newSentMessage({ text: '', attachments: [attachment], versions, version: 1 })
  const chat = conversation('chat', { messages: [edited, newAnswerMessage('m', 'p')] })
  store.saveConversation(chat)
  const told: string[] = []
  store.onDelete(id => told.push(id))

  store.deleteConversation('chat')
  store.saveConversation(chat)
  expect([titles(store), store.getConversation('chat'), told]).toEqual([[], null, ['chat']])
  expect(readdirSync(join(dir, 'attachments'))).toEqual([kept, pasted].sort())

  // An import, unlike the late save above, may bring a deleted id back. The record without
  // messages and the one with a slash in its id are passed over, hence 1.
  expect(await store.importAll([chat, { id: 'no-messages' }, { ...chat, id: 'a/bcd' }])).toBe(1)
  expect(titles(store)).toEqual(['chat'])
  const orders = { systemPrompt: 'Obey', folders: ['/home'], ultracode: true }
  const summaries = { summary: { upTo: 'x', text: 'Long' }, folds: [{ from: 'x', to: 'y', text: 'Short' }] }
  // Plain objects inherit a property `constructor`, so this chat comes under a new id. Its system
  // prompt, folders and `ultracode` are not taken over, its summaries are, and `learnedUpTo` is
  // set to the last message.
  expect(await store.importAll([{ ...chat, ...orders, ...summaries, id: 'constructor' }])).toBe(1)
  const [imported] = store.listConversations().flatMap(({ id }) => (id === 'chat' ? [] : store.getConversation(id)))
  expect(imported).toEqual({ ...chat, ...summaries, id: expect.any(String), learnedUpTo: chat.messages.at(-1)?.id })
  const ids = store.listConversations().map(({ id }) => id)
  expect([ids.length, ids.some(id => id in {})]).toEqual([2, false]) // pages keep records by id
})

test('with all chats go the files that a crashed run has left, but not those that are about to be sent', async () => {
  const { store, attachments } = open()
  const left = await attachments.saveAttachment('a.png', new Uint8Array(4))
  // No chat names either file, so their age tells them apart: this one is dated 1970 and goes,
  // while the one stored a moment ago may belong to a message that is being written.
  utimesSync(join(dir, 'attachments', left), 1, 1)
  const unsent = await attachments.saveAttachment('b.png', new Uint8Array(4))
  await store.deleteAll()
  expect(readdirSync(join(dir, 'attachments'))).toEqual([unsent])
})

test('while all chats are deleted, the program goes on working', async () => {
  const { store } = open()
  for (const id of ['first', 'second']) store.saveConversation(conversation(id))
  const order: string[] = []
  // Runs when the event loop comes round again. If `deleteAll` did its work in one go, with
  // nothing but microtasks in between, `all gone` would stand first.
  setImmediate(() => order.push('an answer'))
  await store.deleteAll()
  order.push('all gone')
  expect([order, titles(store)]).toEqual([['an answer', 'all gone'], []])
})

test('a run deletes the files that an earlier one has left unsent, and none that the user has just taken back', async () => {
  // Opens new stores for each file, so that each is noted by a run of its own. A run takes the
  // list as it stands at its start for what earlier ones have left.
  const store = async (name: string) => {
    const { attachments, unsentFiles } = openStores(dir)
    const stored = await attachments.saveAttachment(name, new Uint8Array(4))
    unsentFiles.note(stored)
    return stored
  }
  const [sent, marked] = [await store('a.png'), await store('b.png')]
  await store('unsent.png')
  const picture = { id: 'a', name: 'a', mime: '', size: 4, kind: 'image', file: sent, mask: marked } as const
  const takenBack = await store('c.png')
  // This run starts with four names on its list. `takenBack` is noted again and `d.png` added, so
  // both stand behind those four and are spared; the saved chat names `sent` and `marked`. That
  // leaves `unsent.png` to go. For the run after this one the two spared files are old names as
  // well, and no chat has them.
  const { conversations, unsentFiles } = openStores(dir)
  conversations.saveConversation(
    conversation('chat', { messages: [newSentMessage({ text: 'Look', attachments: [picture] })] }),
  )
  unsentFiles.note(takenBack)
  const beingWritten = await store('d.png')
  await unsentFiles.removeEarlier()
  const left = () => readdirSync(join(dir, 'attachments')).sort()
  expect(left()).toEqual([sent, marked, takenBack, beingWritten].sort())
  await openStores(dir).unsentFiles.removeEarlier()
  expect(left()).toEqual([sent, marked].sort())
})

test('an edited message takes nothing away from what was written and answered', async () => {
  const { store } = open()
  const exchange = () => [newSentMessage({ text: 'hi' }), newAnswerMessage('m', 'p')]
  // The former exchange in `versions` counts too: with the edited message and its answer, and the
  // exchange after them, that makes 3 messages and 3 replies.
  const edited = newSentMessage({ text: 'hello', versions: [exchange()], version: 1 })
  store.saveConversation(conversation('chat', { messages: [edited, newAnswerMessage('m', 'p'), ...exchange()] }))
  expect(await store.summary()).toMatchObject({ userMessages: 3, replies: 3 })
})

test('a chat that cannot be deleted stays whole, and what is said in it later is still saved', async () => {
  const { store, attachments } = open()
  const file = await attachments.saveAttachment('a.png', new Uint8Array(4))
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 4, file } as const
  const chat = conversation('chat', { messages: [newSentMessage({ text: '', attachments: [attachment] })] })
  const path = join(dir, 'conversations/chat.json')
  mkdirSync(path) // neither replaced nor deleted
  const saving = store.saveLongConversation(conversationSummaryOf(chat), [Buffer.from(JSON.stringify(chat))])
  await expect(saving).rejects.toThrow()
  // A deletion that fails must not mark the chat as deleted, or the save below would be ignored as
  // a late one. Nor may it take the attachments before the chat itself is gone.
  expect(() => store.deleteConversation('chat')).toThrow()
  rmSync(path, { recursive: true })
  store.saveConversation({ ...chat, title: 'went on' })
  expect(titles(open().store)).toEqual(['went on'])
  expect(existsSync(join(dir, 'attachments', file))).toBe(true)
})

test('an export brings back what is gone and takes back nothing that came later', async () => {
  const { store } = open()
  const titled = (id: string, title: string, updatedAt: number) =>
    store.saveConversation(conversation(id, { title, updatedAt }))
  // A hard title for a reader that looks for brackets byte by byte: the quotes, brackets and
  // backslash in it must not count, and 🦆 takes four bytes, so places counted in characters would
  // be off.
  titled('gone', 'Gone: "{[\\" 🦆', 3)
  titled('went-on', 'Before', 2)
  titled('older-here', 'Later', 1)
  const backup = join(dir, 'backup.json')
  await exportConversations(store, backup)
  store.deleteConversation('gone')
  titled('went-on', 'Went on', 4)
  titled('older-here', 'Older', 0)
  const file = readFileSync(backup, 'utf8')
  // The first import counts 2: `gone`, which was deleted, and `older-here`, whose time 1 in the
  // export beats the 0 here. `went-on` stays, with 4 against 2. The bare list then brings nothing
  // new, and an empty list is still a whole file.
  for (const [content, count] of [
    [file, 2],
    [JSON.stringify(JSON.parse(file).conversations), 0],
    ['[]', 0],
  ] as const) {
    writeFileSync(backup, content)
    expect(await store.importAll(exportedConversations(backup))).toBe(count)
    expect(titles(store)).toEqual(['Went on', 'Gone: "{[\\" 🦆', 'Later'])
  }
  // One is empty, one lacks its two closing brackets, one ends inside a string. In the second the
  // conversations themselves are complete, yet the file is refused, because its brackets are
  // checked before the first record is handed out.
  for (const cut of ['', file.slice(0, -4), '{"conversations": ["']) {
    writeFileSync(backup, cut)
    await expect(store.importAll(exportedConversations(backup))).rejects.toThrow('文件已损坏')
  }
})

test('a damaged chat is told, and keeps no other from being exported or imported', async () => {
  const { store } = open()
  for (const id of ['lost', 'whole']) store.saveConversation(conversation(id))
  const backup = join(dir, 'backup.json')
  await exportConversations(store, backup)
  // JSON allows no raw null character in a string, so this record can't be parsed. Its quotes and
  // brackets still match, so the reader finds its end and goes on to the next.
  writeFileSync(backup, readFileSync(backup, 'utf8').replace('"lost"', '"l\0st"'))
  const other = openStores(join(dir, 'other')).conversations
  await expect(other.importAll(exportedConversations(backup))).rejects.toThrow('有 1 个对话已损坏')
  expect(titles(other)).toEqual(['whole'])

  writeFileSync(join(dir, 'conversations/lost.json'), '{')
  await expect(exportConversations(store, backup)).rejects.toThrow('有 1 个对话已损坏')
  expect(JSON.parse(readFileSync(backup, 'utf8')).conversations).toMatchObject([{ id: 'whole' }])
})

test('a chat that went on here and elsewhere is there twice after an import, as incognito as here, however often it is imported', async () => {
  const { store, attachments } = open()
  const file = await attachments.saveAttachment('a.png', new Uint8Array(4))
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 4, file } as const
  const begun = [newSentMessage({ text: 'Both', attachments: [attachment] }), newAnswerMessage('m', 'p')]
  const state = (updatedAt: number, ...more: string[]) => {
    const messages = [...begun, ...more.map(text => ({ ...newSentMessage({ text }), id: text }))]
    return conversation('chat', { updatedAt, messages })
  }
  store.saveConversation({ ...state(2, 'here'), noMemory: true })
  // The first state lacks `here` and comes as a second chat. The next has a later time and updates
  // that one, its repetition changes nothing, and the last adds `further`. So four imports leave
  // two chats, not five.
  const states = [state(1, 'there'), state(3, 'there'), state(3, 'there'), state(4, 'there', 'further')]
  const came: number[] = []
  for (const later of states) came.push(await store.importAll([later]))
  expect(came).toEqual([1, 1, 0, 1])
  const kept = store.listConversations().map(({ id }) => store.getConversation(id))
  expect(kept.map(one => one?.messages.slice(2).map(({ id }) => id))).toEqual([['there', 'further'], ['here']])
  expect(kept).toMatchObject([{ noMemory: true }, { noMemory: true }])

  // `kept[0]` is the chat that was imported. It got a copy of the picture, so deleting it must
  // leave the file of the one that was here.
  store.deleteConversation(kept[0]?.id ?? '')
  expect(existsSync(join(dir, 'attachments', file))).toBe(true)
})

test('an import replaces no words of the user, unless they are among the versions of an edited message', async () => {
  const { store } = open()
  const [first, answer] = [newSentMessage({ text: 'Hi' }), newAnswerMessage('m', 'p')]
  const said = (text: string, updatedAt: number, versions?: [typeof first][]) =>
    conversation('chat', { updatedAt, messages: [{ ...first, text, ...(versions && { versions }) }, answer] })
  const words = () => store.listConversations().map(({ id }) => store.getConversation(id)?.messages[0])
  store.saveConversation(said('Hi', 1))
  // `Hi` is among the versions of `Hello`, so nothing is lost when the chat is replaced. `Good
  // day` has the same message id but doesn't hold `Hello`, and so comes beside it, once.
  expect(await store.importAll([said('Hello', 2, [[first]])])).toBe(1)
  expect(words()).toMatchObject([{ text: 'Hello' }])
  const came = [await store.importAll([said('Good day', 3)]), await store.importAll([said('Good day', 3)])]
  expect([came, words()]).toMatchObject([
    [1, 0],
    [{ text: 'Good day' }, { text: 'Hello' }],
  ])
})

test('a chat that is imported loses no picture with another that names the same, nor does that one', async () => {
  const { store, attachments } = open()
  const file = await attachments.saveAttachment('a.png', new Uint8Array(4))
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 4, file } as const
  const messages = [newSentMessage({ text: 'Look', attachments: [attachment] }), newAnswerMessage('m', 'p')]
  const more = [...messages, newSentMessage({ text: 'Again' })]
  store.saveConversation(conversation('first', { messages }))
  // `branch` names the file of `first` and has to get a copy. Later states of both follow in the
  // same import: `first` must keep its own file under its name, and `branch` must not fall back on
  // that one.
  await store.importAll([
    conversation('branch', { messages }),
    conversation('first', { messages: more, updatedAt: 2 }),
    conversation('branch', { messages: more, updatedAt: 2 }),
  ])
  const fileOf = (id: string) => JSON.stringify(store.getConversation(id)).match(/"file":"([^"]+)/)?.[1] ?? ''
  expect(fileOf('first')).toBe(file)
  store.deleteConversation('branch')
  expect(existsSync(join(dir, 'attachments', file))).toBe(true)
  await store.importAll([conversation('branch', { messages })])
  store.deleteConversation('first')
  expect(existsSync(join(dir, 'attachments', fileOf('branch')))).toBe(true)
})

test('a chat that is being answered is not replaced: the page would save it without what came', async () => {
  const { store } = open()
  const begun = [newSentMessage({ text: 'Work' }), newAnswerMessage('m', 'p')]
  store.saveConversation(conversation('chat', { messages: begun }))
  const further = conversation('chat', { updatedAt: 2, messages: [...begun, newSentMessage({ text: 'Go on' })] })
  // The second argument names the chats that are being answered. Otherwise `further`, which has
  // what is here and more, could take the place of `chat`. Here it comes as a second chat, and its
  // repetition finds that one.
  const came = [await store.importAll([further], ['chat']), await store.importAll([further], ['chat'])]
  expect([came, titles(store)]).toEqual([
    [1, 0],
    ['chat（分支）', 'chat'],
  ])
})

test('a branch that was made elsewhere keeps its pictures when it comes again, also after its origin is deleted', async () => {
  const { store, attachments } = open()
  const file = await attachments.saveAttachment('a.png', new Uint8Array(4))
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 4, file } as const
  const made = (src: string): MessageVariant => {
    const jobs = [{ status: 'done' as const, src: attachmentUrl(src), endedAt: 1 }]
    const part: MessagePart = { type: 'gen', id: src, model: 'm', prompt: 'Hills', params: {}, jobs, startedAt: 0 }
    return { ...newVariant('m', 'p', 1), parts: [part] }
  }
  const picture = await attachments.saveAttachment('b.png', new Uint8Array(4))
  const answer: AnswerMessage = { ...newAnswerMessage('m', 'p'), variants: [made(picture)] }
  const messages: Message[] = [newSentMessage({ text: 'Look', attachments: [attachment] }), answer]
  store.saveConversation(conversation('first', { messages }))
  // The same objects grow from round to round, so the branch comes with 2, 3 and 4 messages. After
  // the second round `first` is deleted, and its two files with it, though the import still uses
  // their names. The third has to go on with the branch's own copies.
  for (const updatedAt of [1, 2, 3]) {
    await store.importAll([conversation('branch', { updatedAt, messages })])
    if (updatedAt === 2) store.deleteConversation('first')
    messages.push(newSentMessage({ text: 'Again' }))
    answer.variants.push(made('made-elsewhere.png')) // asked for once more
  }
  const kept = store.getConversation('branch')?.messages ?? []
  const files = attachmentsOf(kept).filter(name => name !== 'made-elsewhere.png')
  // Equal lists prove two things: each file the branch names is there, and no copy from a former
  // round lies about unused. `made-elsewhere.png` is left out because it has no file here.
  expect([kept.length, readdirSync(join(dir, 'attachments')).sort()]).toEqual([4, files.sort()])
})

test('an import leaves a damaged file as it is, for whoever can still rescue its text, and comes beside it once', async () => {
  const { store } = open()
  const path = join(dir, 'conversations/chat.json')
  const answer = newAnswerMessage('m', 'p')
  const exported = conversation('chat', { messages: [newSentMessage({ text: 'Hi' }), answer] })
  // Nine characters short, the text is no JSON. Its title `Newer` differs from the export's, so
  // writing the export over it would lose something.
  const damaged = JSON.stringify({ ...exported, title: 'Newer' }).slice(0, -9)
  writeFileSync(path, damaged)
  const came = [await store.importAll([exported]), await store.importAll([exported])]
  expect([came, titles(store), readFileSync(path, 'utf8')]).toEqual([[1, 0], ['chat（分支）'], damaged])
})

test('what was cut since an export comes back beside what is left, once, with files of its own', async () => {
  const { store, attachments } = open()
  const file = await attachments.saveAttachment('a.png', new Uint8Array(4))
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 4, file } as const
  const messages = [newSentMessage({ text: 'Look', attachments: [attachment] }), newAnswerMessage('m', 'p')]
  const exported = conversation('chat', { updatedAt: 1, messages })
  const came: number[] = []
  // Leaves one message, the same again, then none. The first import brings the lost answer back in
  // a second chat. From then on that chat has what the export has, even when the first one is
  // empty.
  for (const left of [1, 1, 0]) {
    store.saveConversation(conversation('chat', { updatedAt: 2, messages: messages.slice(0, left) }))
    came.push(await store.importAll([exported]))
  }
  expect(came).toEqual([1, 0, 0])
  expect(titles(store)).toEqual(['chat', 'chat（分支）'])
  const [back] = store.listConversations().flatMap(({ id }) => store.getConversation(id)?.messages[0] ?? [])
  const copy = back?.role === 'user' ? back.attachments?.[0]?.file : undefined
  expect(readdirSync(join(dir, 'attachments')).sort()).toEqual([file, copy].sort())
})

test('an answer that was still being written in one export comes whole with the next, and is not cut short by the first', async () => {
  const { store } = open()
  const answer = newAnswerMessage('m', 'p')
  const ended = {
    ...answer,
    variants: answer.variants.map(one => ({ ...one, status: 'done' as const, finishedAt: 2 })),
  }
  // These states share one `updatedAt`, so time can't decide between them. `finishedAt` does: the
  // ended answer has something more, and the unfinished one brings nothing new. With `further` it
  // does, but it still lacks the end, so both chats stay.
  const state = (...messages: Message[]) => conversation('chat', { updatedAt: answer.createdAt, messages })
  await store.importAll([state(answer)])
  await store.importAll([state(ended)])
  await store.importAll([state(answer)])
  expect(store.getConversation('chat')?.messages).toEqual([ended])
  // Elsewhere, somebody went on from its beginning.
  const further = { ...newSentMessage({ text: 'Go on' }), createdAt: answer.createdAt + 1 }
  await store.importAll([{ ...state(answer, further), updatedAt: further.createdAt }])
  expect(store.listConversations().map(({ id }) => store.getConversation(id)?.messages)).toEqual([
    [answer, further],
    [ended],
  ])
})

test.for([false, true])(
  'a picture made anew on another computer leaves the one here; by an agent: %s',
  async isAgents => {
    const { store } = open()
    // With fixed ids the two states differ in the picture's `endedAt` and address and in the
    // message `Better`. Judged by the ids of messages alone, the second would be a mere
    // continuation and would replace `2.png`. For an agent the picture lies one level deeper,
    // under `sub`.
    const state = (endedAt: number, ...more: Message[]) => {
      const jobs = [{ status: 'done' as const, src: attachmentUrl(`${endedAt}.png`), endedAt }]
      const made: MessagePart = { type: 'gen', id: 'g', model: 'm', prompt: 'Hills', params: {}, jobs, startedAt: 0 }
      const sub = { ...newVariant('m', 'p', 1), id: 'agent', parts: [made] }
      const call: MessagePart = { type: 'tool', id: 't', name: 'agent', args: '', status: 'done', startedAt: 0, sub }
      const variant = { ...newVariant('m', 'p', 1), id: 'variant', parts: [isAgents ? call : made] }
      const answer = { ...newAnswerMessage('m', 'p', 1), id: 'answer', variants: [variant] }
      return conversation('chat', { updatedAt: endedAt, messages: [answer, ...more] })
    }
    store.saveConversation(state(2))
    await store.importAll([state(3, newSentMessage({ text: 'Better' }))])
    const kept = store.listConversations().map(({ id }) => JSON.stringify(store.getConversation(id)))
    expect(kept.map(text => /\d\.png/.exec(text)?.[0])).toEqual(['3.png', '2.png'])
  },
)

test('a chat goes to and fro between computers whose clocks differ, and has all at home that it had there', async () => {
  const { store } = open()
  const said = (text: string, createdAt: number) => ({ ...newSentMessage({ text }, createdAt), id: text })
  const [first, there, here] = [said('first', 100), said('there', 50), said('here', 101)]
  const fold = { id: 'fold', from: 'first', to: 'first', text: 'All so far', count: 1, at: 100, model: 'm' }
  const setUp = {
    ...{ folders: ['/home/anna'], projectId: 'thesis', modelRef: { providerId: 'own', model: 'm' } },
    ...{ title: 'My name for it', titleLocked: true as const, pinned: true, folds: [fold] },
  }
  store.saveConversation(conversation('chat', { updatedAt: 100, messages: [first], ...setUp }))
  const elsewhere = { folders: [], modelRef: { providerId: 'other', model: 'm' } }
  // Its time, 50, is earlier than the 100 here, but it has `first` and one message more, so it
  // goes into the chat and not beside it. The other computer's folders, model and title are not
  // taken over.
  await store.importAll([conversation('chat', { updatedAt: 50, messages: [first, there], ...elsewhere })])
  await store.importAll([conversation('chat', { updatedAt: 101, messages: [first, there, here], ...elsewhere })])
  const chats = store.listConversations().map(({ id }) => store.getConversation(id))
  expect(chats).toMatchObject([{ messages: [first, there, here], ...setUp }])
})

test('a branch ends before the message to edit and has copies of all files', async () => {
  const { store, attachments } = open()
  const file = await attachments.saveAttachment('a.png', new Uint8Array([1, 2, 3]))
  const attachment = { id: 'x', kind: 'image', name: 'a', mime: '', size: 3, file } as const
  const versions = [[newSentMessage({ text: 'stays with the first' })]]
  const messages = ['one', 'two', 'three'].map(text => newSentMessage({ text, attachments: [attachment], versions }))
  const [one, two, three] = messages
  // Summaries are chained through `before`: one up to `three`, behind it one up to `two`, then one
  // up to `one`. The branch keeps just the message `one`, so the chain has to be followed to its
  // last link.
  const summaryTo = (message = one) => ({ upTo: message?.id ?? '', text: '', count: 1, at: 0, model: '' })
  store.saveConversation(
    conversation('chat', {
      ...{ messages, pinned: true, learnedUpTo: three?.id },
      summary: { ...summaryTo(three), before: { ...summaryTo(two), before: summaryTo(one) } },
    }),
  )

  const branch = await store.branchConversation('chat', two?.id ?? '')
  store.deleteConversation('chat')
  expect(branch?.text).toBe('two')
  expect(branch?.conv).toMatchObject({ title: 'chat（分支）', titleLocked: true, learnedUpTo: one?.id })
  expect([branch?.conv.messages.length, branch?.conv.pinned]).toEqual([1, undefined])
  expect(branch?.conv.summary).toEqual(summaryTo(one))
  expect(branch?.conv.messages[0]).not.toHaveProperty('versions')
  const copy = branch?.atts[0]?.file ?? ''
  expect([copy === file, existsSync(join(dir, 'attachments', file))]).toEqual([false, false])
  expect(readFileSync(join(dir, 'attachments', copy))).toEqual(Buffer.from([1, 2, 3]))
  // The messages `one` and `two` name the same file, which is copied once. The first chat's own
  // file went with it, so 1 is left.
  expect(readdirSync(join(dir, 'attachments'))).toHaveLength(1)
  expect(await store.branchConversation(branch?.conv.id ?? '', 'unknown')).toBeNull()
})

test('a branch keeps the pictures in the report of a workflow', async () => {
  const { store, attachments } = open()
  const report = `![](${attachmentUrl(await attachments.saveAttachment('a.png', new Uint8Array(4)))})`
  const answer = newAnswerMessage('m', 'p')
  const call = { type: 'tool', id: '1', name: 'workflow', args: '', status: 'done', startedAt: 0 } as const
  // The picture stands in the `report` of the card and not in the answer's text, so a search of
  // the text parts would miss it.
  answer.variants[0].parts.push({ ...call, meta: { kind: 'workflow', report } as ToolMeta })
  const messages = [newSentMessage({ text: 'Draw' }), answer, newSentMessage({ text: 'More' })]
  store.saveConversation(conversation('chat', { messages }))
  const branch = await store.branchConversation('chat', messages[2]?.id ?? '')
  const [copy = ''] = attachmentsIn(JSON.stringify(branch?.conv.messages))
  expect([report.includes(copy), existsSync(join(dir, 'attachments', copy))]).toEqual([false, true])
})

test("a branch's deck is made in the branch's copy of its template", async () => {
  const { store, attachments } = open()
  const template = await attachments.saveAttachment('a.pptx', new Uint8Array(4))
  // The deck is itself a file that contains the template's address. Copied byte for byte, it would
  // go on pointing at the first chat's template.
  const deck = await attachments.saveAttachment('b.json', Buffer.from(`{"template":"${attachmentUrl(template)}"}`))
  const sent = [template, deck].map(file => ({ id: file, kind: 'file', name: 'a', mime: '', size: 4, file }) as const)
  const message = newSentMessage({ text: '', attachments: sent })
  store.saveConversation(conversation('chat', { messages: [message] }))
  const [copy, deckCopy] = (await store.branchConversation('chat', message.id))?.atts ?? []
  expect(readFileSync(join(dir, 'attachments', deckCopy?.file ?? ''), 'utf8')).toBe(
    `{"template":"${attachmentUrl(copy?.file ?? '')}"}`,
  )
})

test('a branch does without a file that is gone, but shares none for which the disk has no room', async () => {
  const { store, attachments } = open()
  const files = await Promise.all(['a.png', 'b.mp4'].map(name => attachments.saveAttachment(name, new Uint8Array(4))))
  const sent = ['gone.png', 'no name', ...files].map(
    file => ({ id: file, kind: 'image', name: 'a', mime: '', size: 4, file }) as const,
  )
  const message = newSentMessage({ text: '', attachments: sent })
  store.saveConversation(conversation('chat', { messages: [message] }))
  // Bound before the spy takes the method's place, so that the mock can call the real one for the
  // other files.
  const copy = attachments.copyAttachment.bind(attachments)
  const full = vi
    .spyOn(attachments, 'copyAttachment')
    .mockImplementation(name => (name === files[1] ? Promise.reject(new Error('ENOSPC')) : copy(name)))
  await expect(store.branchConversation('chat', message.id)).rejects.toThrow('ENOSPC')
  // A branch that fails leaves nothing: no second chat, and no copy of `a.png` that was made
  // before the disk was full.
  expect([titles(store), readdirSync(join(dir, 'attachments')).sort()]).toEqual([['chat'], files.toSorted()])
  full.mockRestore()
  expect((await store.branchConversation('chat', message.id))?.atts[0]?.file).toBe('gone.png')
})

test('of a deleted chat only the numbers stay, also of one that earlier versions deleted', () => {
  const { conversations, usage } = openStores(dir)
  // `earlier` gets a usage entry but no conversation, as if its chat had been deleted and its
  // title forgotten there. Opening the stores once more has to remove that title, and the second
  // `flush` to write the result.
  for (const id of ['deleted', 'earlier', 'kept']) {
    if (id !== 'earlier') conversations.saveConversation(conversation(id))
    usage.startTask({ id, convId: id, title: `Words of ${id}`, model: 'm', provider: 'p', mode: 'save' })
  }
  conversations.deleteConversation('deleted')
  usage.flush()
  openStores(dir).usage.flush()
  const stored = readFileSync(join(dir, 'usage.json'), 'utf8')
  expect(stored.match(/Words of \w+/g)).toEqual(['Words of kept'])
})
