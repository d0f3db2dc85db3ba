/*
 * Opens the stores on a temporary folder with prepared files and checks what they make of content
 * that doesn't fit. Wrong entries drop out one by one, messages with an unknown role are put aside
 * with their place, and a usage book that is wrong as a whole is copied before the first write.
 * Several checks read the files back, because what is kept has to survive saving too.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { Conversation, SentMessage } from '../../../shared/chat/conversation'
import { readWindowState } from '../window/window-state'
import { openStores } from './stores'

/**
 * Takes contents by path within a new folder. They must be there before the stores open, since a
 * JsonFile reads once, in its constructor.
 */
function open(files: Record<string, unknown>) {
  const dir = mkdtempSync(join(tmpdir(), 'shapes-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(dir, name)), { recursive: true })
    writeFileSync(join(dir, name), JSON.stringify(content))
  }
  return openStores(dir)
}

/**
 * Mixed into the lists below. None of the five passes as an entry, not even the empty object.
 */
const wrong = [null, 5, 'text', [], {}]
const task = { id: 'task', convId: 'chat', title: '', model: '', provider: '', mode: 'save' } as const

test('entries of the wrong shape are skipped; the rest stays, with fields that nobody here knows', () => {
  // The part of an unknown type has to stay, while the text part without a text, added further
  // down, has to go.
  const parts = [{ type: 'text', text: 'Hello' }, { type: 'of a newer version' }]
  const answer = { id: 'a', role: 'assistant', variants: [{ id: 'v', model: '', parts }] }
  const timer = { kind: 'reminder', id: 'r', label: '' }
  const due = { id: 'q', role: 'user', text: 'Call', scheduled: { ...timer, wsMode: 'ask' } }
  const version = [{ id: 'q', role: 'user', text: 'Write' }]
  const edited = { ...due, versions: [version], version: 1 }
  const messages = [answer, edited]
  // Has to come out equal to `edited`: of the versions only the last is left, without its wrong
  // entries, and the one that holds just an answer goes. The title that is no text disappears, and
  // the unknown wsMode becomes 'ask'.
  const strangeDue = {
    ...edited,
    versions: [...wrong, [answer], [...wrong, ...version]],
    scheduled: { ...timer, title: {}, wsMode: 'later' },
  }
  const chat = { id: 'chat', title: 'Hi', createdAt: 1, updatedAt: 1, folders: [], messages, newer: 1 }
  const variants = [...wrong, { ...answer.variants[0], parts: [...wrong, { type: 'text' }, ...parts] }]
  const service = { id: 's', name: '', preset: 'custom', baseURL: '', apiKey: '', models: [{ id: 'm' }], newer: 1 }
  const { conversations, usage, settings, checkpoints, agentRuns, dataDir } = open({
    'index.json': [...wrong, { id: 'chat', title: {} }],
    'conversations/chat.json': { ...chat, folds: 1, messages: [...wrong, { ...answer, variants }, strangeDue] },
    'usage.json': { days: { a: null, b: { m: 5 } }, tasks: [...wrong, { ...task, start: 1, end: 1 }], newer: 1 },
    'settings.json': {
      providers: [...wrong, { ...service, models: [...wrong, ...service.models] }],
      projects: wrong,
      defaultModel: 5,
      workspace: { folders: [null, '/a'] },
      mcp: { servers: wrong },
    },
    'tasks/a.json': { v: 1, target: {}, messages: [], updatedAt: 1 },
    'tasks/agents/chat/a.meta.json': { id: 5 },
    'window.json': { x: 1, width: 'wide' },
  })
  // The index holds no usable entry, so the title can only come from the chat's own file.
  expect(conversations.listConversations()).toMatchObject([{ id: 'chat', title: 'Hi' }])
  // The wrong `folds` is gone, but `newer` is still there, as it is in `chat`.
  expect(conversations.getConversation('chat')).toEqual(chat)
  expect(settings.current).toMatchObject({
    providers: [service],
    projects: [],
    defaultModel: null,
    workspace: { folders: ['/a'] },
    mcp: { servers: [] },
  })
  // The stored task has no `tools`, so counting works only if reading the book has filled in the
  // missing fields.
  usage.taskTool('task', 'read_file')
  usage.flush()
  const book = JSON.parse(readFileSync(join(dataDir, 'usage.json'), 'utf8'))
  expect([book.days, book.tasks[0].tools, book.newer]).toEqual([{ b: {} }, { read_file: 1 }, 1])
  checkpoints.prune()
  expect([checkpoints.list(), agentRuns.find('chat', 'a'), readWindowState(dataDir)]).toEqual([[], null, { x: 1 }])
})

test('messages of a later version come back to their places, whatever is done to the others meanwhile', () => {
  const said = (id: string, role = 'user') => ({ id, role, text: id, createdAt: 1 })
  const messages = [said('a'), said('b', 'robot'), said('c', 'robot'), said('d'), said('e', 'robot')]
  const { conversations, dataDir } = open({ 'conversations/chat.json': { id: 'chat', messages } })
  const read = () => conversations.getConversation('chat') as Conversation
  expect(read().messages.map(({ id }) => id)).toEqual(['a', 'd'])
  // Removes 'd' and adds 'f'. The message 'e' stood behind 'd' and now has to follow 'f', while
  // 'c' still follows 'b', which is put aside itself.
  conversations.saveConversation({ ...read(), messages: [...read().messages.slice(0, 1), said('f') as SentMessage] })
  // A second round of reading and saving must neither lose nor double what was put aside.
  conversations.saveConversation(read())
  const stored = JSON.parse(readFileSync(join(dataDir, 'conversations/chat.json'), 'utf8'))
  expect(stored.laterMessages).toEqual([
    { after: 'a', message: messages[1] },
    { after: 'b', message: messages[2] },
    { after: 'f', message: messages[4] },
  ])
})

test('a book that is wrong as a whole is copied before it is replaced', () => {
  const { usage, dataDir } = open({ 'usage.json': { days: 5, tasks: [] } })
  usage.startTask(task)
  usage.flush()
  // The new book and one copy, whose name begins with usage.json as well. With `days: 5` nothing
  // of the file is used, unlike a single wrong day above.
  expect(readdirSync(dataDir).filter(name => name.startsWith('usage.json'))).toHaveLength(2)
})
