/*
 * Plays out who has the computer: the user's hand pauses the work, a stop or Escape ends it, and
 * questions bring our window up. Each test scripts the model's steps on the made-up desk, then
 * acts as the user at a chosen moment, often by swapping a helper answer. What counts is the
 * overlay's phase, the state of our window, the commands that the helper heard and the results
 * that the model was told.
 */
import { expect, test, vi } from 'vitest'
import type { ChatEvent } from '../../../shared/chat/turn-events'
import { act, click, look, startDesk, windowOf, write } from '../computer.fixture'

/**
 * The key alone decides, whatever its value.
 */
const isPaused = (event: ChatEvent) => event.type === 'tool_meta' && 'paused' in event.meta

/** The user reaches for the mouse as soon as the helper watches. */
async function pausedDesk(steps: string[]) {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'full' })
  desk.window.show()
  desk.answers.watch = () => {
    // Removed before the mouse is touched, so the work is paused once and later watches get the
    // plain empty reply.
    delete desk.answers.watch
    desk.touchMouse()
    return {}
  }
  const request = await desk.send(steps)
  await desk.chat.until(request, isPaused)
  return { ...desk, request }
}

test('the user’s hand pauses the work; it goes on at their word, and only after a new look', async () => {
  // After the pause, the first click is refused, the wait runs because it needs no look, the next
  // click is refused as well, and only the one after the second look is carried out.
  const desk = await pausedDesk([look, click(5), act('wait', { duration: 0.01 }), click(5), look, click(5)])
  await expect.poll(() => desk.chat.service.requests).toHaveLength(2)
  expect([desk.phase(), desk.overlay()?.mouse, desk.overlay()?.bounds.width]).toEqual(['paused', 'take', 460])
  expect(desk.window.minimised).toBe(true)
  // A pause doesn't give the computer away: the paused conversation still holds it.
  expect(await desk.results(await desk.send([look], { convId: 'another' }))).toEqual([
    'Error: another conversation is using the computer right now. Try again later.',
  ])
  // A resume that names a conversation without control changes nothing.
  await desk.chat.page.invoke('computer:resume', 'another')
  expect(desk.phase()).toBe('paused')

  // The overlay names no conversation, so its button acts on the one in control.
  desk.overlay()?.page.tell('overlay:act', 'resume')
  expect([desk.phase(), desk.overlay()?.mouse]).toEqual(['acting', 'pass'])
  // Nineteen characters cut "The screen (1280×720" before its last digit, and "Clicked at [5, 50]"
  // before the app's name.
  const told = (await desk.results(desk.request)).map(text => text.slice(0, 19).trim())
  const stale = 'Error: Not executed'
  expect(told.slice(1)).toEqual([stale, 'Waited 0.01 s.', stale, 'The screen (1280×72', 'Clicked at [5, 50]'])
  await expect.poll(() => [desk.phase(), desk.window.minimised]).toEqual(['hidden', false])
  // False means that nobody holds Escape any more, so the key is the user's again.
  expect(desk.platform.keys.press()).toBe(false)
  expect(await desk.results(await desk.send([look], { convId: 'another' }))).toEqual([
    expect.stringContaining('screen'),
  ])
})

test('a stop in a pause ends the task without another action', async () => {
  const desk = await pausedDesk([look, click(5)])
  await desk.chat.page.invoke('computer:stop', 'conversation')
  expect((await desk.chat.until(desk.request)).at(-1)?.type).toBe('aborted')
  // Ending the pause wakes the waiting click, which must then see the stop instead of going on.
  expect(desk.input()).toEqual([])
})

