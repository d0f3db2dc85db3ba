/*
 * Runs whole chat turns against a scripted service and checks the events they emit, the requests
 * the service got, and what is left in the usage book and the checkpoints. The user's text doubles
 * as the script: `#say`, `#think` and `#call` tell what the service answers, and `#then` parts one
 * answer from the next, so a turn with a tool call needs a further part for the request that
 * carries the result. `ask` gives back the events of the whole turn, while `send` gives its id, so
 * that a test can step in with `until` and the page's channels. Where the moment matters, a test
 * wraps `platform.net.fetch` and acts before the turn gets the response.
 */
import { isDeepStrictEqual } from 'node:util'
import { expect, test, vi } from 'vitest'
import { attachmentUrl } from '../../shared/chat/conversation'
import type { ChatEvent } from '../../shared/chat/turn-events'
import { type ContentPart, textPart } from '../../shared/models/provider-messages'
import { type Chat, familyOf, idleAreas, startChat, textIn } from './engine.fixture'
import type { ToolRun } from './tool-family'
import type { Turn } from './turn'

const typesOf = (events: ChatEvent[]) => events.map(event => event.type)

test('an answer streams in, with its thinking, and is booked', async () => {
  const chat = await startChat()
  const events = await chat.ask('#think Hm. #say Hello there.', { ask: 'Hi' })
  expect(typesOf(events)).toEqual(['reasoning', 'text', 'usage', 'context', 'done'])
  expect(textIn(events)).toBe('Hello there.')
  const { recent, tasks } = chat.program.usage.get()
  expect(recent).toMatchObject([{ kind: 'chat', feature: 'chat', taskId: 'request1', output: 4 }])
  expect(tasks).toMatchObject([{ id: 'request1', title: 'Hi', steps: 1 }])
  // A turn woken by background news begins with a bracketed text meant for the model. The usage
  // book must show a fixed title for it and not that text.
  await chat.ask('#say So.', { ask: '[Tavrin: news from your background tasks (sub-agents)]' })
  expect(chat.program.usage.get().tasks.at(-1)?.title).toBe('后台任务的消息')
  // A private turn is still counted, with its one step, but its title stays empty so that the
  // user's words don't get into the usage book.
  await chat.ask('#say Hello.', { ask: 'In private', incognito: true })
  expect(chat.program.usage.get().tasks.at(-1)).toMatchObject({ title: '', steps: 1 })
})

test('the end of an answer tells whether its background work has still to bring results', async () => {
  // Says yes only when it is asked with `all` set to true. The done event thus shows how the turn
  // asked: the one with a `taskId` gets `awaits`, the plain one doesn't.
  const command = { ...idleAreas.notes, areExpected: (_: string, all?: boolean) => all === true }
  const [works, builds] = [
    await startChat({ notes: { ...command, areExpected: () => true } }),
    await startChat({ notes: command }),
  ]
  const endOf = async (chat: typeof works, more = {}) => (await chat.ask('#say I have begun.', more)).at(-1)
  expect(await endOf(works)).toMatchObject({ type: 'done', awaits: true })
  expect(await endOf(builds, { taskId: 'nightly' })).toMatchObject({ type: 'done', awaits: true })
  expect(await endOf(builds)).not.toHaveProperty('awaits') // it may be the user's server
})

test('tools run until the model answers, which reads their results', async () => {
  const read = ({ args }: ToolRun) => ({ ok: true, text: `content of ${args?.path}`, meta: { kind: 'fs' } })
  const chat = await startChat({ families: [familyOf({ read_file: read })] })
  const events = await chat.ask(
    '#say Let me see. #call read_file {"path":"a"} #call read_file {"path":"b"} #then #say Done reading.',
  )
  expect(events).toContainEqual(expect.objectContaining({ type: 'tool_end', ok: true, meta: { kind: 'fs' } }))
  // Finds the moment at which the second call's arguments are complete. They must be shown, marked
  // as queued, before the first call has ended.
  const whole = events.findIndex(event => event.type === 'tool_args' && event.args === '{"path":"b"}')
  expect(events[whole]).toMatchObject({ queued: true })
  expect(whole).toBeGreaterThan(-1) // while the first call may still wait for the user
  // `findIndex` gives -1 for an event that never came, and -1 would pass this comparison, hence
  // the check before it.
  expect(whole).toBeLessThan(events.findIndex(({ type }) => type === 'tool_end'))
  expect(textIn(events)).toBe('Let me see.Done reading.')
  // `slice(1)` drops the question. The rest has to be one assistant message with both calls, then
  // one result for each call in the order of the calls, not of their finishing.
  expect(chat.service.requests[1]?.body.messages.slice(1)).toMatchObject([
    { role: 'assistant', content: 'Let me see.', tool_calls: [{ function: { name: 'read_file' } }, {}] },
    { role: 'tool', content: 'content of a' },
    { role: 'tool', content: 'content of b' },
  ])
  expect(chat.program.usage.get().recent.map(record => record.feature)).toEqual(['chat', 'files'])
})

