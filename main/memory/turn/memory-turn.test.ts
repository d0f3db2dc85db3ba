/*
 * Checks what a model is told of memory and what its memory tools answer. The first tests build
 * the prompt block from a handful of files and compare its wording, cuts and choice of topics. The
 * others go through startTools, which sets up real stores, saves small chats and calls
 * runMemoryTool as a model would. Many of them match the exact English texts, so a change of
 * wording there shows up here.
 */
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import {
  type Conversation,
  conversationSummaryOf,
  newAnswerMessage,
  newSentMessage,
} from '../../../shared/chat/conversation'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { ChatSearchMeta } from '../../../shared/tools/tool-cards'
import { openStores } from '../../shell'
import { afterAMinute } from '../../shell/in-thread.fixture'
import { facts, storeWith } from '../memory.fixture'
import { ChatSearch } from '../search/chat-search'
import type { Limits } from '../search/search-chats'
import { blockOptionsFor } from './block-options'
import { memoryPromptBlock } from './memory-block'
import { runMemoryTool } from './run-memory-tool'

const blockOf = (files: Record<string, string>, isLocal: boolean, query = '') =>
  memoryPromptBlock(storeWith(files), blockOptionsFor(settingsDefaults.memory, isLocal, query))

test('a model with tools gets the core files within their shares, a list of the others, and the rules', () => {
  // With no files at all, a model with tools still gets the rules, or it couldn't start a memory.
  expect(blockOf({}, false)).toMatch(/^<user_memory>\nNothing is remembered about the user yet\.\n\nKeeping memory/)
  const block = blockOf(
    { 'profile.md': facts(250), 'preferences.md': facts(25), 'topics/a.md': '---\ndescription: Lamps\n---\n- lit' },
    false,
  )
  // The long file appears whole because the short one leaves it most of its own share.
  expect(block).toContain(`\n\n<file path="/profile.md">\n${facts(250)}\n</file>\n<file path="/preferences.md">`)
  expect(block).toMatch(/<\/file>\n\nOther memory files.*\n- \/topics\/a\.md — Lamps\n\nKeeping.*health.*search_chats/s)
  expect(blockOf({ 'profile.md': facts(300), 'preferences.md': facts(300) }, false)).toMatch(
    /fact 73 é+\n…\n- fact 225 .*fact 299 é+\n<\/file>\n<file.*….*\n<\/file>\n\(Shortened to fit/s,
  )
})

test('a model on this computer gets a short text with the topics that fit the question', () => {
  // The opening tag, one sentence and the closing tag.
  expect(blockOf({}, true).split('\n')).toHaveLength(3)
  const files = { 'profile.md': '- a keeper', 'topics/lamps.md': '- oil', 'topics/论文.md': '- 研究灯塔' }
  // Picks the shown files out of the block by their path, without the leading slash and the
  // extension.
  const shown = (query: string) => blockOf(files, true, query).match(/(?<=path="\/)[^.]+/g)
  expect(shown('Which OIL?')).toEqual(['profile', 'topics/lamps'])
  // Only 灯塔 is shared with the topic, which scores 1 and falls short of the 2 required.
  expect(shown('灯塔在哪')).toEqual(['profile'])
  // 论文 matches the path and 灯塔 the body, which makes 2: the name of a topic counts as much as its
  // text.
  expect(shown('论文里的灯塔')).toEqual(['profile', 'topics/论文'])
  const long = blockOf({ 'profile.md': facts(300) }, true)
  expect(long).toMatch(/fact 23 é+\n…\n- fact 275 .*\n- fact 299 é+\n<\/file>\n\nIf the user asks/s) // the newest, too
  // This model has no tools, so naming one would mislead it.
  expect(long).not.toMatch(/memory_|search_chats/)
})

/**
 * The chats are stored beside the memory folder, under the same parent. The model is taken to be
 * writing in the chat "current", and services is null unless a test passes a list, which means no
 * chat is left out for who answered it.
 */
function startTools() {
  const store = storeWith()
  const { conversations } = openStores(dirname(store.dir))
  const context = { store, chats: new ChatSearch(conversations), origin: { by: 'model', convId: 'current' } as const }
  const run = (name: string, args: Record<string, unknown>, services: Limits['services'] = null) =>
    runMemoryTool(name, args, { ...context, limits: { wasOn: true, services } })
  // Saves one question with its answer. The date is the same for all chats, 9 March 2020 as months
  // count from 0, so the order of results can't come from it unless a test sets another. What is
  // in more is spread last and replaces any of these fields.
  const save = (id: string, question: string, said: string, more: Partial<Conversation> = {}) => {
    const answer = newAnswerMessage('model', 'Service')
    answer.variants[0].parts.push({ type: 'text', text: said })
    const messages = [newSentMessage({ text: question }), answer]
    const modelRef = { providerId: 'service', model: 'model' }
    const updatedAt = new Date(2020, 2, 9, 12).getTime()
    conversations.saveConversation({ id, title: '', createdAt: 1, updatedAt, messages, folders: [], modelRef, ...more })
    conversations.flushIndex()
  }
  // Returns the ids in the order of the hits, so a test can check the ranking as well.
  const found = async (query: string) =>
    ((await run('search_chats', { query })).meta as ChatSearchMeta).hits.map(({ id }) => id)
  return { run, save, found, conversations }
}

test('the model edits and views memory, and is told how to do better', async () => {
  const { run } = startTools()
  // The call is sloppy on purpose: a capital in the command, a bare name as path, and a list under
  // content instead of text. It must still be carried out, with one memory line for each item.
  const added = await run('memory_edit', { command: 'Add', path: 'thesis', content: ['a', 'b'], description: 'Lamps' })
  expect(added).toMatchObject({
    text: 'Saved.\n\n/topics/thesis.md now:\n- a\n- b',
    changed: true,
    meta: { op: 'add', path: '/topics/thesis.md', added: ['- a', '- b'], changeId: expect.any(String) },
  })
  // The rows build on one another. "A." counts as the "- a" already there, the removal then leaves
  // "- b", and the later views expect just that line.
  const answers: [string, Record<string, unknown>, string | RegExp][] = [
    ['memory_edit', { command: 'add', path: 'thesis', text: 'A.' }, /^Nothing changed/],
    ['memory_edit', { command: 'remove', path: 'thesis', text: 'a' }, /now:\n- b$/],
    ['memory_edit', { command: 'write', path: 'thesis', body: '- misnamed' }, /^Error: /],
    ['memory_edit', { command: 'append', path: 'thesis' }, 'Error: unknown command "append"'],
    ['memory_edit', { command: 'add', path: '../../x', text: 'a' }, 'Error: 记忆文件路径不对'],
    ['memory_view', {}, 'Memory files:\n- /topics/thesis.md — Lamps (1 lines)'],
    ['memory_view', { path: 'thesis' }, '/topics/thesis.md — Lamps\n\n- b'],
    ['memory_view', { path: 'other' }, 'Error: no memory file other.'],
    ['memory_edit', { command: 'delete', path: 'other' }, 'There was no such file.'],
  ]
  // Run one after the other, as they share a store. A plain string given to toMatch only has to
  // occur in the text.
  for (const [name, args, text] of answers) expect((await run(name, args)).text).toMatch(text)
})

test('earlier chats are found by their words, best first, and read by their ids', async () => {
  const { run, save, found } = startTools()
  save('titled', 'Hello', 'Hi', { title: 'Lighthouse' })
  // The keeper's sentence stands between two runs of 7500 characters, far from both ends, so that
  // a shortened reading loses it.
  save(
    'said',
    'About the LIGHTHOUSE',
    `![x](data:abc) ${'wave '.repeat(1500)}\nIts keeper was Ms Holm.\n${'wave '.repeat(1500)}the end`,
  )
  save('chinese', '灯塔的透镜', '很重')
  save('faint', '一座灯塔', '')
  const answer = newAnswerMessage('model', 'Service')
  // A steer is something the user said while the answer was being written. It has to be found as
  // the user's words and not the assistant's.
  answer.variants[0].parts.push({ type: 'text', text: 'Well' }, { type: 'steer', id: 's', text: 'Only quinces', at: 1 })
  save('added', '', '', { messages: [newSentMessage({ text: 'Plan a garden' }), answer] })
  expect((await run('search_chats', { query: 'quinces' })).text).toContain('Assistant: Well User: Only quinces')
  save('spanish', '¿Y el diseño de Núñez?', 'Listo')
  // Accents and case are ignored on both sides, in the query as in the chat.
  for (const query of ['diseno', 'DISEÑO', 'nunez']) expect(await found(query)).toEqual(['spanish'])
  // Both chats hold the word once, but a title weighs more than the text.
  expect(await found('lighthouse')).toEqual(['titled', 'said'])
  // "faint" shares 灯塔 with the query, yet is left out because another chat matches it far better.
  expect(await found('灯塔的透镜')).toEqual(['chinese'])
  expect(await found('灯塔看守')).toHaveLength(2) // nothing is better
  expect(await found('灯 上周')).toHaveLength(2) // one character is a word, too
  // A single Latin letter is no search word, unlike a single Chinese character.
  expect(await found('a')).toEqual([])
  expect(await found(' ')).toHaveLength(6) // "what we did yesterday" names nothing
  // The query comes under the name q, and its open bracket must be taken as plain text rather than
  // as part of a pattern.
  expect((await run('search_chats', { q: 'about (' })).text).toMatch(
    /^1 earlier.*\n\n\[1\] 「」 \(2020-03-09, id: said\)\nUser: About the LIGHTHOUSE Assistant: \[image\] wave .*…\n\nTo read/,
  )
  const { text } = await run('search_chats', { id: 'said' })
  expect(text).toMatch(/^Conversation 「」:\n\n\(2020-03-09\)\n\nUser: About.*…\(middle left out\)….*the end$/s)
  expect(text.length).toBeLessThan(9100)
  // A query beside the id brings back the passage that the plain reading above leaves out.
  expect((await run('search_chats', { id: 'said', query: 'the keeper' })).text).toContain(': Its keeper was Ms Holm.\n')
})

test('a chat that a stranger wrote to hold up the search is searched like any other', async () => {
  const { save, found } = startTools()
  // Thousands of beginnings of a picture that never ends. A pattern that let such a beginning run
  // over the next ones would scan the rest of the text from each of them.
  save('hostile', '', `${'![]('.repeat(100_000)} ${'!['.repeat(200_000)} lighthouse`)
  expect(await afterAMinute(() => found('lighthouse'))).toEqual(['hostile'])
})

test('the files of a chat are found and named, with the tool that saves them', async () => {
  const { run, save, found } = startTools()
  const drawn = (name: string) => {
    const answer = newAnswerMessage('model', 'Service')
    const meta = { kind: 'draw', name, src: 'zivel-file://att/abcd.png' }
    const call = { type: 'tool', id: '1', name: 'draw_figure', args: '', status: 'done', startedAt: 1 } as const
    answer.variants[0].parts.push({ ...call, meta })
    return answer
  }
  // The earlier state of a message that has since been edited. The picture drawn there must still
  // be listed among the files.
  const versions = [[newSentMessage({ text: 'before it was edited' }), drawn('Card')]]
  const attachments = [
    { id: 'a', kind: 'image', name: 'Noah.jpg', mime: 'image/jpeg', size: 1, file: 'noah.jpg' },
  ] as const
  const sent = newSentMessage({ text: 'make it', attachments: [...attachments], versions })
  save('party', '', '', { messages: [sent, drawn('Party invitation')] })
  // The word occurs in neither the title nor the messages, just in the name of the drawn file.
  expect(await found('invitation')).toEqual(['party'])
  // The files must be named both in a search result and when the chat is opened by its id.
  for (const args of [{ query: 'noah' }, { id: 'party' }]) {
    const { text } = await run('search_chats', args)
    expect(text).toMatch(
      /files: Card\.png, Noah\.jpg, Party invitation\.png\).*"<id of that conversation>\/<file name>"/s,
    )
  }
})

test('of many chats the model is told that there are more, and reaches them by their day', async () => {
  const { run, save } = startTools()
  // Twelve chats fall on 8 March and fifty on 9 March.
  for (let n = 0; n < 62; n++)
    save(`chat${n}`, `Lighthouse ${n}`, '', { updatedAt: new Date(2020, 2, n < 12 ? 8 : 9).getTime() })
  const firstLine = async (query: string) => (await run('search_chats', { query })).text.split('\n')[0]
  // Without a query the ten newest are listed, and the model is told how to reach the rest.
  expect(await firstLine('')).toBe(
    '10 earlier conversation(s) found (the newest, there are more: a day as the query ("2020-03-09") will find them):',
  )
  expect(await firstLine('2020-03-08')).toBe('12 earlier conversation(s) found:')
  // Three ways to write the same day. Its fifty chats just fill the longest list, so the line must
  // not speak of more.
  for (const day of ['2020-03-09', '2020年3月9日', '2020/3/9'])
    expect(await firstLine(day)).toBe('50 earlier conversation(s) found:')
  // The month holds all 62, twelve more than are listed.
  expect(await firstLine('2020 年 3 月')).toMatch(/^50 .*there are more: a day/)
  expect(await firstLine('2020-03')).toMatch(/^50 .*there are more: a day/)
  // A search by words lists five at most, but tells how many matched.
  expect(await firstLine('lighthouse')).toMatch(/^5 .*the best of 62/)
})

test('a chat with all the keywords, or the rare one, goes before those that are full of a common one', async () => {
  const { save, found } = startTools()
  for (const n of [1, 2, 3, 4, 5, 6]) save(`common${n}`, 'python '.repeat(9), '', { title: 'Python' })
  save('rare', 'A lighthouse and its keeper', '')
  save('both', 'A lighthouse drawn in Python', '')
  // Python occurs in seven of the eight chats and lighthouse in two, so one lighthouse outweighs
  // nine times python. The list ends at five, which leaves out the last three common ones.
  expect(await found('python lighthouse')).toEqual(['both', 'rare', 'common1', 'common2', 'common3'])
})

test('the search follows what becomes of a chat, though its date stays', async () => {
  const { run, save, found, conversations } = startTools()
  for (const id of ['current', 'hidden', 'gone', 'kept']) save(id, 'lighthouse', '')
  // "current" is missing because it is the chat the model is writing in.
  expect(await found('lighthouse')).toEqual(['hidden', 'gone', 'kept'])
  // Saved again under the same date, so a search that went by dates alone would take the chat for
  // unchanged.
  save('hidden', 'lighthouse', '', { noMemory: true })
  save('kept', 'lighthouse', 'Its lens')
  conversations.deleteConversation('gone')
  conversations.flushIndex()
  expect([await found('lighthouse'), await found('lens')]).toEqual([['kept'], ['kept']])
  // An id must not get round what the search leaves out, nor lead to a file outside the chats.
  for (const id of ['current', 'hidden', 'gone', '../index']) expect((await run('search_chats', { id })).ok).toBe(false)

  // A long one counts as saved before it is on the disk.
  const kept = { ...conversations.getConversation('kept'), noMemory: true } as Conversation
  // Not awaited yet: the chat is opened while the save is still under way, and must already count
  // as kept from memory.
  const saving = conversations.saveLongConversation(conversationSummaryOf(kept), [Buffer.from(JSON.stringify(kept))])
  const opened = run('search_chats', { id: 'kept' })
  await saving
  expect((await opened).ok).toBe(false)
})

test('what was said to a model of this computer, or to a service that has gone, is found by models that stay here alone', async () => {
  const { run, save } = startTools()
  const service = (name: string, baseURL: string) => ({ id: name, name, baseURL, preset: '', models: [] })
  // Home has a loopback address and so counts as a model of this computer. Gone gets a chat below
  // but is in no list of services.
  const services = [service('Cloud', 'https://cloud.test/v1'), service('Home', 'http://127.0.0.1:1234/v1')]
  for (const { name } of [...services, { name: 'Gone' }]) {
    const messages = [newSentMessage({ text: `Lighthouse ${name}` }), newAnswerMessage('model', name)]
    save(`with${name}`, '', '', { messages })
  }
  // By a word, without a query and by a day: the limit has to hold for each of these ways to
  // search.
  for (const args of [{ query: 'lighthouse' }, {}, { query: '2020-03-09' }]) {
    const [here, online] = [await run('search_chats', args), await run('search_chats', args, services)]
    // Without a list of services nothing is held back. Sorted, because the order doesn't matter
    // here.
    expect(here.text.match(/(?<=id: with)\w+/g)?.sort()).toEqual(['Cloud', 'Gone', 'Home'])
    expect(online.text.match(/(?<=id: with)\w+/g)).toEqual(['Cloud'])
    expect(online.text).toContain('Left out are chats with models of this computer')
  }
  // Opening by id follows the same limit as the search.
  const opened = async (id: string) => (await run('search_chats', { id }, services)).ok
  expect([await opened('withCloud'), await opened('withHome'), await opened('withGone')]).toEqual([true, false, false])
})

test('what was said while memory was off is neither found nor read, nor is the title that may tell of it', async () => {
  const { run, save, found } = startTools()
  const exchange = (text: string, memory?: boolean) => {
    const answer = newAnswerMessage('model', 'Service')
    answer.variants[0].parts.push({ type: 'text', text: `About ${text}` })
    // Left unset unless given, so that the first exchange in the mixed chat stands for an answer
    // with no mark.
    if (memory !== undefined) answer.variants[0].memory = memory
    return [newSentMessage({ text }), answer]
  }
  const messages = [...exchange('an old lamp'), ...exchange('a secret lamp', false), ...exchange('a new lamp', true)]
  save('mixed', '', '', { title: 'Secret', memoryWasOff: true, messages })
  // All of this chat was said with memory off, so it must not appear even in the list without a
  // query.
  save('silent', '', '', { title: 'Secret', memoryWasOff: true, messages: exchange('a secret lamp', false) })
  expect([await found('secret'), await found('lamp'), await found('')]).toEqual([[], ['mixed'], ['mixed']])
  // The lookahead fails if the word occurs anywhere in the answer. The text is put in lower case
  // first, so the title would be caught as well.
  for (const args of [{ query: 'lamp' }, { id: 'mixed' }, { id: 'mixed', query: 'lamp' }])
    expect((await run('search_chats', args)).text.toLowerCase()).toMatch(/^(?!.*secret).*old lamp.*new lamp/s)
})
