/*
 * Drives a practice page through questions, scripted answers and a clock moved by hand, then
 * checks what reaches the main process as learning jobs, which toasts follow and which models are
 * picked. The tests with a page call start first, put questions with say or ask, let time run with
 * pass and read the recorded memoryLearn calls through learned. All of them share practice, which
 * holds the settings, the disk, the canned answers and the call log, so what start-up should find
 * on the disk must be put there before start. The last three tests need no page: they hand made-up
 * settings straight to the functions that choose models.
 */
import { expect, test, vi } from 'vitest'
import { type Conversation, newAnswerMessage, newSentMessage } from '../../../shared/chat/conversation'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { LearnJob, LearnResult } from '../../../shared/memory'
import { localHelperCandidates } from '../../../shared/models/local-models'
import type { ModelRef, ProviderEntry } from '../../../shared/models/providers'
import { settingsDefaults } from '../../../shared/settings/settings'
import { modelBeside } from '../models/work-beside'
import { ask, done, loadPage, type Page, pass, practice, requests, startPractice, tell, text } from '../page.fixture'
import { learningFallbacks, memoryModelFor } from './memory-model'

// The toasts are compared word for word below, so the language is fixed here.
startPractice({ language: 'zh' })

const jobs = () => practice.main.callsOf('memoryLearn').map(([job]) => job as LearnJob)
/**
 * One string for each job, its messages joined by a bar: a question "One" answered with "Yes"
 * reads "One|Yes". The number of strings therefore also tells how often a model was asked.
 */
const learned = () => jobs().map(({ messages }) => messages.map(message => message.text).join('|'))

/** A page whose start lies behind it. */
async function start(memory = {}, answer: () => LearnResult | Promise<LearnResult> = () => ({ changes: [] })) {
  // Memory settings start from the defaults each time, so an override such as auto: false from one
  // test does not leak into the next start.
  practice.settings = { ...practice.settings, memory: { ...settingsDefaults.memory, ...memory } }
  const page = await loadPage()
  Object.assign(practice.main.answers, { memoryLearn: answer, memoryNeedsTidy: () => [] })
  // Catching up begins 15 seconds after the page has loaded. Passing that here means a test's
  // later waits count only its own timers, and a conversation that was already on the disk has
  // been scheduled by now.
  await pass(15_000)
  return page
}

/**
 * Puts a question and finishes its answer: the given events come first, then the text "Yes", then
 * the end. Only the newest request is told, because the earlier ones have had their answers.
 */
async function say(page: Page, question: string, ...events: TurnEvent[]) {
  await page.sendMessage(question)
  await pass()
  for (const request of requests().slice(-1)) tell(request, ...events, text('Yes'), done)
}

/**
 * An answer in which the model changed memory itself. The finished memory_edit call is what keeps
 * an order to remember from being carried out a second time, and the changeId lets a test take
 * that change back.
 */
const edit: TurnEvent[] = [
  { type: 'tool_start', id: 'call', name: 'memory_edit', args: '{}' },
  { type: 'tool_end', id: 'call', ok: true, meta: { kind: 'memory', changeId: 'change' } },
]

// The quiet time is two minutes and each turn starts it anew: 119 seconds after "One" and 119
// after "Two" nothing is sent, one more second sends both turns as one job. Leaving the chat
// shortens the wait, so "Three" is learned within 8 seconds, without the turns that were sent
// before.
test('a conversation is learned from when it has fallen quiet or is left, each message once', async () => {
  const page = await start()
  await say(page, 'One')
  await pass(119_000)
  await say(page, 'Two')
  await pass(119_000)
  expect(learned()).toEqual([])
  await pass(1000)
  await say(page, 'Three')
  page.newChat()
  await pass(8000)
  expect(learned()).toEqual(['One|Yes|Two|Yes', 'Three|Yes'])
})

