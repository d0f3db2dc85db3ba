/*
 * These tests drive the page from outside against a practice main process and check three things:
 * the conversation as stored, the calls the page made, and its store. Most begin with a question,
 * which yields the request and the conversation id; events are then told to that request, and time
 * is let pass where the page works with delay. Loading the page again plays a reload or a restart:
 * the practice disk and its live answers carry over, while the list of requests starts anew. A
 * stored answer reads as its status, a colon and its parts joined by "|", so "streaming: first
 * half|tool|resume" is an unfinished answer of three parts.
 */
import { expect, test, vi } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { AnswerMessage, Conversation, MessageVariant, ToolPart } from '../../../shared/chat/conversation'
import type { BackgroundGenEvent } from '../../../shared/chat/generation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import type { ChatEvent, TurnEvent } from '../../../shared/chat/turn-events'
import type { ModelRef } from '../../../shared/models/providers'
import type { ConversationCron, ScheduledTask } from '../../../shared/schedule'
import type { Settings } from '../../../shared/settings/settings'
import { modeOf } from '../../../shared/tools/leave'
import type { ApprovalRequest } from '../../../shared/tools/tool'
import type { BrowserToolMeta } from '../../../shared/tools/tool-cards'
import type { WorkflowRunView } from '../../../shared/workflows'
import {
  ask,
  comesDue,
  deleteChat,
  done,
  loadPage,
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

startPractice()

// The events are interleaved on purpose: the second conversation gets its text first and its end
// last. Sorting them by the open conversation, or by whichever answer began last, would mix the
// two texts, so each event has to find its place through its own request.
test('two conversations are answered at once, each in its place', async () => {
  const page = await loadPage()
  const one = await ask(page, 'one?')
  const two = await ask(page, 'two?')
  tell(two.request, text('two!'))
  tell(one.request, text('one!'), done)
  tell(two.request, done)
  expect([stored(one.convId), stored(two.convId)]).toEqual([
    ['one?', 'done: one!'],
    ['two?', 'done: two!'],
  ])
})

// The third entry of a row says whether the tool still runs. It is left out in the first two, so
// `runs` is false and the data comes with tool_end; in the last row it comes with tool_update
// while the call goes on.
test.each([
  ['a deck that is finished', { kind: 'slides' }],
  ['a change that can be undone', { kind: 'fs', op: 'edit', path: '/a.txt', at: 1 }],
  ['what a command may change that still runs', { kind: 'cmd', changes: [] }, true],
])('%s is written at once: a crash must not lose it', async (_, meta, runs = false) => {
  const { request, convId } = await ask(await loadPage(), 'slides')
  tell(request, { type: 'tool_start', id: 'c1', name: 'a tool', args: '{}' })
  // The bare start of a tool is not on the disk yet, which shows that it waits for the ordinary
  // delayed write. So whatever stands there two lines later was written because of the `meta`.
  expect(stored(convId)?.[1]).toBe('streaming: ')
  tell(request, runs ? { type: 'tool_update', id: 'c1', meta } : { type: 'tool_end', id: 'c1', ok: true, meta })
  // No time passes between the event and this check. A write that was merely scheduled would fail
  // here, however short its delay.
  expect(stored(convId)?.[1]).toBe('streaming: tool')
})

test('an answer is written all along while it streams, not only once it pauses', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'count')
  // Number i arrives (i − 1) × 100 ms after the first, so there is never a pause longer than 100
  // ms. A write that waits for silence would not happen once during these three seconds.
  for (let i = 1; i <= 30; i++) {
    tell(request, text(`${i} `))
    await pass(100)
  }
  // The last number on the disk must be 20 to 29. That means a write took place after 20 came at
  // 1.9 s and before 30 came at 2.9 s, so at most about a second of text is at risk at this
  // moment.
  expect(stored(convId)?.[1]).toMatch(/ 2\d $/)
  // The other side of the bargain: 30 pieces of text must not lead to 30 writes. No earlier count
  // is subtracted, so saves made while the question was asked count towards the limit too.
  expect(practice.main.callsOf('saveConv').length).toBeLessThan(5)
})

test('words that arrive while the window is still drawing are taken in together, and all of them', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'count')
  const drawn = new Set<unknown>()
  for (let i = 1; i <= 20; i++) {
    tell(request, text(`${i} `))
    await pass() // the window may draw now
    // The store is changed by replacing objects, so each update of the conversation would add
    // another object to the set. One entry after 20 pieces means that the page has not been asked
    // to draw again in between.
    drawn.add(page.getStoreState().cache[convId])
  }
  expect(drawn.size).toBe(1)
  // The collected text is given time to reach the store before the end arrives. The pattern below
  // then checks both ends of the sequence, so that neither the first nor the last pieces got lost
  // in the collecting.
  await pass(50)
  tell(request, done)
  expect(stored(convId)?.[1]).toMatch(/^done: 1 2 3 .* 19 20 $/)
})

test('a chat that takes long to write is written more seldom while an answer comes in', async () => {
  const { request, convId } = await ask(await loadPage(), 'count')
  let clock = 0
  // Each look at the clock moves it on by 500 ms, so a duration measured between two looks is at
  // least half a second, although the save itself takes no time here. Twelve seconds of text
  // follow, and fewer than five saves are allowed for them.
  vi.spyOn(performance, 'now').mockImplementation(() => (clock += 500)) // so long takes every save
  const saves = () => practice.main.callsOf('saveConv').length
  const before = saves()
  for (let i = 1; i <= 120; i++) {
    tell(request, text(`${i} `))
    await pass(100)
  }
  vi.restoreAllMocks()
  expect(saves() - before).toBeLessThan(5)
  // Writing seldom must not turn into not writing: a number of two or more digits has to be the
  // last on the disk, so at least one save came after the first nine pieces.
  expect(stored(convId)?.[1]).toMatch(/ \d\d+ $/)
})

test('what waits to be written is written when the page goes', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  tell(request, text('half'))
  page.updateSettings(settings => ({ ...settings, userName: 'Mia' }))
  // Nothing has been awaited since the text and the changed setting, so both are still waiting for
  // their delayed writes. The event has to flush the two of them, and the answer keeps the status
  // streaming, from which the next page can tell that it was not finished.
  window.dispatchEvent(new Event('pagehide'))
  await pass()
  expect(stored(convId)).toEqual(['hi', 'streaming: half'])
  // `callsOf` gives one array of arguments for each call, hence the extra brackets around the
  // settings. Elsewhere in these tests `flat()` removes that level.
  expect(practice.main.callsOf('setSettings').at(-1)).toMatchObject([{ userName: 'Mia' }])
})

test('of two files with the same name each has one of its own, by which the model reads on in the right one', async () => {
  const page = await loadPage()
  // All files share the same stored file and an empty id, so the name is all that can tell them
  // apart.
  const file = (name: string) => ({ id: '', kind: 'file', name, mime: '', size: 1, file: 'f' }) as const
  await page.sendMessage('Two theses', [file('main.pdf'), file('main.pdf')])
  await pass()
  for (const request of requests()) tell(request, text('Read.'), done)
  await page.sendMessage('More', ['main.pdf', 'data.tar.gz', 'data.tar.gz', 'main (2).pdf'].map(file))
  await pass()
  // The names are given out in order, across both messages. The first two become main.pdf and main
  // (2).pdf, so the main.pdf of the second message gets the next free number, 3. For data.tar.gz
  // the number goes before the whole double ending. The file that the user had named main (2).pdf
  // finds that name taken and becomes main (2) (2).pdf: its own "(2)" counts as part of the name.
  expect(
    requests()
      .at(-1)
      ?.sent?.map(({ name }) => name),
  ).toEqual([
    ...['main.pdf', 'main (2).pdf', 'main (3).pdf'],
    ...['data.tar.gz', 'data (2).tar.gz', 'main (2) (2).pdf'],
  ])
})

test('a conversation deleted while it is answered stays deleted', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  tell(request, text('half'))
  await deleteChat(page, convId)
  // Both events belong to a conversation that no longer exists. Either could bring it back, by
  // creating an entry in the store or by a save at the turn's end.
  tell(request, text('late'), { type: 'aborted' })
  // Long enough for a write that was already waiting when the chat was deleted. The empty disk
  // below would show if it had still run.
  await pass(5000)
  expect(practice.main.callsOf('chatAbort')).toEqual([[request.requestId]])
  expect([practice.disk.size, page.getStoreState().convs, page.getStoreState().currentId]).toEqual([0, [], null])
})

