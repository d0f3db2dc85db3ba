/*
 * Drives the rewind dialog through the real store and a fake bridge, mostly by key presses on the
 * body. `open` fills the store with a conversation of three questions, renders the dialog and
 * opens it at a message; the tests then read buttons, store state and the calls the bridge has
 * recorded. `plan` and `main` are shared by all tests and set anew before each, so a test that
 * wants another answer about the files has to replace `plan` before it opens the dialog.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  type Conversation,
  newAnswerMessage,
  newSentMessage,
  type SentMessage,
  type ToolPart,
} from '../../shared/chat/conversation'
import { settingsDefaults } from '../../shared/settings/settings'
import type { PutBackOptions, PutBackResult } from '../../shared/workspace'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, openRewind, setStoreState } from '../state'
import { RewindDialog } from './RewindDialog'

const nothing: PutBackResult = { changedSince: [], done: [], skipped: [], opposite: [] }
/**
 * What a mere look at the files answers. It is called at the time of the look, so a test can
 * replace it after the bridge was made, even with one that throws.
 */
let plan: () => Partial<PutBackResult>
let main: ReturnType<typeof fakeBridge>

beforeEach(() => {
  plan = () => ({})
  main = fakeBridge({
    // `look` tells the two uses apart: a look gets the test's plan, a real restore reports
    // `/a.txt` as done.
    putBack: (_, { look }) => ({ ...nothing, ...(look ? plan() : { done: [{ path: '/a.txt' }] }) }),
    chatComplete: () => 'A summary that is long enough.',
    saveConv: () => true,
  })
})
afterEach(cleanup)

/** Three questions; after the second the model wrote a file. */
function conversation(): Conversation {
  // The questions are created at 0, 100 and 200 and use their text as id. Only the second answer
  // gets a write, at 150, so a file change follows 'one' and 'two' but not 'three'.
  const messages = ['one', 'two', 'three'].flatMap((text, i) => {
    const answer = newAnswerMessage('model', 'Service', i * 100 + 1)
    const write = { type: 'tool', id: 'call', name: 'write_file', args: '', status: 'done', startedAt: 150 } as ToolPart
    if (i === 1) answer.variants[0].parts.push({ ...write, meta: { kind: 'fs', op: 'write', path: '/a.txt', at: 150 } })
    return [{ id: text, role: 'user' as const, createdAt: i * 100, text }, answer]
  })
  const modelRef = { providerId: 'service', model: 'model' }
  return { id: 'c', title: '', createdAt: 0, updatedAt: 0, messages, modelRef, folders: [] }
}

/**
 * With `null` no message is named, and the dialog starts at the last question. `mode` decides
 * whether summaries up to a message can be offered.
 */
function open(msgId: string | null, mode: 'compact' | 'window' = 'compact') {
  const models = [{ id: 'model', enabled: true, vision: false }]
  const service = { id: 'service', name: '', preset: 'custom', baseURL: '', apiKey: '', enabled: true, models }
  setStoreState(() => ({
    cache: { c: conversation() },
    currentId: 'c',
    rewind: null,
    streaming: {},
    settings: { ...settingsDefaults, providers: [service], context: { mode, compactAt: 1 } },
  }))
  render(<RewindDialog />)
  act(() => openRewind(msgId))
}

/** With which options, without mere looks. */
const putBack = () =>
  main.callsOf('putBack').flatMap(([, options]) => ((options as PutBackOptions).look ? [] : options))
const press = (key: string, target: Element = document.body) => fireEvent.keyDown(target, { key })
/**
 * Answers have no `text` of their own here, so only the questions are listed.
 */
const texts = () => getStoreState().cache.c?.messages.flatMap(message => ('text' in message ? [message.text] : []))
/**
 * For actions that end asynchronously: the dialog counts as closed once `rewind` in the store is
 * null.
 */
const closed = () => waitFor(() => expect(getStoreState().rewind).toBe(null))

test('what is offered depends on the message and on the files changed after it', () => {
  // 'one' has nothing before it to summarize, and 'two' is tried in window mode, so 'upto' is off
  // for both, for different reasons. After the last question no file was changed, which removes
  // 'both' and 'code' altogether instead of turning them off.
  const cases: [msgId: string | null, mode: 'compact' | 'window', offered: string[]][] = [
    ['one', 'compact', ['both', 'conversation', 'code', 'from', 'upto off', 'branch']],
    ['two', 'window', ['both', 'conversation', 'code', 'from', 'upto off', 'branch']],
    [null, 'compact', ['conversation', 'from', 'upto', 'branch']],
  ]
  for (const [msgId, mode, offered] of cases) {
    open(msgId, mode)
    const buttons = [...document.querySelectorAll<HTMLElement>('[data-act]')]
    expect(buttons.map(({ dataset, className }) => dataset.act + (/\boff\b/.test(className) ? ' off' : ''))).toEqual(
      offered,
    )
    // `afterEach` runs only after the whole loop, so without this the buttons of the previous
    // round would still be in the document and be counted.
    cleanup()
  }
})