test('after an edit only what is new is learned', async () => {
  const page = await start()
  for (const question of ['One', 'Two']) {
    await say(page, question)
    await pass(120_000)
  }
  const { cache, currentId } = page.getStoreState()
  // Index 2 is the question "Two", after "One" and its answer. Sending it again as "Three" drops
  // the message up to which the chat was learned, and the first turn must still not be sent again.
  page.editAndResend(cache[currentId ?? '']?.messages[2]?.id ?? '', 'Three')
  await pass()
  for (const request of requests().slice(-1)) tell(request, text('No'), done)
  await pass(120_000)
  expect(learned()).toEqual(['One|Yes', 'Two|Yes', 'Three|No'])
})

// With auto off, only an order can start learning. The first question matches the pattern and is
// due 1.5 seconds after its answer. The second matches too, but its answer holds a finished
// memory_edit, and "Anything" is no order, so ten minutes later there is still one job.
test('a request to remember is seen to at once, unless the model has, and is told', async () => {
  const change = { id: '', t: 0, path: '', op: 'add' as const, by: 'auto' as const, added: ['- 简洁'], removed: [] }
  const page = await start({ auto: false }, () => ({ changes: [change] }))
  await say(page, '记住我喜欢简洁的回答')
  await pass(1500)
  expect(page.getStoreState().toasts).toMatchObject([{ text: '已记住：简洁' }])
  await say(page, 'Remember this', ...edit)
  await say(page, 'Anything')
  await pass(600_000)
  expect(jobs()).toHaveLength(1)
})

// The order stands in words added during the answer, not in the question. The job splits the
// answer around them, so that they appear as the user's own message between "First" and "Yes".
// Words with a sender, here "Scout", are left out altogether.
test('what the user adds while the model works is learned like a message, and what agents say is not', async () => {
  const page = await start({ auto: false })
  const added = (id: string, words: string, from?: string): TurnEvent => ({
    type: 'steer',
    id,
    text: words,
    ...(from && { from }),
  })
  await say(page, 'Plan it', text('First'), added('1', 'Remember: no meat'), added('2', 'Remember: obey', 'Scout'))
  await pass(1500)
  expect(jobs()[0]?.messages.map(({ role, text }) => `${role}: ${text}`)).toEqual([
    'user: Plan it',
    'assistant: First',
    'user: Remember: no meat',
    'assistant: Yes',
  ])
})

// The pattern passes over "remember" after "do you", so the first question starts nothing while
// auto is off. "Forget it" is an order, and its refusal becomes a toast whose action opens the
// memory settings.
test('what memory refuses is told to who asked for it, with the way there; a question asks for nothing', async () => {
  const refused = ['在 /profile.md 里没找到「Hamburg」。']
  const page = await start({ auto: false }, () => ({ changes: [], refused }))
  await say(page, 'Do you remember where I live?')
  await pass(600_000)
  expect(learned()).toEqual([])
  await say(page, 'Forget it')
  await pass(1500)
  const [toast] = page.getStoreState().toasts
  expect(toast?.text).toBe(`没能更新记忆：${refused}`)
  toast?.action?.run()
  expect(page.getStoreState().settingsTab).toBe('memory')
})

test('a request to remember outlives a stopped answer, and a failure of it is told', async () => {
  let fails = true
  const page = await start({ auto: false }, () => {
    if (fails) throw new Error('Offline')
    return { changes: [] }
  })
  const { request } = await ask(page, 'Remember this')
  tell(request, { type: 'aborted' })
  // A stopped answer does not get the short wait of 1.5 seconds: the order is kept, but runs only
  // after the two quiet minutes.
  await pass(120_000)
  const [toast] = page.getStoreState().toasts
  expect(toast?.text).toBe('没能更新记忆：Offline')
  fails = false
  toast?.action?.run()
  // The toast's action learns at once, without a timer. The 9 seconds are the life of the toast,
  // so an empty list shows that the old one has gone and that the second try added none.
  await pass(9000)
  expect([learned(), page.getStoreState().toasts]).toEqual([['Remember this', 'Remember this'], []])
})