test('the model’s Escape goes to the app; the user’s stops the task, also with the pointer on its way', async () => {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'full' })
  const taken: boolean[] = []
  // Escape is pressed while the helper handles each command. The first press, during the model's
  // own key, finds Escape freed; the second, during the move of the click, is taken and stops the
  // task. The length that push() returns is only filler for the reply.
  desk.answers.key = desk.answers.move = () => ({ pressed: taken.push(desk.platform.keys.press()) })
  const request = await desk.send([look, act('key', { text: 'Escape' }), click(5)])
  expect((await desk.chat.until(request)).at(-1)?.type).toBe('aborted')
  // No button line follows: the click was cut off between its move and its press.
  expect([taken, desk.input()]).toEqual([[false, true], ['key press escape 1']])
  expect(desk.overlay()?.page.heardOn('overlay:state')).toContainEqual([expect.objectContaining({ phase: 'stopped' })])
  // The overlay shows the stop for 700 ms before it hides, hence the poll.
  await expect.poll(() => [desk.overlay()?.visible, desk.helper.heard.includes('release')]).toEqual([false, true])
})

test('for a question our window comes back, and the user’s answer is no pause', async () => {
  const slack = windowOf('Slack')
  const desk = await startDesk([slack], { Slack: 'full' })
  desk.window.show()
  const request = await desk.send([look, act('key', { text: 'Return' }), click(5)])
  const { answer } = await desk.question(request)
  await expect.poll(() => [desk.phase(), desk.window.minimised]).toEqual(['asking', false])
  // While a question is open and no step is acting, input counts as part of the answer and must
  // not pause the work.
  desk.touchMouse()
  await desk.chat.page.invoke('computer:check') // its replies come after that event
  // The reply is ok only if our window has already gone and Slack was given the focus, so this
  // checks the order of events, not just the outcome.
  desk.answers.key = () => ({ ok: desk.window.minimised && desk.helper.heard.includes(`focus ${slack.hwnd}`) })
  await answer('allow')
  expect((await desk.results(request)).slice(1)).toEqual(['Pressed Enter in Slack.', 'Clicked at [5, 50] in Slack.'])
})

test('the app that had the keyboard has it again after a question, though our window stays on another screen', async () => {
  // At x 1300 our window lies beyond the 1280 pixels of the first screen, so it isn't in the way
  // and needn't be minimised.
  const [slack, own] = [windowOf('Slack'), windowOf('Tavrin', 1300, { pid: process.pid })]
  const desk = await startDesk([slack, own], { Slack: 'full' })
  desk.window.show()
  desk.window.setBounds({ x: 1300 })
  desk.answers.fore = () => ({ win: desk.window.focused ? own : slack })
  // A click in Slack takes the focus from our window. It succeeds only while ours isn't minimised.
  desk.answers.button = () => ({ ok: !Object.assign(desk.window, { focused: false }).minimised })
  desk.answers.focus = hwnd => ({ front: Number((desk.window.focused = Number(hwnd) !== slack.hwnd)) })
  const request = await desk.send([look, click(5), act('key', { text: 'Return' })])
  const { answer } = await desk.question(request)
  // Our window took the keyboard for the question. As it stays up afterwards, only an explicit
  // focus command gives the keyboard back to Slack.
  await expect.poll(() => desk.window.focused).toBe(true)
  await answer('allow')
  expect((await desk.results(request)).at(-1)).toBe('Pressed Enter in Slack.')
})

test('for questions of other tools our window comes up, too, Escape is for that, and the next step waits', async () => {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'full' })
  desk.window.show()
  const request = await desk.send([look, act('wait', { duration: 0.5 }), click(5)])
  const said = () => desk.overlay()?.page.heardOn('overlay:state').at(-1)
  // Once the overlay tells of the wait, that step is surely running, and the questions below fall
  // into it.
  await expect.poll(said).toEqual([expect.objectContaining({ text: '等待' })])
  // A question from another conversation must not bring our window up; the next one, from a second
  // request of the same conversation, must.
  await desk.question(await desk.send([write], { convId: 'another' }))
  const { answer } = await desk.question(await desk.send([write], { requestId: 'agent' }))
  // What the running step types would go on in our window.
  expect([desk.phase(), desk.window.minimised]).toEqual(['acting', true])
  // The window comes up only when the half-second wait has ended.
  await expect.poll(() => [desk.phase(), desk.window.minimised]).toEqual(['asking', false])
  expect(desk.platform.keys.press()).toBe(false)
  desk.touchMouse()
  await desk.chat.page.invoke('computer:check') // its replies come after that event
  // The click is still held back, as the question is open.
  expect(desk.input()).toEqual([])
  await answer('allow')
  expect((await desk.results(request)).at(-1)).toBe('Clicked at [5, 50] in Notes.')
})

