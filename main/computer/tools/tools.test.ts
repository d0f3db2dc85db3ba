/*
 * Plays scripted steps through a chat with a practice service and a practice helper, and checks
 * what the model is offered and told. A step such as `#call` or `#say` is sent, then the test
 * reads either the last request the service got or the texts of the results. Where an action is
 * refused or breaks off, what the helper heard shows which input was really made.
 */
import { expect, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ToolDeclaration } from '../../../shared/tools/tool'
import { act, click, look, startDesk, windowOf } from '../computer.fixture'

test('the tools are offered only to a model that sees, may use them and has a reason to', async () => {
  const { chat, send } = await startDesk([])
  // `request` is spread last, so a case can overrule `computerUsed: false`. The answer is read
  // from the newest request alone, as all cases share one chat.
  const offers = async (words: string, request: Partial<ChatRequest> = {}) => {
    await chat.until(await send([`#say ${words}`], { computerUsed: false, ...request }))
    return JSON.stringify(chat.service.requests.at(-1)?.body).includes('<computer>')
  }
  expect(await offers('Open the app')).toBe(true)
  expect(await offers('Go on', { computerUsed: true })).toBe(true)
  expect(await offers('A poem')).toBe(false)
  expect(await offers('Open the app', { vision: false })).toBe(false)
  expect(await offers('Open the app', { power: undefined })).toBe(false)
  const { settings } = chat.program
  // This case comes last because the setting stays off for the rest of the test.
  settings.replace({ ...settings.current, computer: { enabled: false, apps: [] } })
  expect(await offers('Open the app')).toBe(false)
})

test('a service’s own tools get their pictures in the result; where they are refused, our function takes over', async () => {
  const { chat, send } = await startDesk([])
  const { settings } = chat.program
  const providers = chat.service.settings.providers.map(entry => ({ ...entry, format: 'anthropic' as const }))
  settings.replace({ ...settings.current, providers })
  const native = { model: 'practice-opus-5', providerId: providers[0]?.id }
  const lastAsked = async (step: string) => {
    await chat.until(await send([step], native))
    const { tools, system, messages } = chat.service.requests.at(-1)?.body ?? { model: '', messages: [] }
    // A tool without a name is listed by its type.
    const names = (tools as (ToolDeclaration & { name?: string })[]).map(tool => tool.name ?? tool.type)
    return { names, system: JSON.stringify(system), last: messages?.at(-1) }
  }
  expect(await lastAsked('#call screenshot {}')).toMatchObject({
    names: ['computer_toolset_20260801', 'computer_apps'],
    last: { content: [{ type: 'tool_result', content: [{ type: 'image' }, { type: 'text' }] }] },
  })
  // The second step shows that the change lasts: after the error, a plain message still goes out
  // with `computer` alone.
  for (const step of ['#error toolset 1', '#say Again']) {
    const { names, system } = await lastAsked(step)
    expect([names, system.includes('computer_apps')]).toEqual([['computer'], false])
  }
})

test('nonsense is refused before anything moves, and ends its step', async () => {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'full' })
  // The order matters: the first click must come before the look, which provides the screenshot
  // that later coordinates are measured in. That picture is 1280 wide, so x runs from 0 to 1279
  // and 1280 is the first value outside.
  const cases: [string, string][] = [
    [click(5), 'Error: take a screenshot first: coordinates'],
    [look, 'The screen (1280×720). In front: Notes — "A Notes file".'],
    ['#call computer {"action":', 'Error: the arguments were not valid JSON'],
    [act('constructor'), 'Error: unknown action "constructor". Actions: request_access, open_application'],
    [click(1280), 'Error: [1280, 50] is outside the screenshot (1280×720).'],
    [act('mouse_move', { coordinate: [null, 3] }), 'Error: give coordinate as [x, y].'],
    [act('left_click_drag', { coordinate: [1, 1] }), 'Error: start_coordinate: give coordinate'],
    [click(5, { text: 'Return' }), 'Error: "Return" isn\'t a modifier key'],
    [act('scroll', { scroll_direction: 'in' }), 'Error: scroll_direction is up'],
    [act('zoom', { region: [10, 10, 13, 90] }), 'Error: the region is too small.'],
    [act('key', { text: 'ctrl+' }), 'Error: "ctrl+" isn\'t a key or combination'],
    [`${act('type', { text: 'x'.repeat(5001) })} ${click(5)}`, 'Error: at most 5000 characters'],
  ]
  // The last of the twelve steps makes two calls, so thirteen texts come back; the click after the
  // refused typing is not tried.
  const told = [...cases.map(([, text]) => text), 'Not executed: an earlier computer action in this turn failed.']
  expect(await desk.run(...cases.map(([step]) => step))).toEqual(told.map(text => expect.stringContaining(text)))
  // Any other line, such as a pressed button, would mean that a refused call had reached the
  // helper as input.
  expect(desk.helper.heard.filter(line => !/^(wins|fore|at|cursor|watch|focused|release)/.test(line))).toEqual([])
})

test.each([
  [{ ok: false, error: 'blocked' }, 'Error: Windows blocked the input'],
  [{ ok: false, error: 'the rest was left out' }, 'Error: the rest was left out'],
  [null, 'could not start (helper exited)'],
])('a helper that answers %j in the middle of a drag is explained, and the button lifted', async (reply, told) => {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'click' })
  // Only the move to the end of the drag, at x 90, gets the bad reply, so the button is already
  // down by then. For `null` the helpers are destroyed first, which is how "helper exited" comes
  // about.
  desk.answers.move = x => {
    if (x === '90' && !reply) for (const instance of desk.helper.instances) instance.destroy()
    return x === '90' ? reply : {}
  }
  const results = await desk.run(look, act('left_click_drag', { start_coordinate: [5, 5], coordinate: [90, 5] }))
  expect(results[1]).toContain(told)
  // Expected for all three replies, even where the helper is gone: a button left down would go on
  // dragging for the user.
  expect(desk.input()).toEqual(['button left down 1 -', 'button left up 1 -'])
})