test('whoever cuts the chat hears how many other versions go, too', () => {
  open('two')
  const sent = (versions?: SentMessage[][]) => ({ ...newSentMessage({ text: '' }), ...(versions && { versions }) })
  act(() =>
    setStoreState(({ cache: { c } }) => {
      // 'one' gets a version too, but it lies before the chosen message and must not be counted.
      const [one, ...rest] = c?.messages ?? []
      // 'three' has one other version, and the message in that version has another one itself.
      // That makes 1 + 1 = 2, so nested versions have to be counted as well.
      const edited = rest.map(message =>
        message.id === 'three' ? { ...message, versions: [[sent([[sent()]])]] } : message,
      )
      return { cache: { c: { ...c, messages: [{ ...one, versions: [[sent()]] }, ...edited] } as Conversation } }
    }),
  )
  const told = [...document.querySelectorAll<HTMLElement>('[data-act]')].filter(one =>
    /另外 2 个版本/.test(one.innerHTML),
  )
  // Only these two carry `cuts`; the other actions leave the versions unmentioned.
  expect(told.map(({ dataset }) => dataset.act)).toEqual(['both', 'conversation'])
})

test('a file that was written, moved and written again counts once', () => {
  open('one')
  // The messages alternate between question and answer, so the fourth is the answer to 'two',
  // which holds the write at 150.
  const [, , , answer] = getStoreState().cache.c?.messages ?? []
  const [write] = (answer?.role === 'assistant' && answer.variants[0]?.parts) || []
  const call = (id: string, meta: object) => ({ ...write, id, meta: { kind: 'fs', ...meta } }) as ToolPart
  // By time, `/a.txt` is written at 150, moved to `/b/a.txt` at 160 and written there at 170. The
  // parts list the move last, and counting mere paths would give two files instead of one.
  const more = [
    call('again', { op: 'write', path: '/b/a.txt', at: 170 }),
    call('move', { op: 'move', path: '/a.txt', to: '/b/a.txt', at: 160 }),
  ]
  act(() =>
    setStoreState(({ cache: { c } }) => {
      const messages = c?.messages.map(message =>
        message === answer && message.role === 'assistant'
          ? { ...message, variants: message.variants.map(one => ({ ...one, parts: [...one.parts, ...more] })) }
          : message,
      )
      return { cache: { c: { ...c, messages } as Conversation } }
    }),
  )
  // Creation time 0 falls on either of the two dates, depending on the time zone of the machine.
  expect(document.body.textContent).toMatch(/19(69年12月31|70年1月1)日 · 之后改了 1 个文件/)
  expect(document.body.textContent).toContain('1 个文件和对话都回到')
})

test('arrows choose the message, digits what to do; a summary asks first what to keep', async () => {
  open(null)
  // The last question is selected, so Down stays there and Up goes to 'two'. All six actions are
  // offered for it, and the fifth is 'upto'.
  press('ArrowDown')
  press('ArrowUp')
  press('5')
  const note = () => screen.getByPlaceholderText(/想让摘要/)
  press('Escape', note())
  // Escape inside the note only leaves the note; the dialog stays open, and the next 5 brings the
  // note back.
  expect(getStoreState().rewind).not.toBe(null)
  press('5')
  fireEvent.change(note(), { target: { value: 'the numbers' } })
  press('Enter', note())
  expect(note().matches(':disabled')).toBe(false) // where it fails, the user types on: the digits are not for the dialog
  await closed()
  expect(JSON.stringify(main.callsOf('chatComplete'))).toContain('the numbers')
  // What came before 'two' is one question and its answer, hence 2.
  expect(getStoreState().cache.c?.summary).toMatchObject({ count: 2 })
})

test('a key that comes while the dialog closes is not for it', () => {
  open('two')
  press('Escape')
  expect(getStoreState().rewind).toBe(null)
  // For 'two' the second action is 'conversation', which would cut the chat if the key still got
  // through.
  press('2')
  expect(texts()).toEqual(['one', 'two', 'three'])
})

test('an answer that grows meanwhile does not have the files looked at again and again', async () => {
  open('two')
  await waitFor(() => expect(main.callsOf('putBack')).toHaveLength(1))
  // Each round puts a new conversation object with the same changes into the store. The plan is
  // asked for by the joined keys of the changes, so these stay equal and no second look follows.
  for (let i = 0; i < 5; i++)
    act(() => setStoreState(({ cache: { c } }) => ({ cache: { c: { ...c } as Conversation } })))
  expect(main.callsOf('putBack')).toHaveLength(1)
})

test('files that were changed by others, or that nobody could look at, are restored only after a yes', async () => {
  // Waits until the question is in the store, then answers it inside an async `act`, so that
  // updates following the answer are handled too.
  const answer = async (yes: boolean) => {
    await waitFor(() => expect(getStoreState().confirm).not.toBe(null))
    await act(async () => getStoreState().confirm?.resolve(yes))
  }
  plan = () => ({ changedSince: ['/a.txt'], skipped: [{ path: '/a.txt', why: '打不开' }] })
  open('two')
  press('1')
  await answer(false)
  expect(document.body.textContent).toContain('a.txt打不开之后又被改过')
  expect(putBack()).toEqual([])
  expect(texts()).toEqual(['one', 'two', 'three'])
  cleanup()

  // Now the look itself fails, so nothing is known about the files. The user is still asked, and
  // after a yes the restore runs with an empty `agreed`, as no changed file could be named.
  plan = () => {
    throw new Error('The disk is gone')
  }
  open('two')
  press('1')
  await answer(true)
  await closed()
  expect(putBack()).toEqual([{ agreed: [] }])
  expect(texts()).toEqual(['one'])
})