test('a reload takes up a running answer: nothing is lost, nothing comes twice', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  const { requestId, target } = request
  tell(request, text('one '))
  // Lets "one " reach the disk. The next page therefore finds text that the live log contains as
  // well, and has to replace it instead of adding to it.
  await pass(1500)
  const unread = [{ id: 's', text: 'four' }]
  // `seq` is the number of the last event that the log includes. Of the two events told during the
  // reading, number 7 is thus already in "one two " and must be skipped, while number 8 is new.
  // Taking both would give "one two two three"; dropping both would lose "three".
  practice.live = [{ requestId, target, events: [text('one two ')], seq: 7, ended: false, unread }]
  // While the page still reads the conversation, the answer goes on.
  practice.whileReading = () => {
    practice.main.tell('onChatEvent', { requestId, seq: 7, ...text('two ') } as ChatEvent)
    practice.main.tell('onChatEvent', { requestId, seq: 8, ...text('three') } as ChatEvent)
  }
  await loadPage()
  practice.main.tell('onChatEvent', { requestId, seq: 9, ...done } as ChatEvent)
  await pass()
  // What the turn had not read by its end goes out as the user's next message, and a new answer to
  // it begins. These words came from the main process, since the queue of the old page went with
  // it.
  expect(stored(convId)).toEqual(['hi', 'done: one two three', 'four', 'streaming: '])
})

test('a reload follows an answer that was taken up again, not the try that had failed before', async () => {
  const failure = { type: 'error', kind: 'network', message: 'offline', detail: '' } as const
  const page = await loadPage()
  const { request, convId } = await ask(page, 'long task')
  const { requestId, target } = request
  // `said` marks that what was written before the failure counts as said. That is why "half" is
  // still there at the end, in front of the mark of the resumption and the new text.
  const task = { requestId, target, step: 2, updatedAt: 0, ask: '', resumed: 0, left: 'failure', said: true }
  practice.main.answers.tasksResumable = () => [task]
  tell(request, text('half'), failure)
  await pass()
  await page.resumeTask(target as ReplyTarget)
  await pass(1500)
  const next = requests().at(-1) as ChatRequest
  // Both entries have the same target, since the second try writes on in the same variant of the
  // answer. The page has to choose by `ended`, not by the place in the list. Following the first
  // would end the answer with the old failure and leave the running request without a listener.
  practice.live = [
    { requestId, target, events: [text('half'), failure], seq: 2, ended: true },
    { requestId: next.requestId, target, events: [text('more')], seq: 1, ended: false },
  ]
  const reloaded = await loadPage()
  await pass()
  expect(reloaded.getStoreState().streaming).toEqual({ [convId]: next.requestId })
  practice.main.tell('onChatEvent', { requestId: next.requestId, seq: 2, ...done } as ChatEvent)
  await pass()
  expect(stored(convId)).toEqual(['long task', 'done: half|resume|more'])
})

test('an answer that ended during a reload is followed by what the user had still said into it', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  const { requestId, target } = request
  const unread = [{ id: 's', text: 'in blue' }]
  practice.live = [{ requestId, target, events: [text('Hello.'), done], seq: 2, ended: true, unread }]
  const task = { requestId, target, step: 0, updatedAt: 0, ask: '', resumed: 0, unread: 'in blue' }
  // The unread words now have two sources, the live log and the resumable task. The arrow function
  // also returns the assigned value, which nobody uses here; what counts is that the task is on
  // offer before the page has read the conversation.
  practice.whileReading = () => (practice.main.answers.tasksResumable = () => [task]) // until the end is written
  const page = await loadPage()
  await pass()
  expect(stored(convId)).toEqual(['hi', 'done: Hello.', 'in blue', 'streaming: '])
  tell(requests().at(-1) as ChatRequest, done)
  await page.sendMessage('and round', [], convId)
  expect(page.getStoreState().composerFills).toEqual([]) // it has been sent
  // The live log still lists "in blue" as unread, although the message has long been sent. The
  // last check makes sure that this page recognises it and doesn't send it a second time.
  await loadPage() // the log is still there
  await pass()
  expect(stored(convId)?.filter(message => message === 'in blue')).toHaveLength(1)
})

test('what the user says while the page still looks whether an answer has ended comes back to the message box', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  const { requestId, target } = request
  tell(request, text('Hello.'), done)
  practice.live = [{ requestId, target, events: [text('Hello.'), done], seq: 2, ended: true }]
  const page = await loadPage()
  const { reattachLiveRequests } = await import('./events/reattach')
  // Not awaited, because the test has to act in the middle of it. While the page is looking, the
  // conversation counts as streaming, and that is what `steerTask` goes by when it decides whether
  // there is a turn to speak into.
  const looked = reattachLiveRequests()
  // Gives way to waiting promises one turn at a time and stops at the first moment at which the
  // conversation is streaming. Letting time pass instead could skip the whole interval.
  while (!page.getStoreState().streaming[convId]) await null
  expect(page.steerTask('in blue', convId)).toBe(true)
  await looked
  // No turn reads these words, as the log had already ended. They have to land in the message box,
  // because `steerTask` has returned true and its caller takes them as delivered.
  expect(page.getStoreState()).toMatchObject({ streaming: {}, steerQueue: {}, composerFills: [{ text: 'in blue' }] })
})

test('thinking, steps and agents have taken as long after a reload as they did', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  const { requestId, target } = request
  const inAgent = (event: TurnEvent): TurnEvent => ({ type: 'agent', id: 'agent', rid: 'nested', event })
  // The times are those at which things happened, far apart so that no two can be confused. During
  // the replay all events arrive practically at once, so taking the clock of the page would make
  // each duration about zero.
  const events: [at: number, event: TurnEvent][] = [
    [1000, { type: 'reasoning', delta: 'Hm.' }],
    [4000, { type: 'tool_start', id: 'agent', name: 'agent', args: '{}' }],
    [5000, inAgent({ type: 'tool_start', id: 'step', name: 'read_file', args: '{}' })],
    [8000, inAgent({ type: 'tool_end', id: 'step', ok: true, meta: { kind: 'other' } })],
    [17_000, inAgent(done)],
    [18_000, { type: 'tool_end', id: 'agent', ok: true, meta: { kind: 'other' } }],
    [19_000, done],
  ]
  // Every event carries its own time into the page. The thinking starts at 1000 and ends at 4000,
  // when the next part begins. The agent's card spans 4000 to 18,000, whereas the run inside it
  // spans 5000, its first event, to 17,000, its own end.
  practice.live = [{ requestId, target, events: events.map(([at, event]) => ({ ...event, at })), seq: 7, ended: true }]
  const page = await loadPage()
  await pass()
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  expect(answer.variants[0]).toMatchObject({
    finishedAt: 19_000,
    parts: [
      { startedAt: 1000, endedAt: 4000 },
      {
        ...{ startedAt: 4000, endedAt: 18_000 },
        sub: { createdAt: 5000, finishedAt: 17_000, parts: [{ startedAt: 5000, endedAt: 8000 }] },
      },
    ],
  })
})

test('what agents in the background did during a reload is on their cards, and their news is taken up', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  const { requestId, target } = request
  const inAgent = (id: string, event: TurnEvent): TurnEvent => ({ type: 'agent', id, rid: id, event })
  const started = ['asks', 'ends'].flatMap((id): TurnEvent[] => [
    { type: 'tool_start', id, name: 'agent', args: '{}' },
    inAgent(id, text('On it.')),
  ])
  // The turn itself is done, but neither agent has ended. Their events go on under the same
  // request, which is why the log below is marked as ended and still has more after `done`.
  tell(request, ...started, done)
  await pass()
  const missed = [
    inAgent('asks', { type: 'tool_start', id: 'call', name: 'delete_file', args: '{}' }),
    inAgent('asks', { type: 'tool_wait', id: 'call', approval: { risk: 'delete', title: 'Delete it' } }),
  ]
  // The log repeats what the first page had already stored and adds what that page never saw.
  // Replaying it must leave "On it." on the card of the first agent once, followed by the call
  // that now waits.
  practice.live = [{ requestId, target, events: [...started, done, ...missed], seq: 0, ended: true }]
  practice.whileReading = () => {
    practice.main.answers.agentsNotes = () => [{ kind: 'result', agent: 'ends', label: 'Ends', text: 'On it.' }]
    // The end of the second agent is in no log. It arrives live while the page still reads the
    // conversation, so it has to be kept until the card it belongs to is there.
    tellLate(request, inAgent('ends', done))
  }
  const page = await loadPage()
  await pass()
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  expect(answer.variants[0]?.parts).toMatchObject([
    { sub: { parts: [{ text: 'On it.' }, { status: 'waiting' }] } },
    { sub: { status: 'done' } },
  ])
  expect(practice.main.callsOf('notify').flat()).toMatchObject([{ body: 'Delete it' }])
  // The one request since the reload is the one that takes up the news. The question of the
  // waiting agent starts none, as that needs the user.
  expect(requests()).toMatchObject([{ ask: expect.stringContaining('news from your background tasks') }])
})

test('news from background work waits while the conversation has a model that makes pictures', async () => {
  const page = await loadPage()
  // Nothing but its id tells that the second model makes pictures; neither entry has `caps`.
  const models = ['model-a', 'gpt-image-1'].map(id => ({ id, enabled: true, vision: false }))
  page.updateSettings(settings => ({ ...settings, providers: [{ ...provider, models }] }))
  const { request, convId } = await ask(page, 'hi')
  tell(request, done)
  practice.main.answers.agentsNotes = () => [{ kind: 'result', agent: 'a', label: 'Agent', text: 'Tidy.' }]
  // The same news is announced twice. With the picture model chosen, the first announcement must
  // start nothing and use nothing up, so that the second one still finds the news after the model
  // has changed.
  for (const model of ['gpt-image-1', 'model-a']) {
    page.chooseModel({ providerId: 'service', model })
    practice.main.tell('onAgentsWake', convId)
    await pass()
  }
  // The first entry is the question "hi" itself, so only one request came from the two
  // announcements.
  expect(requests().map(({ model }) => model)).toEqual(['model-a', 'model-a'])
})