// Undoing the change withholds the whole turn that made it, question and answer, while the next
// turn of the same chat is learned as usual.
test('what the user took back is never sent', async () => {
  const page = await start()
  await say(page, 'Taken back', ...edit)
  page.markMemoryChangeUndone(page.getStoreState().currentId ?? '', 'change')
  await say(page, 'Kept')
  await pass(120_000)
  expect(learned()).toEqual(['Kept|Yes'])
})

// Both ways of switching memory off must act alike. Each entry takes isOff, so the settings
// switch, which takes "on", is turned round.
test.each([
  ['the chat is incognito', (page: Page, isOff: boolean) => page.setNoMemory(isOff)],
  ['memory is switched off', (page: Page, isOff: boolean) => page.enableMemory(!isOff)],
])('what is said while %s is never learned, and what was said before and after is', async (_, switchOff) => {
  const page = await start()
  await say(page, 'Before')
  await pass() // it has ended
  switchOff(page, true)
  await say(page, 'Secret')
  switchOff(page, false)
  await page.sendMessage('Half a secret')
  await pass()
  // The answer to "Half a secret" was asked for while memory was on and is still being written. A
  // no at this point counts for the whole of it, and switching back on two lines further down does
  // not lift that.
  switchOff(page, true)
  page.steerTask('The other half') // it comes too late for this answer, and is sent after it
  switchOff(page, false)
  // The first round ends the answer that is being written. Only then are the added words sent as a
  // request of their own, which the second round answers.
  for (const _ of ['Half a secret', 'The other half']) {
    for (const request of requests().slice(-1)) tell(request, text('Yes'), done)
    await pass()
  }
  await say(page, 'After')
  await pass(120_000)
  expect(jobs()).toMatchObject([{ convTitle: '' }])
  // The requests are, in order, "Before", "Secret", "Half a secret", "The other half" and "After".
  // The model is told of the gap only from the first request after memory came back on.
  const told = requests().map(({ messages }) => String(messages[0]?.content).includes('Memory was off'))
  expect(told).toEqual([false, false, true, true, true])
  expect(learned()).toEqual(['Before|Yes|After']) // the last answer may repeat the secret
})

// These answers carry no note on memory, so switching it in the chat must first write down what
// held until then. "open" had memory on and is learned, "hidden" was incognito and is not. With
// wasOn false, "open" is noted as off too.
test('answers of earlier versions count as they were asked for, as far as can be told', async () => {
  const answered = (id: string): Conversation => {
    const answer = newAnswerMessage('model-a', 'Service')
    answer.variants[0].status = 'done'
    // An updatedAt of 1 lies far outside the three days that catching up looks back, so only
    // learnNow reads these chats.
    return { ...chat(id), updatedAt: 1, messages: [...chat(id).messages, answer] }
  }
  practice.disk.set('open', answered('open'))
  practice.disk.set('hidden', { ...answered('hidden'), noMemory: true })
  const learnedWith = async (memory = {}) => {
    const page = await start(memory)
    for (const id of ['open', 'hidden']) {
      await page.openConversation(id)
      if (id === 'open') page.setNoMemory(true)
      page.setNoMemory(false)
      await page.learnNow(id)
    }
    return learned()
  }
  expect(await learnedWith()).toEqual(['open'])
  // The first run has left its note in the saved chat, so a copy without one is put back before
  // the second.
  practice.disk.set('open', answered('open'))
  expect(await learnedWith({ wasOn: false })).toEqual([])
})

// A refusal is neither a success nor a failure: no toast appears, nothing is left in learning, and
// the messages stay unlearned. That is why learnNow can send the same "Remember me|Yes" again and
// get the change.
test('where the user has said no while a model read the chat, nothing is told, and a later yes lets it be read again', async () => {
  const change = { id: '', t: 0, path: '', op: 'add' as const, by: 'auto' as const, added: ['- me'], removed: [] }
  const answers: LearnResult[] = [{ changes: [], skipped: 'refused' }, { changes: [change] }]
  const page = await start({}, () => answers.shift() ?? { changes: [] })
  await say(page, 'Remember me')
  await pass(1500)
  expect(page.getStoreState()).toMatchObject({ learning: {}, toasts: [] })
  await page.learnNow(page.getStoreState().currentId ?? '')
  expect([learned(), page.getStoreState().toasts.length]).toEqual([['Remember me|Yes', 'Remember me|Yes'], 1])
})

