/*
 * Checks how typed text becomes an address, and how tabs are opened, shown, paused, closed and
 * shared between user and model, on a fake desktop. A test gets its own tabs from start(), then
 * plays the page's part by emitting events or calling page.answers. Results are read from the
 * tab's state, its noted events or the fake page's list of actions. Where minutes matter, fake
 * timers move the clock, and they must be in place before the timer under test is set.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { PageQuestion } from '../../../desktop'
import { type FakePage, FakePlatform } from '../../../desktop/fake'
import { normalizeAddress } from './address'
import { BrowserTabs } from './tabs'

// Runs after a failed test too: with a faked clock left behind, a later test that awaits
// setImmediate could wait forever.
afterEach(() => vi.useRealTimers())

test.each([
  ['  ', null],
  [' https://a.b/c ', 'https://a.b/c'],
  ['ABOUT:BLANK', 'ABOUT:BLANK'],
  ['javascript:alert(1)', null],
  ['example.com:8080', null],
  ['example.com/a?b', 'https://example.com/a?b'],
  ['localhost:3000/x', 'http://localhost:3000/x'],
  ['127.0.0.1:8080', 'http://127.0.0.1:8080'],
  ['weather & tides', 'https://www.bing.com/search?q=weather%20%26%20tides'],
])('"%s" leads to %s', (typed, address) => {
  expect(normalizeAddress(typed)).toBe(address)
})

async function start() {
  const platform = new FakePlatform()
  const tabs = new BrowserTabs(platform.hidden, { changed() {}, reveal() {} })
  const viewer = await platform.page()
  const place = (convId: string, width: number) => tabs.place({ convId, viewer, size: { width, height: 400 } })
  // Empties the page's list as it reads it, so each check sees only what happened since the one
  // before.
  const done = (convId: string) => (tabs.find(convId)?.page as FakePage | undefined)?.actions.splice(0)
  return { tabs, viewer, place, done }
}

test('one tab is in view at a time, drawn smaller in a narrow panel', async () => {
  const { tabs, viewer, place, done } = await start()
  viewer.zoomFactor = 1.25
  await place('a', 600)
  await place('a', 1400)
  // 600 × 1.25 is 750, and 750 / 1000 gives a zoom of 0.75; 1750 would give 1.75, which is capped
  // at 1. The second placing only resizes, as tab and viewer are the same.
  expect(done('a')).toEqual(['resize 750 500 0.75', `show in ${viewer.id}`, 'resize 1750 500 1'])
  await place('b', 400)
  // A side must be more than 20, so this counts as no placement and hides the tab.
  await place('b', 20)
  expect([done('a'), done('b')]).toEqual([
    ['show nowhere'],
    ['resize 500 500 0.7', `show in ${viewer.id}`, 'show nowhere'],
  ])
  // The second call replaces the placement while the first still awaits its tab. The first then
  // finds that the placement is no longer its own and shows nothing.
  await Promise.all([place('c', 600), tabs.place(null)]) // the panel has closed before the new tab was there
  expect(done('c')).toEqual([])
})

test('callers at the same moment get the same tab, and closing takes it along while it still opens', async () => {
  const { tabs } = await start()
  // The first open registers its promise before it yields, so the second finds it, and closeAll
  // waits for it before it closes the tabs.
  const [one, other] = await Promise.all([tabs.open('a'), tabs.open('a'), tabs.closeAll()])
  expect(one).toBe(other)
  expect([one.page.destroyed, tabs.find('a')]).toEqual([true, undefined])
})

test('beyond six, the tab unused for longest rests, but for one that the user has written in, and comes back with its page', async () => {
  const { tabs, place } = await start()
  await place('shown', 600)
  ;(await tabs.open('held')).hold()
  tabs.startWork('working')
  for (const convId of ['working', 'a', 'b', 'c']) await (await tabs.open(convId)).load(`https://${convId}.test/`)
  // Makes "a" more recent than "b" and "c". When "d" comes as the seventh, "b" is the one to go:
  // the others are shown, held, at work, still opening or used later.
  await tabs.open('a')
  await tabs.open('d')
  const open = () => ['shown', 'held', 'working', 'a', 'b', 'c', 'd'].filter(convId => tabs.find(convId))
  expect(open()).toEqual(['shown', 'held', 'working', 'a', 'c', 'd'])
  expect(tabs.stateOf('b')).toMatchObject({ url: 'https://b.test/', pageId: '' })
  ;((await tabs.open('c')).page as FakePage).emit('pressed')
  await tabs.open('a')
  await tabs.open('d')
  expect((await tabs.open('b')).state.url).toBe('https://b.test/')
  expect(open()).toEqual(['shown', 'held', 'working', 'b', 'c', 'd'])
})

test('a page stands still when for five minutes no turn works in it, nobody holds it and nobody sees it', async () => {
  const { tabs, viewer, place } = await start()
  vi.useFakeTimers()
  const tab = await tabs.open('a')
  const page = tab.page as FakePage
  const pausesWithin = async (minutes: number) => {
    await vi.advanceTimersByTimeAsync(minutes * 60_000)
    return page.paused
  }
  tabs.startWork('a')
  // The timer set on opening fires after five minutes, finds the tab busy and does nothing. Only
  // endWork sets another.
  expect(await pausesWithin(60)).toBe(false)
  tabs.endWork('a')
  expect([await pausesWithin(4.9), await pausesWithin(0.2)]).toEqual([false, true])
  tabs.endWork('a') // of a turn that had no use for it
  expect(page.paused).toBe(true)

  await place('a', 600)
  expect(await pausesWithin(60)).toBe(false)
  // The viewer's reload hides the tab, which starts the five minutes afresh.
  viewer.emit('loadStarted') // the window is loaded anew, and may have no panel then
  expect([await pausesWithin(4.9), await pausesWithin(0.2)]).toEqual([false, true])
  ;(await tabs.open('a')).hold()
  expect(await pausesWithin(60)).toBe(false)
})

test('what a page asks, the user answers: on the card of a call, of the next one, or in the panel once the page is theirs', async () => {
  const { tabs } = await start()
  const tab = await tabs.open('a')
  const { signal } = new AbortController()
  const asks = (kind: PageQuestion['kind'] = 'confirm') => tab.page.answers?.({ kind, text: 'All?' }, signal)
  // No call is running: the alert and the leaving of an untouched page get a yes, while a confirm
  // gets null, which the page receives as false. The granted leave is not noted among the dialogs.
  expect([await asks('alert'), await asks('beforeunload'), await asks()]).toEqual([true, true, false])
  expect(tab.takePageEvents().dialogs).toEqual([
    'alert: All? (answered OK)',
    'confirm: All? (answered Cancel before the user had decided)',
  ])
  const [yes, no] = [async () => true, async () => false]
  await tab.startCall(yes, signal)
  expect(await asks()).toBe(true)
  tab.endCall(yes)
  // Between two calls the question waits, and the next call's card answers it. startCall returns
  // only once that is done.
  const late = asks()
  await tab.startCall(no, signal)
  expect(await late).toBe(false)
  expect(tab.takePageEvents().dialogs.at(-1)).toMatch(/as the user did not allow it/)
  // Must change nothing, since the current card is another one. Were it to count, the next
  // question would wait for a call that never begins.
  tab.endCall(yes) // cut off long ago, it ends only now
  expect(await asks()).toBe(false)
  tab.endCall(no)
  const taken = asks()
  // Taking the page over wakes the waiting question, which is then decided again and moves to the
  // panel.
  tab.hold()
  await vi.waitFor(() => expect(tab.state.question?.text).toBe('All?'))
  tab.questions.answer(true)
  expect(await taken).toBe(true)
  tab.handBack()
  const last = asks()
  // With the turn over no card will come, so the waiting question ends as null, and the page gets
  // false.
  tabs.endWork('a')
  expect(await last).toBe(false)
})

test('a user who presses a download hears that nothing was saved', async () => {
  const { tabs, place } = await start()
  const tab = await tabs.open('a')
  const page = tab.page as FakePage
  const refused = { name: 'ticket.pdf', address: '' }
  // Before any press the refusal is only noted for the model; it must not turn up as a question
  // once the tab is shown.
  page.emit('downloadRefused', refused)
  await place('a', 600)
  expect(tab.state.question).toBeUndefined()
  page.emit('pressed')
  page.emit('downloadRefused', refused)
  expect(tab.state.question).toMatchObject({ kind: 'alert', text: expect.stringContaining('ticket.pdf') })
})

test('what the user has filled in, the model leaves only with their word, and they may take as long as it takes them', async () => {
  vi.useFakeTimers()
  const tab = await (await start()).tabs.open('a')
  const { signal } = new AbortController()
  const card = vi.fn(async () => false)
  await tab.startCall(card, signal)
  const leaves = () => tab.page.answers?.({ kind: 'beforeunload', text: '' }, signal)
  expect(await leaves()).toBe(true)
  ;(tab.page as FakePage).emit('pressed')
  expect(await leaves()).toBe(false)
  expect(card.mock.calls).toEqual([[expect.stringContaining('离开'), true]])
  // The new page brings a new document symbol, so the press before it no longer counts as work to
  // protect.
  await tab.load('https://b.test/')
  expect(await leaves()).toBe(true)

  tab.hold()
  const waiting = tab.waitWhileHeld(signal)
  // The quarter of an hour runs from the last press: presses at minutes 10, 20 and 30 move the end
  // to minute 45, which the last advance reaches.
  for (const minutes of [10, 10, 10]) {
    await vi.advanceTimersByTimeAsync(minutes * 60_000)
    expect(tab.held).toBe(true)
    ;(tab.page as FakePage).emit('pressed')
  }
  await vi.advanceTimersByTimeAsync(15 * 60_000)
  expect([await waiting, tab.held]).toEqual([false, false])
})

test('while the user writes in the page, the model writes nothing', async () => {
  vi.useFakeTimers()
  const tab = await (await start()).tabs.open('a')
  const { signal } = new AbortController()
  await tab.waitWhileUserWrites(signal)
  const page = tab.page as FakePage
  page.emit('pressed')
  const rested = vi.fn()
  void tab.waitWhileUserWrites(signal).then(rested)
  // Each press comes 3 seconds after the last, within the 5 that a press counts, so the wait is
  // renewed for 30 seconds on end.
  for (let presses = 0; presses < 10; presses++) {
    await vi.advanceTimersByTimeAsync(3000)
    page.emit('pressed')
  }
  expect(rested).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(rested).toHaveBeenCalled()
})

test('what came after a sent form is loaded again only when the user wants to send it again', async () => {
  const tab = await (await start()).tabs.open('a')
  const page = tab.page as FakePage
  tab.go('reload')
  await vi.waitFor(() => expect(page.actions).toEqual(['reload']))
  page.answersForm = true
  for (const answer of [false, true]) {
    tab.go('reload')
    // The count is still 1 in the second round too, which shows that the refusal before it loaded
    // nothing.
    expect([tab.state.question?.kind, page.actions.length]).toEqual(['resend', 1])
    tab.questions.answer(answer)
    // Lets the promises behind the answer settle before the next round or the final check.
    await new Promise(setImmediate)
  }
  expect(page.actions).toEqual(['reload', 'reload'])
})

test('a stop ends the wait for the user, and a quarter of an hour also the hold', async () => {
  const tab = await (await start()).tabs.open('a')
  vi.useFakeTimers()
  tab.hold('Sign in')
  const stop = new AbortController()
  const [stopped, patient] = [tab.waitWhileHeld(stop.signal), tab.waitWhileHeld(new AbortController().signal)]
  stop.abort()
  // The stopped wait returns false but leaves the hold in place; only the one that runs out of
  // time hands the page back, and the request "Sign in" goes with it.
  expect([await stopped, tab.held]).toEqual([false, true])
  await vi.advanceTimersByTimeAsync(15 * 60_000)
  expect([await patient, tab.held, 'ask' in tab.state]).toEqual([false, false, false])
})