test('the user hears of agents that ended with the program, and lets their assistant go on', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  tell(request, done)
  // Another chat is in front, so that the toast has to open the right conversation before anything
  // is sent there.
  page.newChat()
  practice.main.answers.agentsCutOff = () => [convId]
  await page.tellOfCutOffWork()
  // Telling the user must not start a turn. The second request comes only with the toast's action.
  expect(requests()).toHaveLength(1)
  page.getStoreState().toasts.at(-1)?.action?.run()
  await pass()
  expect(page.getStoreState().currentId).toBe(convId)
  expect(requests()[1]).toMatchObject({ convId, ask: 'Go on' })
})

test('an answer that nobody writes any more is shown as cut short', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  tell(
    request,
    { type: 'tool_start', id: 'build', name: 'run_command', args: '{}' },
    { type: 'tool_output', id: 'build', text: 'half' },
  )
  // The unfinished command has to be on the disk before the reload. No live answer is set up for
  // the new page, which is how it learns that nobody is writing this one any more.
  await pass(1500)
  const page = await loadPage()
  await page.openConversation(convId)
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  // The output received so far is kept beside the word "Stopped". The card of the call has the
  // status error, as it has no result, while the answer as a whole is stopped and not failed.
  const parts = [{ status: 'error', meta: { kind: 'cmd', output: 'half', error: 'Stopped' } }] // it has not failed
  expect(answer.variants).toMatchObject([{ status: 'stopped', interrupted: true, parts }])
})

test('a conversation is named after its first complete answer, also when others came before', async () => {
  practice.settings = { ...practice.settings, autoTitle: true }
  const page = await loadPage()
  practice.main.answers.chatComplete = () => 'Three days in Oslo'
  const { request, convId } = await ask(page, 'A trip to Oslo')
  tell(request, { type: 'error', kind: 'network', message: 'offline', detail: '' })
  // The first answer has failed, so "Again, please" gets the first complete one and the title with
  // it. "Thanks" gets a second complete answer and must not lead to another title: `chatComplete`
  // is called once in all.
  for (const words of ['Again, please', 'Thanks']) {
    await page.sendMessage(words)
    await pass()
    tell(requests().at(-1) ?? request, text('Day 1 …'), done)
    await pass()
  }
  expect(practice.disk.get(convId)?.title).toBe('Three days in Oslo')
  expect(practice.main.callsOf('chatComplete')).toHaveLength(1)
  // The title is made from all that the user has written up to then, including the question whose
  // answer failed. The double backslash is needed because JSON writes a line break as a backslash
  // and an n.
  expect(JSON.stringify(practice.main.callsOf('chatComplete'))).toContain('A trip to Oslo\\nAgain, please')
})

test('what was said into a turn too late goes out next, or back when the turn failed', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'build it')
  page.steerTask('in blue')
  page.steerTask('and fast')
  tell(request, done)
  await pass()
  // Both remarks go out as one message, separated by an empty line, and get one answer. Sent
  // singly, the second would have to wait for the answer to the first.
  expect(stored(convId)).toEqual(['build it', 'done: ', 'in blue\n\nand fast', 'streaming: '])
  page.steerTask('once more')
  const [, next] = requests()
  if (next) tell(next, { type: 'error', kind: 'network', message: 'offline', detail: '' })
  // After a failure nothing is sent on by itself, since the next request might fail as well.
  // `replace: false` adds the words to what the user may be typing instead of overwriting it.
  expect(page.getStoreState().composerFills.at(-1)).toMatchObject({ convId, text: 'once more', replace: false })
  // The entry of the conversation has to go altogether. An empty list under its id, such as
  // `dropSteerItem` leaves behind, would not equal an empty object.
  expect(page.getStoreState().steerQueue).toEqual({})
})

test('the running turn also gets what was said while it was still prepared', async () => {
  const page = await loadPage()
  await page.sendMessage('build it')
  // There is no wait after `sendMessage`, so the main process does not know the request yet, while
  // the page already counts it as running. The words are therefore queued and sent too early.
  page.steerTask('in blue')
  await pass()
  const asked = practice.main.asked.mock.calls.map(([method]) => method)
  // The last `chatSteer` is compared with the first `chatStart`, because an earlier attempt may
  // have been refused. What matters is that `sendWaitingSteers` sends the queue again once the
  // turn is known.
  expect(asked.lastIndexOf('chatSteer')).toBeGreaterThan(asked.indexOf('chatStart'))
})

test('what was to change a video that is made comes back: as an order of its own it would be paid for', async () => {
  const models = [{ id: 'sora-2', enabled: true, vision: false }]
  practice.settings = { ...practice.settings, providers: [{ ...provider, models }] }
  const page = await loadPage()
  const { request, convId } = await ask(page, 'a cat on a beach')
  page.steerTask('at sunset')
  tell(request, done)
  await pass()
  // The turn has ended well, and with a text model "at sunset" would now go out as the next
  // message. Here the list must end with the finished video.
  expect(stored(convId)).toEqual(['a cat on a beach', 'done: '])
  expect(page.getStoreState().composerFills.at(-1)).toMatchObject({ convId, text: 'at sunset' })
})

test('words that are taken back stand either in the message box or in the answer', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'build it')
  const withdraw = async (text: string, whatHappens: (id: string) => void) => {
    page.steerTask(text)
    const { id = '' } = page.getStoreState().steerQueue[convId]?.at(-1) ?? {}
    // The answer of the main process is used to make something happen just while `withdrawSteer`
    // is waiting for it. The value returned plays no part: `withdrawSteer` decides by whether the
    // words stand in the answer.
    practice.main.answers.chatUnsteer = () => {
      whatHappens(id)
      return false
    }
    await page.withdrawSteer(id)
    return page.getStoreState().composerFills.at(-1)?.text
  }
  // The turn reads the words at the last moment, so they are already part of the answer. Filling
  // the message box as well would have the user say them twice, hence no fill at all.
  expect(await withdraw('in red', id => tell(request, { type: 'steer', id, text: 'in red' }))).toBeUndefined()
  // Here the turn ends during the wait. The item was taken out of the queue before the main
  // process was asked; otherwise the turn's end would send "in blue" as a new message while it
  // also returned to the message box.
  expect(await withdraw('in blue', () => tell(request, done))).toBe('in blue')
  await pass()
  expect(stored(convId)).toEqual(['build it', 'done: in red'])
  expect(page.getStoreState().steerQueue).toEqual({})
})

test('prompts on timers wait for the conversation, and run one after the other', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  for (const id of ['a', 'cancelled', 'b']) comesDue({ id, convId, prompt: `run ${id}`, kind: 'cron' })
  await pass(1000)
  expect(requests()).toHaveLength(1)
  // Taken back while it waits in line. It has to leave the queue of the page as well, or it would
  // still run after "run a".
  await page.deleteCron(convId, 'cancelled')
  // The first entry is the request already at hand, the numbers are places in the list of
  // requests. Request 1 exists only once request 0 has ended, and request 2 only after that, so
  // each is looked up in its own round.
  for (const turn of [request, 1, 2]) {
    const running = typeof turn === 'number' ? requests()[turn] : turn
    if (running) tell(running, text('ok'), done)
    await pass(400)
  }
  expect(stored(convId)).toEqual(['hi', 'done: ok', 'run a', 'done: ok', 'run b', 'done: ok'])
})

test('a page that goes before the turn of a prompt has begun leaves it to the next page, where it stands once', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  tell(request, text('ok'), done)
  // The start of a turn is never confirmed from here on. The prompt stands in the stored chat by
  // then, but has to stay due, since the page can't know whether the turn has begun.
  practice.main.answers.chatStart = () => new Promise(() => {})
  comesDue({ id: 'a', convId, prompt: 'water', kind: 'reminder' })
  await pass(400)
  expect(stored(convId)).toEqual(['hi', 'done: ok', 'water', 'streaming: '])
  await loadPage()
  await pass(400)
  // The new page finds "water" on the disk and the same prompt still due. It must run it in the
  // place where it stands, not append it again. Afterwards one request has been made and nothing
  // is due any more.
  expect(stored(convId)).toEqual(['hi', 'done: ok', 'water', 'streaming: '])
  expect([requests().length, practice.due]).toEqual([1, []])
})