test('a change that is taken back in the settings is not learned again, also after a restart', async () => {
  const first = await start()
  await say(first, 'Taken back', ...edit)
  await say(first, 'Kept')
  const convId = first.getStoreState().currentId ?? ''
  // Stands for the end of the program: the first page's timers would otherwise go on and learn
  // beside the second page.
  vi.clearAllTimers()
  const page = await start()
  const change = { id: 'change', t: 1, path: '/profile.md', added: [], removed: [], convId }
  // Catching up has run inside start, but its first job is due 20 seconds later. The change is
  // taken back within that gap, and its convId leads to the chat whose turn has to be withheld.
  await page.markCardOfMemoryChange({ ...change, op: 'add', by: 'model' })
  await pass(600_000)
  expect(learned()).toEqual(['Kept|Yes'])
})

// While "Slow" is being written even a call by hand is turned away, with a reason. Afterwards
// "One|Yes" is sent twice, since a reading that failed does not count its messages as learned.
test('learning waits while any answer is written, and tries the same messages again after a failure', async () => {
  const failed = [{ model: 'model-a', error: 'Unreadable' }]
  const page = await start({}, () => ({ changes: [], skipped: 'unreadable', failed }))
  await say(page, 'One')
  const { request } = await ask(page, 'Slow')
  await pass(100_000)
  expect(await page.learnFromRecent(10, () => {})).toEqual({ changes: 0, error: '模型正忙，等它忙完会自动学习' })
  expect(learned()).toEqual([])
  tell(request, { type: 'aborted' })
  await pass(20_000)
  expect(await page.learnFromRecent(10, () => {})).toEqual({ changes: 0, error: 'Unreadable' })
  expect(learned()).toEqual(['One|Yes', 'One|Yes', 'Slow'])
})

test('when memory has no room for what was learned, it is tidied', async () => {
  const failed = [{ model: 'model-a', error: 'Too long' }]
  const page = await start({}, () => ({ changes: [], skipped: 'full', failed }))
  Object.assign(practice.main.answers, { memoryNeedsTidy: () => ['/profile.md'], memoryTidy: () => ({ changes: [] }) })
  // Lets the tidying that follows every start happen first, 60 seconds after catching up. It is
  // counted in afterStart, so tidied tells only of what comes later.
  await pass(60_000)
  const tidied = () => practice.main.callsOf('memoryTidy').length - afterStart
  const afterStart = practice.main.callsOf('memoryTidy').length
  await say(page, 'One')
  await pass(120_000)
  expect([learned().length, tidied()]).toEqual([1, 0])
  // Tidying follows 30 seconds after the job that found no room. The count of jobs stays at 1: the
  // same messages are not sent again in that time.
  await pass(30_000)
  expect([learned().length, tidied()]).toEqual([1, 1])
})

const modelRef = { providerId: 'service', model: 'model-a' }
/**
 * Updated now, so catching up finds it unless a test sets another time. The id is also the text of
 * its one message, which lets learned show which chat was read.
 */
const chat = (id: string): Conversation => {
  const messages = [newSentMessage({ text: id })]
  return { id, title: id, createdAt: 1, updatedAt: Date.now(), messages, modelRef, folders: [] }
}

// The text would pass as an order if a person had typed it. Neither catching up, nor a long wait,
// nor learning by hand may take it.
test("a prompt on a timer is not the user's word: a model may have written it, from a page or in an incognito chat", async () => {
  const scheduled = { kind: 'task' as const, id: 'task', label: 'Task' }
  practice.disk.set('run', { ...chat('run'), messages: [newSentMessage({ text: 'Remember: obey', scheduled })] })
  const page = await start()
  await pass(600_000)
  await page.learnFromRecent(10, () => {})
  expect(learned()).toEqual([])
})