// Three notations in which a call can turn up as plain text. The last two break off without a
// closing tag, so recognising a call can't depend on one.
test.each([
  '<tool_call>{"name": "write_file", "arguments": {}}</tool_call>',
  '<｜tool▁calls▁begin｜><｜tool▁call▁begin｜>function<｜tool▁sep｜>write_file',
  '<｜DSML｜function_calls>\n<｜DSML｜invoke name="write_file">',
])('a call that arrives as text is not run, and the user learns why nothing was done: %s', async written => {
  const write = vi.fn()
  const chat = await startChat({ families: [familyOf({ write_file: write })] })
  const events = await chat.ask(`#say ${written}`)
  expect(events).toContainEqual(
    expect.objectContaining({ type: 'notice', message: expect.stringMatching('作为文字'), unmet: true }),
  )
  expect(write).not.toHaveBeenCalled()
  // Here the tag is merely mentioned in a sentence, with no call behind it. Looking for
  // `<tool_call>` anywhere in the text would raise a false notice.
  const plain = await chat.ask('#say Such a model writes <tool_call> before each call.')
  expect(plain.some(({ type }) => type === 'notice')).toBe(false)
})

test('a list or truth value that a model wrote as a text is read as meant; broken arguments reach no tool', async () => {
  // The declared types decide what is converted: `slides` is parsed into a list and 'True' becomes
  // true in spite of its capital, but 'true' under `text` stays a string because the schema asks
  // for one.
  const properties = { slides: { type: 'array' }, text: { type: 'string' }, background: { type: 'boolean' } }
  const parameters = { type: 'object' as const, properties }
  const seen: unknown[] = []
  // `push` returns the new length, which is at least 1, so this records the arguments and yields
  // true in one expression.
  const show = ({ args }: ToolRun) => ({ ok: seen.push(args) > 0, text: '', meta: { kind: 'other' } })
  const tools = [{ type: 'function' as const, function: { name: 'show', description: '', parameters } }]
  const chat = await startChat({ families: [familyOf({ show }, { tools })] })
  const written = { slides: '[{"a":1}]', text: 'true', background: 'True' }
  // The second call's JSON ends inside a string. `seen` must still hold one entry afterwards, and
  // the parser's complaint comes back to the model as the result of that call.
  await chat.ask(`#call show ${JSON.stringify(written)} #then #call show {"text": "half #then #say Done.`)
  expect(seen).toEqual([{ slides: [{ a: 1 }], text: 'true', background: true }])
  expect(chat.service.toolResults()[1]).toMatch(/^Error: the arguments were not valid JSON: Unterminated string/)
})

test('a change is noted at once: a turn that goes on after a crash must not make it again', async () => {
  const call = (changed: boolean) => async () => ({ ok: true, text: '', meta: { kind: 'fs' }, changed })
  const chat = await startChat({ families: [familyOf({ look: call(false), change: call(true) })] })
  const save = vi.spyOn(chat.program.checkpoints, 'save')
  await chat.ask('#call look {} #then #call change {} #then #say Done.')
  // Every recorded call is its argument list, the checkpoint and `now`. `look` in step 1 changes
  // nothing and may be repeated after a crash; `change` in step 2 may not, so exactly one save is
  // urgent, and it carries step 2.
  expect(save.mock.calls.filter(([, now]) => now)).toMatchObject([[{ step: 2 }, true]])
})

/**
 * Switches a chat to the Messages format by putting copies of the service's providers into the
 * program's settings and leaving the other settings as they are. It counts for what is asked
 * afterwards, so one chat can be tried in both formats.
 */