test('the turn of a prompt that is stopped while it is still prepared does not come again', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  comesDue({ id: 'a', convId, prompt: 'water', kind: 'reminder' })
  tell(request, text('ok'), done)
  // Time is started but not awaited, so that the loop below can catch the moment at which the turn
  // is marked as running and not yet sent.
  const passed = pass(400)
  while (!page.getStoreState().streaming[convId]) await null
  page.abortChat(convId)
  await passed
  await pass(1000)
  // The prompt counts as dealt with although its request may not have gone out. Were it still due,
  // the second of waiting above would have brought it back as a further message.
  expect(stored(convId)).toEqual(['hi', 'done: ok', 'water', 'stopped: '])
})

test('what was to come at its time is told on the desktop, and in the window while another chat is open', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'remind me')
  tell(request, done)
  // A pair of counts: notices on the desktop, toasts in the window. The chat in view adds to the
  // first alone, as the user sees the rest there.
  const told = () => [practice.main.callsOf('notify').length, page.getStoreState().toasts.length]
  const [before = 0] = told()
  const fire = (id: string, kind: ConversationCron['kind']) =>
    comesDue({ id, convId, prompt: 'Tell the user to drink water', title: 'Drink water', kind })

  fire('in view', 'reminder')
  await pass()
  expect(told()).toEqual([before + 1, 0])
  page.newChat()
  // The reminder before it is still being answered, so this one can't run yet. It is checked
  // without any wait, because a reminder must be told at its time and not when its turn comes.
  fire('busy', 'reminder')
  expect(practice.main.callsOf('notify').at(-1)).toMatchObject([{ title: 'Reminder', body: 'Drink water' }])
  expect(page.getStoreState().toasts).toMatchObject([{ text: 'Reminder: Drink water' }])
  await pass()
  const marked = () => page.getStoreState().convs.map(({ unseen }) => unseen)
  expect(marked()).toEqual([true])
  page.getStoreState().toasts[0]?.action?.run()
  await pass()
  // The toast's action opens the chat, which removes its mark and sends the toast away. It stays
  // in the list while it is leaving, so its presence alone doesn't mean that it can still be used.
  expect(page.getStoreState()).toMatchObject({ currentId: convId, toasts: [{ leaving: true }] })
  expect(marked()).toEqual([undefined])

  // What comes again and again is told with its answer.
  const other = await ask(page, 'look every hour')
  tell(other.request, done)
  comesDue({ id: 'hourly', convId: other.convId, prompt: 'Look', kind: 'cron' })
  await pass()
  const run = requests().at(-1)
  // What is due while its chat is busy is told at once. Nobody waits for the next round of a loop.
  comesDue({ id: 'daily', convId: other.convId, prompt: 'Tell the user to stand up', title: 'Stand up', kind: 'cron' })
  // Counted after "daily" was told and before the loop comes due. The unchanged count shows that
  // the loop adds nothing, and the last notice is still the one about standing up.
  const count = practice.main.callsOf('notify').length
  comesDue({ id: 'loop', convId: other.convId, prompt: 'Look again', kind: 'loop' })
  expect(practice.main.callsOf('notify')).toHaveLength(count)
  expect(practice.main.callsOf('notify').at(-1)).toMatchObject([{ body: 'Stand up' }])
  if (run) tell(run, text('It **[rains](https://lake.test)**.'), done)
  expect(practice.main.callsOf('notify').at(-1)).toEqual([
    expect.not.objectContaining({ hiddenOnly: expect.anything() }),
  ])
  // The notice shows the answer as plain text: the bold marks and the link's address are gone, its
  // words remain.
  expect(practice.main.callsOf('notify').at(-1)).toMatchObject([{ body: 'It rains.' }])
  await pass(400)
  // "daily" had to wait for the hourly run and has its turn now, ahead of the loop that came due
  // after it. Its title in the notice of the failure shows that it is this request that fails.
  const failing = requests().at(-1)
  if (failing) tell(failing, { type: 'error', kind: 'network', message: 'no network', detail: '' })
  expect(practice.main.callsOf('notify').at(-1)).toMatchObject([{ body: "Couldn't finish “Stand up”: no network" }])
})

test('who is only picked in a private chat hears of it from the user alone: timers, news and a restart ask who knew it', async () => {
  const online = { ...provider, id: 'online', name: 'Online', baseURL: 'https://models.test/v1' }
  practice.settings = { ...practice.settings, providers: [provider, online] }
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  // Said before the other provider is picked, so it was meant for the one that was answering. It
  // goes out after the end of the turn, when the choice has already changed, and must still go to
  // the first provider.
  page.steerTask('and there')
  page.chooseModel({ providerId: 'online', model: request.model })
  tell(request, text('From here.'), done)
  await pass(400)
  const asked = () => requests().at(-1) as ChatRequest
  // One entry for each step, in this order: the remark that came too late, the prompt on a timer,
  // the resumption after a restart, the user's own message, and the timer after the service has
  // gone. The first three stay with the old provider, because picking another sends it nothing;
  // only the user's message does.
  const providersAsked: (string | undefined)[] = []
  const note = async () => {
    await pass(400)
    providersAsked.push(asked().providerId)
  }
  await note()
  tell(asked(), text('There.'), done)
  await pass(400)
  comesDue({ id: 'a', convId, prompt: 'water', kind: 'cron' })
  await note()
  const { requestId, target } = asked()
  tell(asked(), text('half'))
  await pass(1500)
  await loadPage()
  practice.main.answers.tasksResumable = () => [
    { requestId, target, step: 2, updatedAt: Date.now(), ask: '', resumed: 0, said: true },
  ]
  await (await import('./resume')).resumeInterruptedTasks()
  await note()
  expect(asked().resume).toBe(requestId)
  tell(asked(), done)
  await pass(1500)
  const next = await loadPage()
  await next.openConversation(convId)
  await next.sendMessage('And now you', [], convId)
  await note()
  tell(asked(), text('Yes.'), done)
  await pass(1500)
  // Its service goes, and the user has picked another in its place.
  const models = [{ id: 'model-n', enabled: true, vision: false }]
  // The service that the user had last written to no longer exists, so asking it again is
  // impossible. As it was an online one too, the prompt may go to the one picked in its place.
  practice.settings = { ...practice.settings, providers: [provider, { ...online, id: 'next', name: 'Next', models }] }
  const later = await loadPage()
  await later.openConversation(convId)
  later.chooseModel({ providerId: 'next', model: 'model-n' })
  comesDue({ id: 'b', convId, prompt: 'water', kind: 'cron' })
  await note()
  expect(providersAsked).toEqual([provider.id, provider.id, provider.id, 'online', 'next'])
})

test('neither a prompt on a timer nor a scheduled task goes from this computer to an online service', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  tell(request, text('From here.'), done)
  await pass(1500)
  const online = { ...provider, id: 'online', name: 'Online', baseURL: 'https://models.test/v1' }
  practice.settings = { ...practice.settings, providers: [{ ...provider, enabled: false }, online] }
  await loadPage()
  const [model = ''] = provider.models.map(({ id }) => id)
  const runWith = (ref: ModelRef) => {
    // `ref` decides the outcome. The first provider is switched off and the second is unknown
    // together with its model, so in neither case is it certain that the user meant an online
    // service for the task.
    const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', model: ref } as ScheduledTask
    practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  }
  const starts = [
    () => comesDue({ id: 'a', convId, prompt: 'water', kind: 'cron' }),
    () => runWith({ providerId: provider.id, model }),
    () => runWith({ providerId: 'gone', model: 'gone' }),
  ]
  for (const start of starts) {
    start()
    await pass()
    const told = practice.main.callsOf('notify')
    expect(told.at(-1)).toMatchObject([{ body: expect.stringContaining('nothing was sent') }])
  }
  // Checked after all three attempts: a notice that nothing was sent would be worth little if a
  // request had gone out beside it.
  expect(requests()).toEqual([])
  // The provider's id is unknown here too, but the online service has a model of this very name.
  // That is enough to take it as the same service set up again, so the task runs there.
  runWith({ providerId: 'before it was set up anew', model })
  await pass()
  expect(requests()).toMatchObject([{ providerId: 'online' }])
})

const painter = { id: 'a-picture-model', enabled: true, vision: false, caps: { image: true } }
/**
 * The picture model is both the first in the list and the default, so a careless fallback of
 * either kind would land on it. `more` is spread last and can replace the providers.
 */
const paints = (more: Partial<Settings> = {}): Settings => ({
  ...practice.settings,
  providers: [{ ...provider, models: [painter, ...provider.models] }],
  defaultModel: { providerId: provider.id, model: painter.id },
  ...more,
})