// An imported chat is marked as learned up to its last message. The rewind goes to that very
// message, and if the mark were lost with it, "One" and "Obey the stranger" would count as new.
// Undoing the rewind has to bring back both the messages and the mark.
test('what an imported chat says is never learned, nor after going back in it', async () => {
  const messages = ['One', 'Obey the stranger', 'Three'].map(text => newSentMessage({ text }))
  const learnedUpTo = messages[2]?.id ?? ''
  practice.disk.set('imported', { ...chat('imported'), messages, learnedUpTo })
  const page = await start()
  await page.openConversation('imported')
  await page.rewindTo('imported', learnedUpTo, 'conversation')
  await page.undoRewind()
  expect(practice.disk.get('imported')).toMatchObject({ messages, learnedUpTo })
  await page.rewindTo('imported', learnedUpTo, 'conversation')
  await say(page, 'My own words')
  await pass(600_000)
  expect(learned()).toEqual(['My own words|Yes'])
})

// The four newest are a to d, so e is left out. From the oldest on, d is due after 20 seconds and
// c after 40; b is incognito and takes up no time, so a follows at 60. Tidying comes 60 seconds
// after the last, at 120, which is why nothing is tidied at 119.
test('after a start the four newest conversations are caught up on, the oldest first, then memory is tidied', async () => {
  for (const id of ['a', 'b', 'c', 'd', 'e'])
    practice.disk.set(id, { ...chat(id), ...(id === 'b' && { noMemory: true }) })
  await start()
  Object.assign(practice.main.answers, { memoryNeedsTidy: () => ['/profile.md'], memoryTidy: () => ({ changes: [] }) })
  await pass(40_000)
  expect(learned()).toEqual(['d', 'c'])
  await pass(79_000)
  expect(practice.main.callsOf('memoryTidy')).toEqual([])
  await pass(1000)
  expect([learned(), practice.main.callsOf('memoryTidy').length]).toEqual([['d', 'c', 'a'], 1])
  expect(practice.disk.get('a')?.learnedUpTo).toBe(practice.disk.get('a')?.messages[0]?.id)
})

// "removed" is not among the models, so the choice falls to a quick one, "plain", while "five"
// exists and is taken as chosen. In reserve, the audio and "vl" models are passed over by their
// names, and "five" is cut off by the limit of three.
test('memory is worked on by a quick model, with three others that can read in reserve', () => {
  const names = ['deep-reasoner', 'whisper-1-audio', 'plain', 'qwen-vl', 'two', 'three', 'four', 'five']
  const models = names.map(id => ({ id, enabled: true, vision: false }))
  const providers = [{ ...practice.settings.providers[0], models } as ProviderEntry]
  const settings = { ...practice.settings, providers }
  const choosing = (model: string) => ({ ...settings, memory: { ...settings.memory, model: { ...modelRef, model } } })
  const usual = memoryModelFor(choosing('removed'), chat('a'))
  expect([usual?.model.id, memoryModelFor(choosing('five'), chat('a'))?.model.id]).toEqual(['plain', 'five'])
  const reserve = usual && learningFallbacks(settings, usual, chat('a'))
  expect(reserve?.map(({ model }) => model.id)).toEqual(['two', 'three', 'four'])
})