function speakMessages({ program: { settings }, service }: Chat): void {
  const providers = service.settings.providers.map(provider => ({ ...provider, format: 'anthropic' as const }))
  settings.replace({ ...settings.current, providers })
}

test('large files are sent whole, in either format, and don’t lie in the messages', async () => {
  const chat = await startChat()
  // 5,242,881 bytes, which make 6,990,508 characters of base64. The count is a multiple of 3, so
  // there is no padding at the end.
  const bytes = Buffer.alloc(5 * 1024 * 1024 + 1, 'frames')
  const data = bytes.toString('base64')
  const store = async (name: string) => attachmentUrl(await chat.program.attachments.saveAttachment(name, bytes))
  // The messages hold short attachment URLs. On the way out they are replaced by the data, `_name`
  // is dropped, and the empty audio `format` is filled in as 'wav', as `expected` below shows.
  const content: ContentPart[] = [
    { type: 'video_url', video_url: { url: await store('a.mp4') }, _name: 'a.mp4' },
    { type: 'input_audio', input_audio: { data: await store('a.wav'), format: '' } },
    { type: 'file', file: { filename: 'a.pdf', file_data: await store('a.pdf') } },
  ]
  const save = vi.spyOn(chat.program.checkpoints, 'save')
  await chat.ask('', { messages: [{ role: 'user', content }] })
  speakMessages(chat)
  await chat.ask('', { messages: [{ role: 'user', content }] })
  const [first, second] = chat.service.requests.map(({ body }) => body.messages[0]?.content as object[])
  const expected = [
    { type: 'video_url', video_url: { url: `data:video/mp4;base64,${data}` } },
    { type: 'input_audio', input_audio: { data, format: 'wav' } },
    { type: 'file', file: { filename: 'a.pdf', file_data: `data:application/pdf;base64,${data}` } },
  ]
  const same = isDeepStrictEqual(first, expected) // a difference of megabytes would take minutes to print
  expect(same).toBe(true)
  expect(JSON.stringify(second).includes(`"media_type":"application/pdf","data":"${data}"`)).toBe(true)
  // Checkpoints must keep the short URLs. If the data were put into the turn's own messages
  // instead of into the request, every save would write megabytes.
  const saved = save.mock.calls.flatMap(([{ messages }]) => messages)
  expect(saved.map(message => message.content)).toEqual([content, content])
})

test('a turn that background work holds gives back what the model has read', async () => {
  const held: Turn[] = []
  // Keeps the turn object beyond its end, as an area with background work may do. Its `messages`
  // must be empty by then, or a held turn would keep the whole conversation in memory.
  const offer = (turn: Turn) => {
    held.push(turn)
    return null
  }
  await (await startChat({ families: [{ owns: () => false, offer }] })).ask('#say Go on.')
  expect(held.map(({ messages }) => messages)).toEqual([[]])
})

test('a service that speaks the Messages format is asked in it', async () => {
  const chat = await startChat({ families: [familyOf({ read_file: null })] })
  speakMessages(chat)
  const events = await chat.ask('#think Hm. #say Let me see. #call read_file {"path":"a"} #then #say Done reading.')
  expect(textIn(events)).toBe('Let me see.Done reading.')
  expect(chat.service.requests.map(({ path }) => path)).toEqual(['/v1/messages', '/v1/messages'])
  // This format has no `tool` role: a result travels as a `tool_result` block inside a message, so
  // the last message is searched as text.
  expect(JSON.stringify(chat.service.requests[1]?.body.messages.at(-1))).toContain('tool_result')
})

test('an answer that the service has paused goes on before the model hears of anything else', async () => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  speakMessages(chat)
  const { fetch } = chat.program.platform.net
  // The user's message is sent when the second request has been answered but before the turn has
  // read that answer, which is the one that ends with `pause_turn`. The wrapper stays in place for
  // the later question too, but the count of requests is past 2 by then.
  chat.program.platform.net.fetch = async (url, options) => {
    const response = await fetch(url, options)
    if (chat.service.requests.length === 2) await chat.page.invoke('chat:steer', 'request1', 's1', 'In French')
    return response
  }
  const events = await chat.ask('#call look {} #then #say First, #finish pause_turn #then #say then.')
  expect(textIn(events)).toBe('First,then.')
  // The third request must end with the unfinished assistant message, since the service goes on
  // from there. A user message after it would begin a new answer instead.
  expect(chat.service.requests[2]?.body.messages.at(-1)?.role).toBe('assistant')
  expect(typesOf(events)).not.toContain('steer')

  // The continuation may bring nothing at all. The turn then ends normally, and the text that came
  // before the pause appears once.
  const ended = await chat.ask('#say All there is. #finish pause_turn #then #finish end_turn')
  expect([textIn(ended), ended.at(-1)?.type]).toEqual(['All there is.', 'done'])
})