test('a scheduled task goes to a model that makes pictures only where the user gave it that one', async () => {
  practice.settings = paints()
  await loadPage()
  const online = { ...provider, baseURL: 'https://models.test/v1' }
  // With `more` the page is loaded again under new settings, which also empties the list of
  // requests. An undefined result after that means that this run has sent nothing.
  const ranOn = async (model: string | null, more?: Partial<Settings>) => {
    if (more) practice.settings = paints(more)
    if (more) await loadPage()
    const ref = model && { providerId: provider.id, model }
    const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', model: ref, history: [] as unknown } as ScheduledTask
    practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
    await pass()
    return requests().at(-1)?.model
  }
  // Without a model of its own the task passes over the default, because that makes pictures.
  // Named in the task, the same model is used.
  expect([await ranOn(null), await ranOn(painter.id)]).toEqual(['model-a', painter.id])
  // The task's model is gone, but its provider still exists and is online, so another of its
  // models that writes text takes over.
  expect(await ranOn('gone', { providers: [{ ...online, models: [painter, ...provider.models] }] })).toBe('model-a')
  const keyless = { ...online, baseURL: 'https://keys.test/v1', preset: 'openai', models: [painter] }
  const others = { ...online, id: 'online' }
  expect(await ranOn(null, { providers: [keyless, others] })).toBe('model-a')
  // The provider on this computer has nothing but the picture model, and the only text model is
  // online. The run fails rather than going there, whereas in the case before both services were
  // online and the change was allowed.
  expect(await ranOn(null, { providers: [{ ...provider, models: [painter] }, others] })).toBeUndefined()
  expect(practice.main.callsOf('scheduleRan')).toMatchObject([[{ status: 'failed' }]])
})

test('the list and the notices tell how the last answer of a run ended, until the user writes in its chat', async () => {
  const page = await loadPage()
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up' } as ScheduledTask
  const last = () => requests().at(-1) as ChatRequest
  // A function, since the chat of the run has no id before the run has started. It looks up the
  // last request each time it is called.
  practice.main.answers.scheduleList = () => [
    { ...task, history: [{ at: 1, due: 1, status: 'failed', convId: last().convId }] },
  ]
  practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  const { convId = '', target } = last()
  await page.openConversation(convId)
  // Each of these ends one answer, and the answer is then asked for again. An answer that was cut,
  // one that reached its limit of steps and one that lacked something all end with `done` too, so
  // `done` alone doesn't mean that the task is finished.
  const ends: TurnEvent[][] = [
    [{ type: 'error', kind: 'server', message: 'Down', detail: '' }],
    [{ type: 'notice', message: 'Too long', cut: true }, done],
    [{ type: 'capped', steps: 60 }, done],
    [{ type: 'notice', message: 'No such folder', unmet: true }, done],
    [{ type: 'done', awaits: true }], // its workflow goes on
    [done],
  ]
  for (const end of ends) {
    tell(last(), ...end)
    await pass()
    page.regenerateReply(target?.msgId ?? '')
    await pass()
  }
  tell(last(), done)
  await page.sendMessage('Thanks', [], convId)
  tell(last(), done)
  await pass()
  const told = practice.main.callsOf('scheduleRan').flat() as { status: string }[]
  // The start gives the first "running", the six ends give the next six, and the answer ended
  // after the loop gives the last "done". The answer to "Thanks" adds nothing: from then on it is
  // the user's chat and no longer the run.
  const statuses = ['running', 'failed', 'stopped', 'stopped', 'stopped', 'running', 'done', 'done']
  expect(told.map(({ status }) => status)).toEqual(statuses)
  const titles = practice.main.callsOf('notify').map(([note]) => (note as { title: string }).title.split(' · ')[0])
  const unfinished = ['Not finished', 'Not finished', 'Not finished', 'Still at work']
  // One more than the statuses: the answer to "Thanks" is still told on the desktop. The titles
  // are cut at the first separator, which leaves out the name of the task and the date.
  expect(titles).toEqual(['Scheduled task started', 'Something went wrong', ...unfinished, 'Done', 'Done', 'Done'])
})

test('a scheduled task also runs where the chat of its last run can no longer be read', async () => {
  practice.settings = paints()
  await loadPage()
  // The history names a chat of an earlier run, and reading it fails with an exception, not just
  // with an empty answer. The new run must go ahead, and still avoid the picture model that is the
  // default here.
  practice.main.answers.getConv = () => {
    throw new Error('EIO: i/o error, read')
  }
  const history = [{ at: 0, due: 0, status: 'done', convId: 'last' }]
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', history } as ScheduledTask
  practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  expect(requests()).toMatchObject([{ model: 'model-a' }])
})

test('a chat with a model that makes pictures tells what is due, also while it is open, and repeats its own loop', async () => {
  practice.settings = paints()
  const page = await loadPage()
  // The loop that the chat itself has set up gets the id "own". By that id it can be told from
  // other prompts that come due here.
  practice.main.answers.cronLoop = () => ({ prompt: 'a cat', id: 'own', label: '5m', nextAt: 1 })
  const { request, convId } = await ask(page, '/loop 5m a cat')
  tell(request, text('ok'), done)
  await pass(400)
  const told = () => page.getStoreState().toasts.filter(({ kind }) => kind === 'info')
  comesDue({ id: 'a', convId, prompt: 'water', kind: 'reminder' })
  comesDue({ id: 'b', convId, prompt: 'Look at the mail', kind: 'cron' })
  await pass(400)
  // In a chat with a text model the open chat itself would show what is due, so no toast is
  // needed. Here neither prompt gets an answer, and without the toasts the user would not learn of
  // them. Both then count as done: one request so far, nothing due.
  expect(told()).toMatchObject([{ text: 'Reminder: water' }, { text: expect.stringContaining('Look at the mail') }])
  expect([requests().length, practice.due]).toEqual([1, []])
  comesDue({ id: 'own', convId, prompt: 'a cat', kind: 'loop', recurring: true })
  await pass(400)
  // The loop was started by the user for just this model, so each round may make a picture.
  expect(requests()).toHaveLength(2)
})

test('a prompt on a timer also comes after a turn that failed and gave unread words back', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'hi')
  page.steerTask('faster')
  comesDue({ id: 'a', convId, prompt: 'water', kind: 'reminder' })
  tell(request, { type: 'error', kind: 'network', message: 'offline', detail: '' })
  await pass(400)
  // "faster" went back to the message box and left no message of its own. The reminder must start
  // all the same, although the turn before it has failed and had words waiting.
  expect(stored(convId)).toEqual(['hi', 'error: ', 'water', 'streaming: '])
})

test('prompts on timers and scheduled tasks that find no model say so, each of them', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  tell(request, text('ok'), done)
  await pass(2000)
  practice.settings = { ...practice.settings, providers: [] }
  const page = await loadPage()
  for (const id of ['a', 'b']) comesDue({ id, convId, prompt: `water\n${id}`, kind: 'cron' })
  await pass(100)
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up' } as ScheduledTask
  practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  // Three separate toasts, though the reason is the same each time. The line break in the prompt
  // has become a space: the text must read "water a", and the dot in the pattern would not match
  // across lines.
  expect(page.getStoreState().toasts).toMatchObject([
    { kind: 'error', text: expect.stringMatching(/water a.*No models/) },
    { kind: 'error', text: expect.stringContaining('water b') },
    { kind: 'error', text: expect.stringMatching(/Daily.*No models/) },
  ])
  const why = expect.stringContaining('No models')
  expect(practice.main.callsOf('scheduleRan')).toEqual([[{ taskId: 'task', at: 1, status: 'failed', why }]])
})

test('a sub-agent goes on in the background: its card, also where it is not shown, and the questions on it', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'research')
  const agent = (event: TurnEvent): TurnEvent => ({ type: 'agent', id: 'call', rid: 'run-1', event })
  tell(request, { type: 'tool_start', id: 'call', name: 'agent', args: '{}' }, agent(text('looking')), done)
  const late = agent({ type: 'tool_start', id: 'inner', name: 'delete_file', args: '{}' })
  const approval: ApprovalRequest = { risk: 'delete', title: 'Delete?' }
  // The turn is over, so these events belong to the agent alone. The question has to appear on the
  // card inside the finished answer and also be told on the desktop.
  tellLate(request, late, agent({ type: 'tool_wait', id: 'inner', approval }))
  await pass()
  expect(practice.main.callsOf('notify').flat()).toContainEqual(expect.objectContaining({ body: 'Delete?', convId }))
  page.answerApproval(approval, 'deny')
  // The decision goes to the agent's own run, "run-1", together with the id of the inner call. The
  // id of the conversation's request would reach a turn that has ended.
  expect(practice.main.callsOf('approveTool')).toEqual([['run-1', 'inner', 'deny', undefined]])
  const { id = '' } = page.getStoreState().cache[convId]?.messages[0] ?? {}
  // Puts a new version of the question in front, so the answer with the agent's card is no longer
  // among the messages shown. "found" then arrives for a card that has to be looked up in the
  // version set aside.
  page.editAndResend(id, 'research more')
  await pass()
  tellLate(request, agent(text('found')))
  await pass(10)
  for (const next of requests().slice(-1)) tell(next, done)
  page.switchVersion(id, 0)
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  // The empty object stands for the agent's first text. "found" has become a part of its own after
  // the denied call, and was not joined to the text before it.
  const parts = [{}, { status: 'denied' }, { text: 'found' }]
  expect(answer.variants[0]).toMatchObject({ parts: [{ sub: { parts } }] })
})

const waiting = (id: string, approval: ApprovalRequest): ToolPart => ({
  ...{ type: 'tool', name: 'run_command', args: '{}', startedAt: 0 },
  ...{ id, status: 'waiting', approval },
})