test('the user’s hand is noticed also during a long action after a question', async () => {
  const desk = await startDesk([windowOf('Slack')], { Slack: 'full' })
  const request = await desk.send([look, act('key', { text: 'Return' })])
  const { answer } = await desk.question(request)
  desk.answers.key = () => null // it takes its time
  await answer('allow')
  const after = (line: string) => desk.helper.heard.slice(desk.helper.heard.lastIndexOf(line))
  // The helper watches again about 1000 ms after the question, though the key press has had no
  // reply yet.
  await expect.poll(() => after('key press enter 1')).toContain('watch on')
  desk.touchMouse()
  await expect.poll(() => [desk.phase(), after('watch on').at(-1)]).toEqual(['paused', 'release']) // it ends
  // The key press never gets its reply, so the stop is what ends this request.
  await desk.chat.page.invoke('computer:stop', 'conversation')
})

test('our window that is slow to go stays up once the task has been stopped', async () => {
  const win = windowOf('Tavrin', 0, { pid: process.pid })
  const desk = await startDesk([win])
  desk.window.show()
  // Our window stays in front even after it was minimised, as if slow to go, and the stop falls
  // into just that wait.
  desk.answers.fore = () => {
    if (desk.window.minimised) void desk.chat.page.invoke('computer:stop', 'conversation')
    return { win }
  }
  await desk.chat.until(await desk.send([look]))
  // The stopped task must not leave our window minimised.
  await expect.poll(() => desk.window.minimised).toBe(false)
})

test('a stop while the user is asked leaves our window up', async () => {
  const desk = await startDesk([windowOf('Slack')], { Slack: 'full' })
  desk.window.show()
  const asked = await desk.send([look, act('key', { text: 'Return' })])
  await desk.question(asked)
  await expect.poll(desk.phase).toBe('asking')
  // Two writes keep questions open in this conversation after the asking request is gone.
  const agent = await desk.send([write, write], { requestId: 'agent' })
  const { answer } = await desk.question(agent)
  const waiting = await desk.send([look], { requestId: 'waiting' })
  // This look has started but waits for the open question before it takes control.
  await desk.chat.until(waiting, event => event.type === 'tool_start')
  // Spied on only from here, since the first look may rightly have minimised the window.
  const minimise = vi.spyOn(desk.window, 'minimise')
  for (const request of [asked, waiting]) {
    await desk.chat.page.invoke('chat:abort', request)
    await desk.chat.until(request)
  }
  await answer('allow')
  await (await desk.question(agent)).answer('allow')
  await desk.results(agent)
  await expect.poll(desk.phase).toBe('hidden')
  // Once both requests are aborted, the answers that follow must not let a leftover wait take the
  // screen again.
  expect(minimise).not.toHaveBeenCalled()
})

test('a question that comes while the app gets the keyboard back is shown, too', async () => {
  const desk = await startDesk([windowOf('Slack')], { Slack: 'full' })
  desk.window.show()
  const request = await desk.send([look, act('key', { text: 'Return' })])
  const first = await desk.question(request)
  // Without a reply, the return of the keyboard hangs, which leaves time for the second question
  // to arrive.
  desk.answers.focus = () => null // it takes its time
  await first.answer('allow')
  await expect.poll(() => desk.helper.heard.at(-1)).toContain('focus')
  const second = await desk.question(await desk.send([write], { requestId: 'agent' }))
  // The second question is taken up only after the unanswered focus command has been given up,
  // hence the longer timeout.
  await expect.poll(() => [desk.phase(), desk.window.minimised], { timeout: 5000 }).toEqual(['asking', false])
  // The key press approved first still waits, because untilAnswered() waits again whenever another
  // round of questions has begun.
  expect(desk.input()).toEqual([])
  await second.answer('allow')
  expect((await desk.results(request)).at(-1)).toBe('Pressed Enter in Slack.')
})