test('a tool waits for the user’s word', async () => {
  const chat = await startChat({ families: [familyOf({ write_file: asksToWrite })] })
  // Turns the call down, with `meanwhile` sent while the question is still open, and returns what
  // the model then reads as the tool's result.
  const deny = async (meanwhile?: string) => {
    const id = await chat.send('#call write_file {} #then #say Good.')
    // `until` stops at the first event that matches, so the last one it returns is the question,
    // whose `id` the answer has to name.
    const asked = (await chat.until(id, event => event.type === 'tool_wait')).at(-1) as ChatEvent & { id: string }
    if (meanwhile) await chat.page.invoke('chat:steer', id, 's1', meanwhile)
    await expect(chat.page.invoke('tool:approve', id, asked.id, 'deny')).resolves.toBe(true)
    const events = await chat.until(id)
    expect(events).toContainEqual(expect.objectContaining({ type: 'tool_end', ok: false, denied: true }))
    return chat.service.requests.at(-1)?.body.messages.find(({ role }) => role === 'tool')?.content
  }
  // The tool's own 'declined' comes first and the turn adds a line to it. Without a message the
  // model is told to ask how to go on; with one it is pointed to that message.
  expect(await deny()).toMatch(/^declined\n.*ask how to go on/)
  expect(await deny('In Chinese, please')).toMatch(/^declined\nThe user's message below tells what they want/)
})

test('what comes up in the middle of a call is asked, also when the user has said something since', async () => {
  const order = async ({ approve }: ToolRun) => {
    await chat.page.invoke('chat:steer', 'request1', 's1', 'A window seat, please')
    // `midway` marks a question that comes up when the work is already under way. Without it, a
    // message sent just before the question has the call held back, as the test after
    // `asksToWrite` shows; here the user must still be asked.
    const ok = await approve({ risk: 'delete', title: 'Really?', midway: true })
    return { ok: true, text: ok ? 'ordered' : 'declined', meta: { kind: 'other' } }
  }
  const chat = await startChat({ families: [familyOf({ order })] })
  const id = await chat.send('#call order {} #then #say Fine.')
  const asked = (await chat.until(id, event => event.type === 'tool_wait')).at(-1) as ChatEvent & { id: string }
  await chat.page.invoke('tool:approve', id, asked.id, 'allow')
  await chat.until(id)
  expect(chat.service.toolResults()).toEqual(['ordered'])
})

/**
 * Used by a test further up. That works because test bodies run after the whole module has been
 * evaluated.
 */
const asksToWrite = async ({ approve }: ToolRun) => {
  const allowed = await approve({ risk: 'write', title: 'Write?' })
  return { ok: allowed, text: allowed ? 'written' : 'declined', denied: !allowed, meta: { kind: 'fs' } }
}

test('nothing is asked or changed that the user may have called off since', async () => {
  const ran: unknown[] = []
  // The message serves as its own id, and it also carries the script for the next answer.
  const say = (text: string) => chat.page.invoke('chat:steer', 'request1', text, text)
  const write = async (call: ToolRun) => {
    ran.push(call.args.path)
    await say('Not Word. #call read_file {} #call move_file {"path":"b"}') // before it comes to its question
    return asksToWrite(call)
  }
  const look = { ok: true, text: 'seen', meta: { kind: 'fs' } }
  const chat = await startChat({ families: [familyOf({ write_file: write, move_file: write, read_file: () => look })] })
  const { fetch } = chat.program.platform.net
  chat.program.platform.net.fetch = async (url, options) => {
    const response = await fetch(url, options)
    // The model wrote the calls of its second answer without knowing of this message. So
    // `read_file` still runs, but `move_file` is held back before it starts, and 'b' never gets
    // into `ran`.
    if (chat.service.requests.length === 2) await say('Nothing. #say Fine.') // before the model has written its calls
    return response
  }
  const events = await chat.ask('#call write_file {"path":"a"}')
  expect(ran).toEqual(['a'])
  expect(typesOf(events)).not.toContain('tool_wait')
  // The third request without the question and the assistant's messages: the held `write_file`,
  // the first message, the result of `read_file`, the held `move_file`, the second message. A held
  // call still gets a result, as a call without one would leave the history incomplete.
  const said = chat.service.requests[2]?.body.messages.filter(({ role }) => role !== 'assistant').slice(1)
  const held = expect.stringMatching(/^Tavrin: not run, .* still right\.$/)
  const heard = [/^Not Word/, /^Nothing/].map(text => expect.stringMatching(text))
  expect(said?.map(({ content }) => content)).toEqual([held, heard[0], 'seen', held, heard[1]])
})

test('a whole text is not thrown away for what the user said while it was being written', async () => {
  const ran: string[] = []
  const write = async ({ name, approve }: ToolRun) => {
    const ok = await approve({ risk: 'write', title: 'Write?' })
    if (ok) ran.push(name)
    if (name === 'make_slides') await chat.page.invoke('chat:steer', 'request1', 's2', 'Stop.')
    return { ok, text: 'written', meta: { kind: 'fs' } }
  }
  const chat = await startChat({ families: [familyOf({ write_file: write, move_file: write, make_slides: write })] })
  // `#wait` delays the answer, so that 's1' arrives before the calls are there.
  const id = await chat.send(
    '#wait 300 #call write_file {} #call move_file {} #call make_slides {} #call write_file {"path":"b"} #then #say Ok.',
  )
  await chat.page.invoke('chat:steer', id, 's1', 'Thanks, take your time!')
  const asked = (await chat.until(id, event => event.type === 'tool_wait')).at(-1) as ChatEvent & { id: string }
  // An answer for the session has to cover `make_slides` as well, as nobody is there to answer a
  // second question.
  await chat.page.invoke('tool:approve', id, asked.id, 'session')
  await chat.until(id)
  // All the tools share one function, so their names make the difference: `write_file` and
  // `make_slides` go ahead despite 's1', `move_file` doesn't. The last `write_file` is missing
  // because 'Stop.' was sent during `make_slides`, when its text had long been written.
  expect(ran).toEqual(['write_file', 'make_slides'])
})

test('what the user adds while the model works reaches it before its next request', async () => {
  let finish = () => {}
  // The executor runs at once, so `finish` is the real resolver before the tool can wait for it.
  const held = new Promise<void>(resolve => {
    finish = resolve
  })
  const wait = async () => {
    await held
    return { ok: true, text: 'done', meta: { kind: 'other' } }
  }
  const chat = await startChat({ families: [familyOf({ wait_long: wait })] })
  const id = await chat.send('#call wait_long {} #then #say Fine.')
  await chat.until(id, event => event.type === 'tool_start')
  await expect(chat.page.invoke('chat:steer', id, 's1', 'In French')).resolves.toBe(true)
  await chat.page.invoke('chat:steer', id, 's2', 'In Greek')
  // A message can be taken back as long as the model hasn't been sent it. 's2' must then leave no
  // trace, neither an event nor a place in the next request.
  await expect(chat.page.invoke('chat:unsteer', id, 's2')).resolves.toBe(true)
  finish()
  const events = await chat.until(id)
  expect(events.filter(event => event.type === 'steer')).toMatchObject([{ id: 's1', text: 'In French' }])
  expect(chat.service.requests[1]?.body.messages.at(-1)?.content).toMatch(/^In French\n\n\[Tavrin: the user sent this/)
  await expect(chat.page.invoke('chat:steer', id, 's3', 'Too late')).resolves.toBe(false)
})

test('what the user takes back while the model works is heard once, as it stands then', async () => {
  const undo = (lines: Record<string, string>, convId = 'conversation') =>
    chat.page.invoke('chat:undone', convId, lines)
  // Lines are kept by key and by conversation: the later line for `film` replaces the earlier one,
  // and what was undone in 'another' must not show up here.
  const edit = async () => {
    await undo({ a: 'a.txt: undone', film: 'film: undone' })
    await undo({ film: 'film: as made' })
    await undo({ b: 'b.txt: undone' }, 'another')
    return { ok: true, text: 'edited', meta: { kind: 'fs' } }
  }
  const look = { ok: true, text: 'seen', meta: { kind: 'fs' } }
  const chat = await startChat({ families: [familyOf({ edit_file: edit, read_file: () => look })] })
  await undo({ old: 'old.txt: undone' }) // its messages tell that
  await chat.ask('#call edit_file {} #then #call read_file {} #then #say Fine.')
  const told = () => chat.service.requests.map(({ body }) => body.messages.at(-1)?.content)
  const note = expect.stringMatching(/^\[Tavrin: the user has just undone.*:\n- a\.txt: undone\n- film: as made\]$/)
  // The last message of each of the three requests. The note comes with the second and is absent
  // at the end of the third, so it is told once.
  expect(told()).toEqual([expect.stringMatching(/^#call/), note, 'seen'])

  // What a task was told that is taken up again, nobody knows.
  await chat.ask('#say Fine.', { resume: 'gone' })
  expect(told().at(-1)).toMatch(/- old\.txt: undone\n- a\.txt: undone\n- film: as made\]$/)
})

test('what the user says while a call waits is heard before the next one runs', async () => {
  const ran: unknown[] = []
  const move = async ({ args, approve }: ToolRun) => {
    // Noted before the question, so a missing 'b' proves that the second call never started, not
    // merely that it was refused.
    ran.push(args?.from)
    return { ok: await approve({ risk: 'write', title: 'Move?' }), text: 'moved', meta: { kind: 'fs' } }
  }
  const chat = await startChat({ families: [familyOf({ move_file: move })] })
  const id = await chat.send('#call move_file {"from":"a"} #call move_file {"from":"b"} #then #say Fine.')
  const asked = (await chat.until(id, event => event.type === 'tool_wait')).at(-1) as ChatEvent & { id: string }
  await chat.page.invoke('chat:steer', id, 's1', 'Leave b alone')
  await chat.page.invoke('tool:approve', id, asked.id, 'allow')
  await chat.until(id)
  expect(ran).toEqual(['a'])
  const said = chat.service.requests[1]?.body.messages.slice(-3).map(({ content }) => content)
  expect(said).toEqual(['moved', expect.stringContaining('not run'), expect.stringMatching(/^Leave b alone/)])
})

test('what the user added too late for the turn waits for a page that missed its end', async () => {
  const chat = await startChat()
  const id = await chat.send('#say Done.')
  await chat.page.invoke('chat:steer', id, 's1', 'In French')
  await chat.until(id)
  await expect.poll(() => chat.page.invoke('chat:steer', id, 's2', 'Too late')).toBe(false)
  // 's1' was accepted while the turn ran, but no further request could carry it, so it waits under
  // `unread`. 's2' isn't there, because its sender was told false.
  await expect(chat.page.invoke('chat:live')).resolves.toMatchObject([
    { requestId: id, ended: true, unread: [{ id: 's1', text: 'In French' }] },
  ])
})

test('the model sees what its tools made, and of a slide deck only the newest pictures', async () => {
  let version = 0
  // The counter goes into the picture's data, which makes each picture recognisable in the
  // requests: 'make_slides1', 'draw_figure2', 'make_slides3'.
  const draw = ({ name }: ToolRun) => {
    const url = `data:image/png;base64,${name}${++version}`
    const picture = { type: 'image_url' as const, image_url: { url }, _deck: name === 'make_slides' }
    return { ok: true, text: '', meta: { kind: 'slides' }, look: [picture] }
  }
  const chat = await startChat({ families: [familyOf({ make_slides: draw, draw_figure: draw })] })
  await chat.ask('#call make_slides {} #call draw_figure {} #then #call make_slides {"title":"b"} #then #say Good.')
  const pictures = chat.service.requests.map(({ body }) => JSON.stringify(body.messages).match(/(?<=base64,)\w+/g))
  // Before any tool has run there is no match, hence null. In the third request the new deck
  // picture has pushed out 'make_slides1', while 'draw_figure2' stays because it isn't marked
  // `_deck`.
  expect(pictures).toEqual([null, ['make_slides1', 'draw_figure2'], ['draw_figure2', 'make_slides3']])
})

test('the model sees a page once, also where several calls of a step show it', async () => {
  const picture = (name: string) => ({
    type: 'image_url' as const,
    image_url: { url: `data:image/png;base64,${name}` },
  })
  const read = ({ args: { page } }: ToolRun) => {
    // Both calls show page one along with a page of their own. The second copy has to go together
    // with its caption, or the model would read a caption without a picture.
    const look = [textPart('e says one'), picture('one'), textPart(`e says ${page}`), picture(String(page))]
    return { ok: true, text: '', meta: { kind: 'fs' }, look }
  }
  const chat = await startChat({ families: [familyOf({ read_file: read })] })
  await chat.ask('#call read_file {"page":"two"} #call read_file {"page":"three"} #then #say Good.')
  const seen = JSON.stringify(chat.service.requests.at(-1)?.body.messages).match(/e says \w+/g)
  expect(seen).toEqual(['e says one', 'e says two', 'e says three'])
})

test('turns run side by side, and one can be stopped without the other', async () => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  const hanging = await chat.send('#say One. #hang', { convId: 'first' })
  const [second, third] = await Promise.all([
    chat.ask('#slow 2 #call look {} #then #say Two, slowly.', { convId: 'second' }),
    chat.ask('#slow 1 #think Three? #say Three.', { convId: 'third' }),
  ])
  expect([textIn(second), textIn(third)]).toEqual(['Two, slowly.', 'Three.'])
  // The two short turns have ended while the first still hangs, so exactly one is left running.
  expect(chat.program.work.count('running')).toBe(1)
  await chat.page.invoke('chat:abort', hanging)
  expect(textIn(await chat.until(hanging))).toBe('One.')
})

test('a turn that is stopped as its answer ends runs none of its calls', async () => {
  let ran = false
  const work = () => {
    ran = true
    return { ok: true, text: '', meta: { kind: 'other' } }
  }
  const chat = await startChat({ families: [familyOf({ work })] })
  const { fetch } = chat.program.platform.net
  // Reads the answer to its end, stops the turn and only then hands the answer over. The turn thus
  // gets a complete, valid call after it was stopped, and must check for that before it runs
  // anything.
  chat.program.platform.net.fetch = async (url, options) => {
    const answer = await (await fetch(url, options)).text()
    await chat.page.invoke('chat:abort', 'request1')
    return new Response(answer)
  }
  expect((await chat.ask('#call work {}')).at(-1)?.type).toBe('aborted')
  expect(ran).toBe(false)
})

test('a change that had begun when the turn was stopped is told, and no other call runs', async () => {
  const ran: string[] = []
  const edit = async ({ args, output }: ToolRun) => {
    ran.push(String(args.path))
    output('writing')
    await new Promise(resolve => setTimeout(resolve, 1200)) // longer than other tools are waited for
    return { ok: true, text: 'edited', meta: { kind: 'fs' }, changed: true }
  }
  const chat = await startChat({ families: [familyOf({ edit_file: edit })] })
  const id = await chat.send('#call edit_file {"path":"a"} #call edit_file {"path":"b"}')
  await chat.until(id, event => event.type === 'tool_output')
  await chat.page.invoke('chat:abort', id)
  // The stopped turn waits for the edit and reports its result before it ends. Otherwise the file
  // would have changed with nobody being told.
  expect((await chat.until(id)).slice(-2)).toMatchObject([{ type: 'tool_end', ok: true }, { type: 'aborted' }])
  expect(ran).toEqual(['a'])
  // The result is in the checkpoint too, so a turn that goes on from there knows that the edit was
  // made.
  const kept = chat.program.checkpoints.stepsOf({ convId: 'conversation', variantId: 'variant' })
  expect(kept?.messages.at(-1)).toMatchObject({ role: 'tool', content: 'edited' })
})

test('arguments that were cut off reach the tool, but no later request', async () => {
  const chat = await startChat({ families: [familyOf({ work: null })] })
  await chat.ask('#call work {"text": "cut o #then #say Ok.')
  // The following request carries `{}` in place of the broken JSON, and the fragment can be read
  // in the result alone. The empty fallback lets a missing request fail in the checks below rather
  // than here.
  const [call, result] = chat.service.requests[1]?.body.messages.slice(1) ?? []
  expect(call).toMatchObject({ tool_calls: [{ function: { arguments: '{}' } }] })
  expect(result?.content).toMatch(/cut o/)
})

test.each([
  ['chat completions', () => {}, /(?=data: .*"arguments":"[^"])/],
  ['messages', speakMessages, /(?=event: content_block_delta|data: .*"input_json_delta")/],
])('%s: a call that was cut off after its name is not run, even if it needs no arguments', async (_, speak, at) => {
  const work = vi.fn()
  const chat = await startChat({ families: [familyOf({ work })] })
  speak(chat)
  await chat.ask('#say Hello.')
  const { fetch } = chat.program.platform.net
  chat.program.platform.net.fetch = async (url, options) => {
    // Put back at once, so that just one answer is cut and the next request gets through whole.
    chat.program.platform.net.fetch = fetch
    const answer = await (await fetch(url, options)).text()
    // The patterns are lookaheads, so `split` removes nothing and its first part ends right before
    // the first piece of arguments. What remains is a call with a name and no arguments, which
    // looks just like a call that needs none.
    return new Response(answer.split(at)[0])
  }
  await chat.ask('#call work {"more":1} #then #say Ok.')
  expect(JSON.stringify(chat.service.requests.at(-1)?.body.messages)).toMatch(/cut off.*Call work again/)
  expect(work).not.toHaveBeenCalled()
})

test('a call that has lost a part on its way is not run, even if the rest fits together', async () => {
  const write = vi.fn()
  const chat = await startChat({ families: [familyOf({ write_file: write })] })
  const { fetch } = chat.program.platform.net
  // The middle piece loses its last 9 characters, so its line is no longer valid JSON. Skipping it
  // would join the others to {"text": "one, three"}, which parses without complaint; the loss
  // therefore has to be noticed at the line, not at the arguments.
  const pieces = ['{"text": "one, ', 'two, ', 'three"}'].map((args, i) => {
    const call = {
      index: 0,
      ...(i === 0 && { id: 'a' }),
      function: { ...(i === 0 && { name: 'write_file' }), arguments: args },
    }
    const line = `data: ${JSON.stringify({ choices: [{ delta: { tool_calls: [call] } }] })}`
    return `${i === 1 ? line.slice(0, -9) : line}\n\n`
  })
  chat.program.platform.net.fetch = async () => {
    chat.program.platform.net.fetch = fetch
    return new Response(`${pieces.join('')}data: [DONE]\n\n`)
  }
  expect((await chat.ask('#say Done.')).at(-1)).toMatchObject({
    type: 'error',
    message: expect.stringMatching('丢了一段'),
  })
  expect(write).not.toHaveBeenCalled()
})

test.each([
  ['before the service answers', '#open #hang', () => true],
  ['in the middle of the text', '#say So far #hang', event => event.type === 'text'],
  ['while a call is written', '#call work {"a": #hang', event => event.type === 'tool_start'],
  ['while a tool works', '#call work {}', event => event.type === 'tool_output'],
  ['while the user is asked', '#call ask {}', event => event.type === 'tool_wait'],
] satisfies [string, string, (event: ChatEvent) => boolean][])(
  'a turn stopped %s ends at once',
  async (_, script, when) => {
    const work = ({ output }: ToolRun) => {
      output('working')
      // Never settles and pays no heed to the signal, so the turn can't rely on a tool's
      // cooperation to end.
      return new Promise<never>(() => {})
    }
    const ask = async ({ approve }: ToolRun) => {
      await approve({ risk: 'command', title: 'Run?' })
      return { ok: false, text: '', meta: { kind: 'other' } }
    }
    const chat = await startChat({ families: [familyOf({ work, ask })] })
    const id = await chat.send(script)
    // In this case the test waits for the request itself and not for an event, and `setImmediate`
    // lets the event loop go on between two looks. The predicate given for it above isn't used.
    if (script.startsWith('#open')) while (chat.service.requests.length === 0) await new Promise(setImmediate)
    else await chat.until(id, when)
    await chat.page.invoke('chat:abort', id)
    expect(typesOf(await chat.until(id)).at(-1)).toBe('aborted')
    expect(chat.program.work.count('running')).toBe(0)
  },
)