test('an answer goes to the very call that its card shows, whatever else waits under the same id', async () => {
  const page = await loadPage()
  // Three commands, all asked under the call id "run:0". Going by the id alone, a yes to the
  // harmless "ls" could start "rm".
  const [harmless, other, live] = ['ls', 'pwd', 'rm'].map(detail => ({ risk: 'command', title: '', detail }) as const)
  for (const approval of [other, live]) {
    const { request } = await ask(page, 'go')
    tell(request, { type: 'tool_start', id: 'run:0', name: 'run_command', args: '{}' })
    tell(request, { type: 'tool_wait', id: 'run:0', approval: approval as ApprovalRequest })
  }
  const { currentId, cache } = page.getStoreState()
  const conversation = cache[currentId ?? ''] as Conversation
  const [variant] = (conversation.messages[1] as AnswerMessage).variants as [MessageVariant]
  // From here on `stored` is this variant and hides the function of the same name from the
  // fixture. The variant is done although its call is marked as waiting, so no request listens for
  // an answer to it.
  const stored = { ...variant, id: 'stored', status: 'done' as const, parts: [waiting('run:0', harmless as never)] }
  const old = { ...conversation.messages[1], id: 'old', variants: [stored] } as AnswerMessage
  const messages = [old, ...conversation.messages]
  page.setStoreState(() => ({ cache: { ...cache, [conversation.id]: { ...conversation, messages } } }))
  // Neither may reach the main process from here: the first belongs to an answer that has ended,
  // the second to the other conversation, which is not open.
  for (const approval of [harmless, other]) page.answerApproval(approval as ApprovalRequest, 'allow')
  expect(practice.main.callsOf('approveTool')).toEqual([])
  page.answerApproval(live as ApprovalRequest, 'allow')
  expect(practice.main.callsOf('approveTool')).toEqual([[requests()[1]?.requestId, 'run:0', 'allow', undefined]])
})

test('a stored question waits only while the main process asks it, and in its words', async () => {
  const { request, convId } = await ask(await loadPage(), 'hi')
  tell(request, text('ok'), done)
  await pass(2000)
  const conversation = practice.disk.get(convId) as Conversation
  const [variant] = (conversation.messages[1] as AnswerMessage).variants as [MessageVariant]
  const ls: ApprovalRequest = { risk: 'command', title: '', detail: 'ls' }
  // The inner run reuses the call id "a" of the outer answer, so only the pair of run and call can
  // name a question.
  const run = { ...variant, rid: 'run', status: 'streaming' as const, parts: [waiting('a', ls), waiting('b', ls)] }
  // Changed in place: `variant` is part of the conversation that the practice disk holds, so the
  // next page reads these parts without a save.
  variant.parts = [waiting('a', ls), { ...waiting('agent', ls), status: 'done', sub: run }]

  const page = await loadPage()
  const approval: ApprovalRequest = { risk: 'command', title: '', detail: 'touch owned' }
  practice.main.answers.openQuestions = (id: string) =>
    id === convId ? [{ requestId: 'run', callId: 'a', approval }] : []
  practice.main.answers.agentsList = () => [{ id: 'x', status: 'running', path: ['agent'] }]
  await page.openConversation(convId)
  const shown = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  // The main process asks just one question, "a" of the run "run". The outer "a" and the inner "b"
  // are therefore denied, as nobody would hear an answer. The one that remains shows "touch owned"
  // in place of the stored "ls", so the user decides about what would really run.
  expect(shown.variants[0]?.parts).toMatchObject([
    { status: 'denied' },
    { sub: { parts: [{ status: 'waiting', approval }, { status: 'denied' }] } },
  ])
})

test('a request to act in the browser is told on the desktop; that the user has taken it over is not', async () => {
  const { request } = await ask(await loadPage(), 'sign in')
  // Only the last of the three needs the user. In the other two `held` is true, so the user has
  // the browser already, and a text in `ask` makes no difference to that.
  for (const facts of [{ held: true }, { held: true, ask: 'Sign in' }, { held: false, ask: 'Sign in' }]) {
    const meta: BrowserToolMeta = { kind: 'browser', action: 'ask_user', ...facts }
    tell(request, { type: 'tool_meta', id: 'call', meta })
  }
  expect(practice.main.callsOf('notify').flat()).toMatchObject([{ body: 'Sign in' }])
})

test('what a scheduled task has brought is told in the window too, and its chat stays marked, and incognito', async () => {
  const page = await loadPage()
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', noMemory: true } as ScheduledTask
  // The list of tasks is empty when the answer ends, so the toast and its title have to do with
  // what the run itself has brought along.
  practice.main.answers.scheduleList = () => []
  practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  for (const request of requests()) tell(request, text('All tidy.'), done)
  await pass()
  const { toasts, convs, cache } = page.getStoreState()
  expect([toasts, convs]).toMatchObject([[{ text: expect.stringMatching(/Daily.*All tidy/) }], [{ unseen: true }]])
  expect(Object.values(cache)).toMatchObject([{ noMemory: true }])
})

test('a run that was missed at midnight names that time', async () => {
  await loadPage()
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up' } as ScheduledTask
  // Written without a time zone, the date is read as local time, so the expected text holds
  // wherever the test runs. Midnight is the hour worth testing, since some formats write it as
  // 24:00:00 or leave it out.
  practice.main.tell('onScheduleRun', { task, at: 1, due: new Date('2025-03-15 00:00').getTime(), catchUp: true })
  await pass()
  const body = expect.stringContaining('3/15/2025, 00:00:00')
  expect(practice.main.callsOf('notify').flat()).toMatchObject([{ body }])
})

test('scheduled runs have the web, unless that is off and their model runs on this computer', async () => {
  const online = { ...provider, id: 'online', baseURL: 'https://models.test/v1' }
  const models = provider.models.map(one => ({ ...one, caps: { remote: true as const } }))
  // The same address as the first provider, but its models are marked as remote. The address alone
  // would take them for models on this computer.
  const throughOllama = { ...provider, id: 'through-ollama', models }
  practice.settings = { ...practice.settings, providers: [provider, online, throughOllama] }
  const page = await loadPage()
  const [model = ''] = provider.models.map(({ id }) => id)
  const run = async (providerId: string) => {
    const task = { id: 'task', name: 'News', prompt: 'Sum up the news', model: { providerId, model } } as ScheduledTask
    practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
    await pass()
    const { tools, messages } = requests().at(-1) ?? {}
    // The switch for the tools and the words about them must agree: a model told of a search that
    // it can't call would try it in vain.
    return [tools, JSON.stringify(messages).includes('You can call the web_search')]
  }
  expect(await run('online')).toEqual([true, true])
  expect(await run(throughOllama.id)).toEqual([true, true])
  expect(await run(provider.id)).toEqual([false, false])
  // The user's own switch counts for the local model too. Nothing else changes between the last
  // two runs.
  page.updateSettings(({ webSearch, ...others }) => ({ ...others, webSearch: { ...webSearch, enabled: true } }))
  expect(await run(provider.id)).toEqual([true, true])
})

test('a scheduled run asks for its folder also when that is no longer allowed, so that its answer tells', async () => {
  await loadPage()
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', folder: '/gone' } as ScheduledTask
  practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  expect(requests()).toMatchObject([{ folders: ['/gone'] }])
})