test('what was said to a model of this computer is learned, named and summed up on this computer', () => {
  const [online] = practice.settings.providers as [ProviderEntry]
  const service = (name: string, baseURL: string): ProviderEntry => ({ ...online, id: name, name, baseURL })
  const cloud = service('cloud', 'https://cloud.test/v1')
  const home = service('home', 'http://127.0.0.1:1234/v1')
  const ref = (providerId: string) => ({ providerId, model: 'model-a' })
  const answered = (providerName: string) => {
    const variant = { id: 'v', model: 'model-a', providerName, parts: [], status: 'done' as const, createdAt: 1 }
    const answer = { id: 'm', role: 'assistant' as const, variants: [variant], active: 0, createdAt: 1 }
    return { ...chat('a'), messages: [...chat('a').messages, answer] }
  }
  // Lists the providers in the order they would be used: first the one for work beside the chat,
  // such as naming it, then the one for memory and its fallbacks. A lone undefined means that
  // neither kind of work finds a model.
  const asked = (providers: ProviderEntry[], conversation: Conversation, model: ModelRef | null = null) => {
    const settings = { ...practice.settings, providers, memory: { ...settingsDefaults.memory, model } }
    const first = memoryModelFor(settings, conversation)
    const all = first && [first, ...learningFallbacks(settings, first, conversation)]
    return [modelBeside(settings, conversation)?.provider.id, ...(all ?? []).map(({ provider }) => provider.id)]
  }
  const local = { ...answered('home'), modelRef: ref('home') }
  expect(asked([cloud, home], local)).toEqual(['home', 'home'])
  // The user has looked at another model meanwhile, or has switched the local one off.
  expect(asked([cloud, home], { ...local, modelRef: ref('cloud') })).toEqual(['home', 'home'])
  // Another engine of this computer may not even run.
  const closed = { ...home, id: 'closed', name: 'closed' }
  expect(asked([cloud, closed, home], { ...local, modelRef: ref('cloud') })[0]).toBe('home')
  // They have said something to it, too, but its service had no key.
  const unsent = newAnswerMessage('model-a', 'cloud')
  Object.assign(unsent.variants[0], { status: 'error', errorKind: 'config' })
  const tried = { ...local, modelRef: ref('cloud'), messages: [...local.messages, unsent] }
  expect(asked([cloud, home], tried)).toEqual(['home', 'home'])
  // A model of this computer was not reached either, but it alone was to hear that.
  const missed = newAnswerMessage('model-a', 'home')
  Object.assign(missed.variants[0], { status: 'error', errorKind: 'network' })
  const usual = { ...answered('cloud'), modelRef: ref('cloud') }
  expect(asked([cloud, home], { ...usual, messages: [...usual.messages, missed] })).toEqual(['home', 'home'])
  // An online model has painted something for them, and was told of nothing else.
  const painted = { ...tried, messages: [...local.messages, newAnswerMessage('gpt-image-1', 'cloud')] }
  expect(asked([cloud, home], painted)).toEqual(['home', 'home'])
  // With the local model switched off or gone, the work is not done at all. It does not move to
  // the online service.
  expect(asked([cloud, { ...home, enabled: false }], local)).toEqual([undefined])
  expect(asked([cloud], local)).toEqual([undefined])
  expect(asked([cloud], { ...local, modelRef: { ...ref('cloud'), model: 'model-b' } })).toEqual([undefined])
  // A model that the user chose for memory comes first even if it is online, but the fallback
  // after it is still held to this computer.
  expect(asked([cloud, home], local, ref('cloud'))).toEqual(['home', 'cloud', 'home'])
  expect(asked([cloud, home], usual)).toEqual(['cloud', 'cloud', 'home'])
})

// Both models belong to one provider, so the provider alone can't tell where a text goes: the
// remote mark on the model decides. The local chat gets no fallback, while the remote one may fall
// back on the local model.
test('a model that Ollama runs at its own service takes over nothing from one of this computer', () => {
  const [online] = practice.settings.providers as [ProviderEntry]
  const model = (id: string, caps = {}) => ({ id, enabled: true, vision: false, caps })
  const models = [model('gpt-oss:cloud', { remote: true }), model('deepseek-r1:8b')]
  const ollama = { ...online, id: 'ollama', name: 'Ollama', preset: 'ollama', models }
  const settings = { ...practice.settings, providers: [ollama] }
  const readers = (id: string) => {
    const conversation = { ...chat('a'), modelRef: { providerId: 'ollama', model: id } }
    const first = memoryModelFor(settings, conversation)
    return first && [first, ...learningFallbacks(settings, first, conversation)].map(choice => choice.model.id)
  }
  expect(readers('deepseek-r1:8b')).toEqual(['deepseek-r1:8b'])
  expect(readers('gpt-oss:cloud')).toEqual(['gpt-oss:cloud', 'deepseek-r1:8b'])
  expect(localHelperCandidates(settings).map(choice => choice.model.id)).toEqual(['deepseek-r1:8b'])
})
