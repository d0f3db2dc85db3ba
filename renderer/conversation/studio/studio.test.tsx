/*
 * Checks the cards of the video studio against a fake bridge and the real store: their heading
 * lines, the labels for times, taking a result back, and saving subtitles. The later tests follow
 * the whole circle in which a card writes to the chat in the store and is drawn again with what
 * was kept there. Two of them control when or whether the file is written, because the order of
 * writing, storing and sending is what they are about.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { ToolPart } from '../../../shared/chat/conversation'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { VideoToolMeta } from '../../../shared/tools/tool-cards'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState, subscribeStore } from '../../state'
import { call, keptMeta, line, showCall } from '../card.fixture'
import { cueTimeLabel, formatMediaSeconds } from './media-times'

afterEach(cleanup)

const video = (meta: Partial<VideoToolMeta>): VideoToolMeta => ({ kind: 'video', op: 'edit', ...meta })
const running = { status: 'running' } as const

// The first row names each source once and skips the clip without one. In the second the reported
// operation wins over the tool's name, and 3 of 7 rounds to 43%. In the fourth expected line
// "v21:14" is the id v2 followed directly by the length 1:14. The failed row has no video meta, so
// the tool's name gives the words.
test.each<[ToolPart, string[]]>([
  [
    call('edit_video', { clips: [{ src: 'v1' }, { src: 'v2' }, { src: 'v1' }, {}] }, running),
    ['正在剪辑视频', 'v1 + v2', ''],
  ],
  [
    call('make_subtitles', { src: 'v1' }, { ...running, meta: video({ progress: { stage: 'x', done: 3, total: 7 } }) }),
    ['正在剪辑视频', '', '43%'],
  ],
  [
    call('edit_video', {}, { meta: video({ id: 'v2', src: 'a', duration: 74.2, w: 640, h: 360 }) }),
    ['剪辑视频', 'v21:14 · 640×360', ''],
  ],
  [call('edit_video', {}, { meta: video({ id: 'v2', src: 'a', undone: true }) }), ['剪辑视频', 'v2', '已撤销']],
  [
    call('make_subtitles', { src: 'v1' }, { status: 'error', meta: { kind: 'other', error: 'x' } }),
    ['生成字幕', 'v1', '失败'],
  ],
])('%o reads %j', (part, expected) => {
  fakeBridge()
  showCall(part)
  expect(line()).toEqual(expected)
})

test.each([
  [3, '3 秒', '00:03.0'],
  [59.94, '59.9 秒', '00:59.9'],
  [59.95, '1:00', '00:59.9'],
  [3662.34, '61:02', '01:02.3'],
])('%f seconds are %s long, and a line there begins at %s', (seconds, length, label) => {
  expect([formatMediaSeconds(seconds), cueTimeLabel(seconds)]).toEqual([length, label])
})

test('a video is taken back in the chat it stands in, not while that is answered', () => {
  fakeBridge({ saveConv: () => null })
  const part = call('edit_video', {}, { meta: video({ id: 'v2', src: 'a.mp4', before: 'b.mp4' }) })
  const { redraw } = showCall(part)
  // The card stands in the chat with the id "chat"; an entry under that id means it is being
  // answered.
  act(() => setStoreState(() => ({ streaming: { chat: 'r' } })))
  expect(screen.getByRole('button', { name: '撤销' }).hasAttribute('disabled')).toBe(true)
  // Another chat is open now, yet the click must still reach the chat the card was drawn in.
  act(() => setStoreState(() => ({ streaming: {}, currentId: 'other' })))
  fireEvent.click(screen.getByRole('button', { name: '撤销' }))
  expect(keptMeta()).toMatchObject({ undone: true })
  // The card has no flag of its own, so it shows the change only when drawn with the kept meta.
  redraw({ ...part, meta: keptMeta() })
  // A result taken back can't be compared, though its original is still known.
  expect(screen.queryByRole('button', { name: '对比' })).toBeNull()
  fireEvent.click(screen.getByRole('button', { name: '恢复' }))
  expect(keptMeta()).toMatchObject({ undone: false })
})

test('corrected subtitles count once they are in their file, and only then go into the video', async () => {
  // Read anew at each call, so the test can let the file become writable halfway.
  let writable = false
  const main = fakeBridge({ saveSubs: () => writable, saveConv: () => null })
  const cues = ['one', 'two'].map((text, i) => ({ start: i, end: i + 1, text }))
  showCall(call('make_subtitles', {}, { meta: video({ op: 'subs', id: 's1', of: 'v1', srt: 'a.srt', cues }) }))
  const [first] = screen.getAllByRole('textbox')
  const leave = () => act(async () => fireEvent.blur(first as HTMLElement))
  const burn = () => act(async () => fireEvent.click(screen.getByRole('button', { name: '烧进视频' })))
  const sent = () =>
    getStoreState().cache.chat?.messages.flatMap(message => (message.role === 'user' ? message.text : []))

  // Leaving a line that was not changed writes nothing.
  await leave()
  expect(main.callsOf('saveSubs')).toEqual([])
  fireEvent.change(first as HTMLElement, { target: { value: 'ONE' } })
  await leave()
  // Leaving has failed already, and the button tries again. That fails too, so the chat keeps the
  // old lines and no message goes out.
  await burn()
  expect(keptMeta()).toMatchObject({ cues })
  expect(getStoreState().toasts.at(-1)).toMatchObject({ text: '字幕没保存上', kind: 'error' })
  expect(sent()).toEqual([])

  writable = true
  const models = [{ id: 'm', enabled: true, vision: false }]
  const provider = {
    id: 'p',
    name: '',
    preset: 'custom',
    baseURL: 'http://localhost:1',
    apiKey: '',
    enabled: true,
    models,
  }
  // A provider with an enabled model is set up for the message to go to. With no chat open, the
  // message can land in the right one only through the id the card remembers.
  setStoreState(() => ({ currentId: null, settings: { ...settingsDefaults, providers: [provider] } }))
  // Nothing was typed since the failure, but the lines still count as unsaved and are written now.
  await burn()
  expect(sent()).toEqual(['把字幕 s1 烧进视频 v1'])
  expect(keptMeta()).toMatchObject({ cues: [{ text: 'ONE' }, { text: 'two' }] })
  // The whole list is written each time, with the times untouched.
  expect(main.callsOf('saveSubs').at(-1)).toEqual(['a.srt', [{ ...cues[0], text: 'ONE' }, cues[1]]])
})

// The write is held open while the second line is typed. What comes back from the chat then still
// has the old second line, and it must not overwrite the new one.
test('what is typed while the line before it is saved stays', async () => {
  // Replaced at once by the resolver below, since a promise runs its executor immediately.
  let written = (_: boolean) => {}
  const writing = new Promise<boolean>(resolve => {
    written = resolve
  })
  fakeBridge({ saveSubs: () => writing, saveConv: () => null })
  const cues = ['one', 'two'].map((text, i) => ({ start: i, end: i + 1, text }))
  const part = call('make_subtitles', {}, { meta: video({ op: 'subs', srt: 'a.srt', cues }) })
  const { redraw } = showCall(part)
  // Plays the part of the chat: each change of the store draws the card again with the meta kept
  // there.
  const end = subscribeStore(() => redraw({ ...part, meta: keptMeta() }))
  const [first, second] = screen.getAllByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(first as HTMLElement, { target: { value: 'ONE' } })
  fireEvent.blur(first as HTMLElement)
  fireEvent.change(second as HTMLElement, { target: { value: 'TWO' } })
  written(true)
  // Only the first correction is stored, because the save took the lines as they were when the
  // first field was left.
  await expect.poll(keptMeta).toMatchObject({ cues: [{ text: 'ONE' }, { text: 'two' }] })
  expect([first?.value, second?.value]).toEqual(['ONE', 'TWO'])
  // Stops the redrawing before the card is cleaned away.
  end()
})