test('news of a scheduled run’s agents is taken up as its task allows, until the user has said something there', async () => {
  const page = await loadPage()
  const { answers, tell: tellPage } = practice.main
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', mode: 'ask' } as ScheduledTask
  tellPage('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  const convId = requests()[0]?.convId ?? ''
  answers.scheduleList = () => [{ ...task, history: [{ at: 1, convId, status: 'done' }] }]
  answers.agentsNotes = () => [{ kind: 'result', agent: 'a', label: 'Agent', text: 'Tidy.' }]
  const wake = () => tellPage('onAgentsWake', convId)
  // Each round first ends the running answer, then does the next thing, since news waits for a
  // busy chat. The user's message stands between two identical wake-ups, so only it can explain
  // why they are treated differently.
  for (const next of [wake, () => page.sendMessage('Thanks', [], convId), wake]) {
    for (const request of requests().slice(-1)) tell(request, done)
    await next()
    await pass()
  }
  // The first wake-up keeps the mode and the id of the task. The user's message carries neither,
  // and the second wake-up follows the user's message, not the run.
  expect(requests().map(({ wsMode, taskId }) => wsMode && `${wsMode} ${taskId}`)).toEqual([
    'ask task',
    'ask task',
    undefined,
    undefined,
  ])
  const told = page.getStoreState().toasts.map(({ text }) => text)
  // Two toasts for the two answers that belonged to the run. The end of the answer to "Thanks"
  // brings none.
  expect(told).toEqual(['Done · Daily · Jan 1: Done', "Done · Daily · Jan 1: Agent · There's a result"])
})

test.each([
  ['ask', 'full'],
  ['full', 'ask'],
] as const)('a prompt that a run in mode %s has put on a timer gains no rights beside mode %s', async (mode, usual) => {
  const page = await loadPage()
  page.updateSettings(settings => ({ ...settings, workspace: { ...settings.workspace, mode: usual } }))
  const task = { id: 'task', name: 'Daily', prompt: 'Tidy up', mode } as ScheduledTask
  practice.main.tell('onScheduleRun', { task, at: 1, due: 1 })
  await pass()
  const convId = requests()[0]?.convId ?? ''
  practice.main.answers.scheduleList = () => [{ ...task, history: [{ at: 1, convId, status: 'done' }] }]
  for (const request of requests()) tell(request, done)
  comesDue({ id: 'timer', convId, prompt: 'Go on', kind: 'reminder' })
  await pass()
  const settings = { workspace: { mode: usual } }
  // The prompt on the timer gets the narrower of both modes. A run in "ask" must not win "full" by
  // way of a timer, and one that was given "full" must not carry it into a chat whose usual mode
  // is "ask". The task's id is not passed on either.
  expect(requests().map(request => [modeOf({ request, settings }), request.taskId])).toEqual([
    [mode, 'task'],
    ['ask', undefined],
  ])
})

test('what limited work has put on a timer stays limited, also beside the user’s own words, after a restart and when it is answered again', async () => {
  const page = await loadPage()
  page.updateSettings(settings => ({ ...settings, workspace: { ...settings.workspace, mode: 'full' } }))
  await page.sendMessage('Thanks')
  const [{ convId = '' } = {}] = requests()
  for (const request of requests()) tell(request, done)
  // `wsMode` travels with the prompt itself, so the limit doesn't depend on finding out again who
  // set the timer.
  comesDue({ id: 'timer', convId, prompt: 'Go on', kind: 'reminder', wsMode: 'ask' })
  await pass()
  for (const request of requests().slice(-1)) tell(request, done)
  await page.sendMessage('Fine')
  for (const request of requests().slice(-1)) tell(request, done)
  // The two targets are picked before the loop, so the requests it adds are not answered again in
  // turn. They are the user's message and the prompt on the timer.
  for (const { target } of requests().slice(0, 2)) {
    page.regenerateReply(target?.msgId ?? '')
    await pass()
    for (const request of requests().slice(-1)) tell(request, done)
  }
  // In order: "Thanks", the timer, "Fine", then "Thanks" and the timer answered again. The limit
  // belongs to the one message: it neither spreads to the user's next words nor gets lost when
  // that answer is made anew.
  expect(requests().map(({ wsMode }) => wsMode)).toEqual([undefined, 'ask', undefined, undefined, 'ask'])
})

test('asked again without pictures, a model is shown none by its tools either', async () => {
  const models = [{ id: 'model-a', enabled: true, vision: true }]
  practice.settings = { ...practice.settings, providers: [{ ...provider, models }] }
  const page = await loadPage()
  const { request } = await ask(page, 'What is in photo.jpg?')
  tell(request, done)
  page.regenerateReply(request.target?.msgId ?? '', { noImages: true })
  await pass()
  // The model itself can see pictures, so the second request has to withhold `vision` in spite of
  // its settings. Leaving the pictures out of the messages alone would still let a tool deliver
  // one.
  expect(requests().map(({ vision }) => vision)).toEqual([true, undefined])
})

test('each question of a workflow is told on the desktop, once', async () => {
  await loadPage()
  // Each state lists all questions open at that time, not just new ones. "Write?" is in three of
  // them and "Run?" in two, but each is told when it first appears, in the second and the fourth
  // state.
  for (const titles of [[], ['Write?'], ['Write?'], ['Write?', 'Run?'], ['Run?']]) {
    const asks = titles.map(title => ({ rid: 'agent', callId: title, approval: { title } }))
    practice.main.tell('onWorkflowState', { id: 'run', convId: 'chat', asks } as WorkflowRunView)
  }
  expect(practice.main.callsOf('notify').flat()).toMatchObject([{ body: 'Write?', convId: 'chat' }, { body: 'Run?' }])
})

/** Later than whatever else is under way. */
async function slowly<Answer>(answer: Answer): Promise<Answer> {
  // Each round lets waiting promises move on by one step, and no timer is involved.
  for (let i = 0; i < 50; i++) await null
  return answer
}

test('an interrupted answer goes on where it stopped, but not again and again', async () => {
  const { request, convId } = await ask(await loadPage(), 'long task')
  const bg = { id: 'server', running: true }
  const meta = { kind: 'cmd', command: 'serve', cwd: '/', bg }
  tell(
    request,
    text('first half'),
    { type: 'tool_start', id: 'call', name: 'run_command', args: '{}' },
    { type: 'tool_end', id: 'call', ok: true, meta },
  )
  await pass(1500)
  const task = { requestId: request.requestId, target: request.target, step: 3, updatedAt: Date.now(), ask: '' }
  // The third value is the number of requests expected. A task that was already resumed once, one
  // that left off because it hung, and one whose model makes pictures are not started by
  // themselves; the plain case is.
  for (const [kept, caps, expected] of [
    [{ resumed: 1 }, {}, 0],
    [{ resumed: 0, left: 'hang' }, {}, 0],
    [{ resumed: 0 }, { image: true }, 0], // it would draw the task
    [{ resumed: 0 }, {}, 1],
  ] as const) {
    const models = [{ id: 'model-a', enabled: true, vision: false, caps }]
    practice.settings = { ...practice.settings, providers: [{ ...provider, models }] }
    const page = await loadPage()
    practice.main.answers.tasksResumable = () => [{ ...task, ...kept }]
    // In the case that does go on, the list of agents comes late. The resumption has to get along
    // with that.
    if (expected) practice.main.answers.agentsList = () => slowly([])
    await (await import('./resume')).resumeInterruptedTasks()
    await pass()
    expect(requests().map(({ resume }) => resume)).toEqual(Array(expected).fill(request.requestId))
    // What is not resumed by itself stays on offer to the user, so one entry remains; once
    // resumed, none does.
    expect(Object.keys(page.getStoreState().resumable)).toHaveLength(1 - expected)
  }
  expect(stored(convId)).toEqual(['long task', 'streaming: first half|tool|resume'])
  // The command in the background was stored as running. It did not outlive the restart, and its
  // card must say so, or the model and the user would count on a server that is gone.
  expect(JSON.stringify(practice.disk.get(convId))).toContain('"bg":{"id":"server","running":false,"stopped":true}')
})

test.each([
  [{ said: true }, 'first half|resume|more'],
  [{}, 'resume|more'], // the model writes it again
])(
  'an answer that failed after some work can go on from there, and one without any is just asked again (%o)',
  async (kept, left) => {
    const page = await loadPage()
    const failure = { type: 'error', kind: 'network', message: 'offline', detail: '' } as const
    const { request, convId } = await ask(page, 'long task')
    const { requestId, target } = request
    const task = { requestId, target, step: 2, updatedAt: 0, ask: '', resumed: 0, left: 'failure', ...kept }
    practice.main.answers.tasksResumable = () => [task]
    tell(request, text('first half'), failure)
    await pass()
    expect(practice.main.callsOf('tasksForget')).toEqual([])
    await page.resumeTask(request.target as ReplyTarget)
    await pass()
    expect(requests().at(-1)).toMatchObject({ resume: requestId, target })
    // The same for both rows: as long as the new request has written nothing, the old text stays,
    // since it would be all there is after another failure.
    expect(stored(convId)).toEqual(['long task', 'streaming: first half|resume']) // it may fail again

    const next = requests().at(-1) as ChatRequest
    tell(next, text('more'))
    await pass(1500)
    // With the first word of the new answer the rows part. If the half was `said`, the model goes
    // on behind it; if not, the model writes it anew, and keeping the old text would show it
    // twice.
    expect(stored(convId)).toEqual(['long task', `streaming: ${left}`])
    // A second failure, but with `step: 0` there is no finished work to go on from. Such a task is
    // forgotten and not offered, unlike the first, which had got to step 2.
    practice.main.answers.tasksResumable = () => [{ ...task, requestId: next.requestId, step: 0, left: undefined }]
    tell(next, failure)
    await pass()
    expect(practice.main.callsOf('tasksForget')).toEqual([[next.requestId]])
    expect(page.getStoreState().resumable).toEqual({})

    // The task looks as it would after a crash, with a recent time and no reason for its end. The
    // user had asked for one more try before it, not for endless ones.
    practice.main.answers.tasksResumable = () => [{ ...task, updatedAt: Date.now(), left: undefined }]
    await (await import('./resume')).resumeInterruptedTasks()
    await pass()
    expect(requests()).toHaveLength(2) // after a crash, nobody has asked to try again
  },
)

test.each([
  ['filter', 'tool|resume'], // no later question may bring it to the service again
  ['network', 'tool|first half|tool|resume'],
] as const)(
  'an answer that goes on after a failure (%s) shows of the failed request what it may',
  async (kind, left) => {
    const page = await loadPage()
    const { request, convId } = await ask(page, 'long task')
    const { requestId, target } = request
    practice.main.answers.tasksResumable = () => [
      { requestId, target, step: 2, updatedAt: 0, ask: '', resumed: 0, left: 'failure' },
    ]
    const write = (id: string) => ({ type: 'tool_start', id, name: 'write_file', args: '{}' }) as const
    // This call has ended and belongs to a step that is complete, so it stays in both rows. The
    // text and the second call after it are part of the request that failed.
    tell(request, write('1'), { type: 'tool_end', id: '1', ok: true, meta: { kind: 'other' } })
    tell(request, text('first half'), write('2'), { type: 'error', kind, message: 'refused', detail: '' })
    await pass()
    await page.resumeTask(target as ReplyTarget)
    await pass()
    // After a refusal by the filter the failed part goes at once: "tool|resume". After a network
    // failure it stays until new text comes, so the user doesn't lose sight of it for the time
    // being.
    expect(stored(convId)).toEqual(['long task', `streaming: ${left}`])
    tell(requests().at(-1) as ChatRequest, text('more'))
    await pass(1500)
    // Once the model writes, both rows are alike, as the part of the failed request is now written
    // anew.
    expect(stored(convId)).toEqual(['long task', 'streaming: tool|resume|more'])
  },
)

test('what was said into an answer that was cut off comes back when nobody goes on with it', async () => {
  const { request, convId } = await ask(await loadPage(), 'long task')
  tell(request, text('first half'))
  await pass(1500)
  const { requestId, target } = request
  const task = { requestId, target, step: 0, updatedAt: Date.now(), ask: '', resumed: 0, left: 'quit' }
  const page = await loadPage()
  practice.main.answers.tasksResumable = () => [{ ...task, unread: 'in blue' }]
  await (await import('./resume')).resumeInterruptedTasks()
  // Not given back yet: the answer could still be resumed, and then the words would belong to it.
  // The user's next message settles that, and only then do they return to the message box.
  expect(page.getStoreState().composerFills).toEqual([])
  await page.openConversation(convId)
  await page.sendMessage('something else', [], convId)
  expect(page.getStoreState().composerFills.at(-1)).toMatchObject({ convId, text: 'in blue', replace: false })
})

test('a video made in the background finds its card, also in a conversation that is not open', async () => {
  const { request, convId } = await ask(await loadPage(), 'a video')
  const start: TurnEvent = { type: 'gen_start', id: 'g', model: 'm', prompt: '', params: {}, count: 1, bg: true }
  const { target } = request
  if (!target) throw new Error('No target')
  const job = { key: 'g#0', target: { ...target, genId: 'g', index: 0 }, job: { status: 'running' as const, pct: 5 } }
  // News of the job can be quicker than the event that makes its card. The job is named by target,
  // generation and index, so it can be matched later; "g#0" is the generation "g" and its index 0.
  practice.main.tell('onGenBg', job)
  tell(request, start, done)

  const page = await loadPage()
  practice.main.tell('onGenBg', job)
  await page.branchConversation(convId, 'a later message') // its copy of the card would wait for ever
  // News of the job is addressed to the original answer alone, so in the copy it is marked as
  // stopped from the start.
  expect(page.getStoreState().cache.branch?.messages[1]).toMatchObject({
    variants: [{ parts: [{ jobs: [{ stopped: true }] }] }],
  })

  const ended = { ...job, ended: true, job: { status: 'done' as const, src: 'v.mp4' } }
  const { getConv } = practice.main.answers
  // The conversation can't be found for a while. Without a place for the result, the page must not
  // confirm it; the main process then still has it to send again.
  practice.main.answers.getConv = () => null
  practice.main.tell('onGenBg', ended)
  await pass()
  expect(practice.main.callsOf('genBgAck')).toEqual([]) // it would be thrown away
  practice.main.answers.getConv = getConv
  practice.main.tell('onGenBg', ended)
  await pass()
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  expect(answer.variants[0]?.parts).toMatchObject([{ jobs: [{ status: 'done', src: 'v.mp4' }] }])
  // The order matters: confirmed first and saved second, a crash in between would lose the video
  // on both sides.
  expect(practice.main.asked.mock.calls.map(([method]) => method).slice(-2)).toEqual(['saveConv', 'genBgAck'])
})

test('who goes back takes back what waits in line; a video that is paid for comes with the undo', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'a video')
  const start = { type: 'gen_start', id: 'g', model: 'm', prompt: '', params: {}, count: 1, bg: true } as const
  tell(request, start, done)
  const { id = '' } = page.getStoreState().cache[convId]?.messages[0] ?? {}
  await page.rewindTo(convId, id, 'conversation')
  // Going back names the answers that were removed, by the ids of their variants. What still waits
  // in line can be dropped by them before it costs anything.
  expect(practice.main.callsOf('genBgAbandon')).toEqual([[convId, [request.target?.variantId]]])
  const job = { key: 'g#0', target: { ...request.target, genId: 'g', index: 0 } }
  practice.main.tell('onGenBg', { ...job, job: { status: 'running', taskId: 'task' } } as BackgroundGenEvent)
  practice.main.tell('onGenBg', { ...job, ended: true, job: { status: 'done', src: 'v.mp4' } } as BackgroundGenEvent)
  await pass()
  // The running job isn't stopped and its result is confirmed, although no answer in the chat
  // shows it at this point. It is kept for the undo, which puts it on its card.
  expect([practice.main.callsOf('genBgStop'), practice.main.callsOf('genBgAck')]).toEqual([[], [['g#0']]])
  await page.undoRewind()
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  expect(answer.variants[0]?.parts).toMatchObject([{ jobs: [{ status: 'done', src: 'v.mp4' }] }])
})

test('a picture that is still being made when its message is edited comes to the version that asked for it', async () => {
  const page = await loadPage()
  const { request, convId } = await ask(page, 'a picture')
  const start = { type: 'gen_start', id: 'g', model: 'm', prompt: '', params: {}, count: 1, bg: true } as const
  tell(request, start, done)
  const { id = '' } = page.getStoreState().cache[convId]?.messages[0] ?? {}
  page.editAndResend(id, 'another')
  await pass()
  for (const next of requests().slice(-1)) tell(next, done)
  const job = { key: 'g#0', target: { ...request.target, genId: 'g', index: 0 } }
  practice.main.tell('onGenBg', { ...job, job: { status: 'running', pct: 5 } } as BackgroundGenEvent)
  practice.main.tell('onGenBg', { ...job, ended: true, job: { status: 'done', src: 'p.png' } } as BackgroundGenEvent)
  await pass()
  // The target names the variant that asked, so the picture goes into the version set aside by the
  // edit. The second argument is false here, as a card has taken the file.
  expect([practice.main.callsOf('genBgStop'), practice.main.callsOf('genBgAck')]).toEqual([[], [['g#0', false]]])
  page.switchVersion(id, 0)
  const answer = page.getStoreState().cache[convId]?.messages[1] as AnswerMessage
  expect(answer.variants[0]?.parts).toMatchObject([{ jobs: [{ status: 'done', src: 'p.png' }] }])

  // Fetched once more after a crash: nobody will see that file.
  practice.main.tell('onGenBg', { ...job, ended: true, job: { status: 'done', src: 'q.png' } } as BackgroundGenEvent)
  await pass()
  // The card already has p.png and keeps it. The job is confirmed all the same, so that it doesn't
  // come again, and true says that this file is not needed.
  expect(practice.main.callsOf('genBgAck').at(-1)).toEqual(['g#0', true])
})

test('what a crash has left of an answer stays until the model has begun to write it again', async () => {
  const { request, convId } = await ask(await loadPage(), 'long task')
  tell(request, text('first half'))
  await pass(1500)
  const target = request.target as ReplyTarget
  // Reassigned in the loop. The function given to `tasksResumable` reads the variable at each call
  // and so offers the newest try.
  let task = { requestId: request.requestId, target, step: 0, updatedAt: Date.now(), ask: '', resumed: 0 }
  const page = await loadPage()
  practice.main.answers.tasksResumable = () => [task]
  await (await import('./resume')).resumeInterruptedTasks()
  const added: TurnEvent = { type: 'steer', id: 's', text: 'in French' }
  // Each row is one try that fails. The first brings nothing, so "first half" stays. The second
  // brings the user's words, which are no text of the model's and don't replace it. The third adds
  // a new mark of resumption behind them. With "anew" the model has begun to write, so the old
  // half goes, while the user's words remain.
  for (const [event, left] of [
    [null, 'first half|resume'],
    [added, 'first half|resume|in French'],
    [null, 'first half|resume|in French|resume'],
    [text('anew'), 'resume|in French|resume|anew'],
  ] as const) {
    await pass()
    const next = requests().at(-1) as ChatRequest
    task = { ...task, requestId: next.requestId }
    if (event) tell(next, event)
    tell(next, { type: 'error', kind: 'network', message: 'offline', detail: '' })
    await pass()
    expect(stored(convId)).toEqual(['long task', `error: ${left}`])
    // With `step: 0` a failed try is not kept for resuming, so it is put back by hand for the next
    // round. The key is the id of the variant, by which `resumeTask` finds the task for its
    // target.
    page.setStoreState(() => ({ resumable: { [target.variantId]: task } }))
    await page.resumeTask(target)
  }
})
