/*
 * Tests the message box as a whole: the real Composer is rendered on the real store, and only the
 * bridge to the main process is faked. A test sets up the store, acts through the field, the buses
 * or the store, and then looks at the box, the cached messages or the calls the bridge has
 * recorded. Store and drafts outlive a rendered component, so both are reset before each test.
 * Where timing matters, a test holds back the bridge's answer and gives it at a chosen moment.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Attachment, type Conversation, newAnswerMessage } from '../../shared/chat/conversation'
import { type Settings, settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import {
  closeWorkflows,
  composerAttachBus,
  composerFilesBus,
  composerTextBus,
  fillComposer,
  getStoreState,
  isIncognito,
  newChat,
  rewindTo,
  setNoMemory,
  setStoreState,
} from '../state'
import { Composer } from './Composer'
import { changeDraft, draftOf } from './drafts'

/**
 * The only provider in the settings, at a local address. The test of workflows relies on that, and
 * swaps in another address when it needs a model that isn't local.
 */
const provider = {
  id: 'service',
  name: 'Service',
  preset: 'custom',
  baseURL: 'http://localhost:1/v1',
  apiKey: '',
  enabled: true,
  models: [{ id: 'model-a', enabled: true, vision: true }],
}
const conversation = (id: string): Conversation => ({
  id,
  title: id,
  createdAt: 0,
  updatedAt: 0,
  messages: [],
  modelRef: { providerId: 'service', model: 'model-a' },
  folders: [],
})

/**
 * The fake bridge of the running test. Tests replace entries of its answers and read callsOf to
 * see what was asked of the main process.
 */
let main: ReturnType<typeof fakeBridge>

beforeEach(() => {
  main = fakeBridge({ chatStart: () => true, saveAttachment: (name: string) => `stored-${name}` })
  document.execCommand = () => false // there is none here: texts are set the plain way
  setStoreState(() => ({
    settings: { ...settingsDefaults, autoTitle: false, providers: [provider] },
    cache: { a: conversation('a'), b: conversation('b') },
    currentId: null,
    streaming: {},
    steerQueue: {},
    crons: {},
    toasts: [],
    rewind: null,
  }))
  // Drafts are not part of the state set above, so they are emptied by hand. "new" is the key of
  // the draft that belongs to no conversation yet.
  for (const key of ['new', 'a', 'b']) changeDraft(key, () => ({ text: '', chips: [] }))
})
afterEach(cleanup)

const box = () => screen.getByRole<HTMLTextAreaElement>('textbox')
/**
 * Sets the whole value of the box. It does not add to what is there.
 */
const type = (value: string) => fireEvent.input(box(), { target: { value } })
/**
 * The async act lets promises that the key press has started settle before the test goes on.
 */
const press = (key: string, more = {}) => act(async () => void fireEvent.keyDown(box(), { key, ...more }))
const open = (currentId: string | null) => void act(() => setStoreState(() => ({ currentId })))
/**
 * Looks through every cached conversation, because a first message creates one whose id the test
 * doesn't know.
 */
const sentTexts = () =>
  Object.values(getStoreState().cache).flatMap(({ messages }) =>
    messages.flatMap(message => (message.role === 'user' ? [message.text] : [])),
  )

test.each<[name: string, sendKey: Settings['sendKey'], keys: object, sends: boolean]>([
  ['Enter', 'enter', {}, true],
  ['Shift and Enter', 'enter', { shiftKey: true }, false],
  ['Ctrl and Enter', 'enter', { ctrlKey: true }, false],
  ['Enter of an input method', 'enter', { isComposing: true }, false],
  ['Enter that ends an input method’s word', 'enter', { keyCode: 229 }, false],
  ['Enter, when Ctrl is asked for', 'ctrlEnter', {}, false],
  ['Ctrl and Enter, when asked for', 'ctrlEnter', { ctrlKey: true }, true],
])('%s (%s)', async (_, sendKey, keys, sends) => {
  setStoreState(({ settings }) => ({ settings: settings && { ...settings, sendKey } }))
  render(<Composer empty />)
  type(' 你好 ')
  await press('Enter', keys)
  // A sent text loses the blanks around it, so " 你好 " arrives as "你好". One that isn't sent stays
  // in the box exactly as typed.
  expect(sentTexts()).toEqual(sends ? ['你好'] : [])
  expect(box().value).toBe(sends ? '' : ' 你好 ')
})

test.each([
  ['cells of a spreadsheet, which come with a picture of themselves', 'a\tb', '<table><td>a<td>b</table>', 0],
  ['a picture of a web page, which comes with its text', 'A cat', '<img src="cat.png" alt="A cat">', 1],
  ['a screenshot', '', '', 1],
])('pasted: %s', (_, plain, html, attached) => {
  render(<Composer empty />)
  const texts: Record<string, string> = { 'text/plain': plain, 'text/html': html }
  // The same picture comes with all three cases, so the two texts alone decide whether it is
  // attached.
  const files = [new File(['x'], 'image.png', { type: 'image/png' })]
  fireEvent.paste(box(), { clipboardData: { files, getData: (type: string) => texts[type] ?? '' } })
  expect(draftOf('new').chips).toHaveLength(attached)
})

test('a chat whose model was removed says which one answers now, until it has', () => {
  const answered = newAnswerMessage('my-model', 'At home')
  // The settings hold no provider "home", so this chat's model can't be found and model-a has to
  // step in.
  const chat = { ...conversation('a'), modelRef: { providerId: 'home', model: 'my-model' }, messages: [answered] }
  setStoreState(() => ({ cache: { a: chat }, currentId: 'a' }))
  render(<Composer empty={false} />)
  expect(screen.getByText(/「my-model」不在了.*model-a（Service）/)).toBeTruthy()
  // Once the newest answer comes from model-a, the notice has nothing left to tell.
  const next = newAnswerMessage('model-a', 'Service')
  act(() => setStoreState(() => ({ cache: { a: { ...chat, messages: [answered, next] } } })))
  expect(screen.queryByText(/不在了/)).toBeNull()
})

test('each conversation keeps its draft, and what could not be sent comes back to it', async () => {
  // The bridge's answer hangs until refuse is called. Each call of cronLoop puts a new function
  // here, so refuse belongs to the latest one.
  let refuse = () => {}
  main.answers.cronLoop = () => new Promise(resolve => (refuse = () => resolve({ error: 'no' })))
  render(<Composer empty />)
  type('/loop 5m look')
  await press('Enter')
  open('b') // the user doesn't wait
  type('for b')
  // The refusal arrives while b is shown. It must not touch b's text, nor a's, but return to the
  // draft for a new chat, where the command was written.
  await act(async () => refuse())
  expect(box().value).toBe('for b')
  open('a')
  expect(box().value).toBe('')
  open(null)
  expect(box().value).toBe('/loop 5m look')
  open('b')
  expect(box().value).toBe('for b')
  type('/loop b')
  await press('Enter')
  await act(async () => refuse())
  // The second refusal belongs to a command written in b itself, so this time the text comes back
  // there.
  expect(box().value).toBe('/loop b') // in b, which was there before, if without any message
})

test('a new chat stays incognito as long as what was written for it stands in the box', () => {
  render(<Composer empty />)
  act(() => setNoMemory(true))
  type('Between us')
  open('a')
  act(() => newChat())
  expect([box().value, isIncognito(getStoreState())]).toEqual(['Between us', true])
  // The text is what held the new chat incognito. With the box empty, the next newChat starts an
  // ordinary one.
  type('')
  act(() => newChat())
  expect(isIncognito(getStoreState())).toBe(false)
})

test('what was written for an incognito chat is for one after a crash, too', async () => {
  const first = render(<Composer empty />)
  type('Between us')
  // The draft reaches sessionStorage some time after the typing, so the test has to wait for it.
  await vi.waitFor(() => expect(sessionStorage.getItem('tavrin.drafts')).toContain('Between us'))
  act(() => setNoMemory(true))
  await vi.waitFor(() => expect(sessionStorage.getItem('tavrin.drafts')).toContain('"incognito":true'))
  // A copy of what the page has stored. It is put back after the unmounting and clearing below, so
  // nothing these steps write can take its place, and the next render starts like a fresh page.
  const left = sessionStorage.getItem('tavrin.drafts') ?? ''
  first.unmount()
  act(() => changeDraft('new', () => ({ text: '' }))) // another page knows of nothing
  // With the draft emptied first, this also ends the incognito state. What the last line finds can
  // therefore only come from the stored copy.
  act(() => newChat())
  sessionStorage.setItem('tavrin.drafts', left)
  render(<Composer empty />)
  expect([box().value, isIncognito(getStoreState())]).toEqual(['Between us', true])
})

test('while a task runs, a command is carried out or has to wait, and is no word to the model', async () => {
  // An entry in streaming marks the conversation as having a running task. Its value is the id of
  // the request, which is what chatAbort gets.
  setStoreState(() => ({ currentId: 'a', streaming: { a: 'request' } }))
  render(<Composer empty={false} />)
  type('/workflows ')
  await press('Enter')
  // Opening the list of workflows doesn't disturb the task, so this command is carried out at once
  // and leaves the box.
  expect([getStoreState().workflowsOpen, box().value]).toEqual([{ runId: null }, ''])
  type('/loop 5m check the build')
  await press('Enter')
  // A loop can't start now. One notice says so, and the text stays for later.
  expect([getStoreState().toasts.length, box().value]).toEqual([1, '/loop 5m check the build'])
  expect(getStoreState().steerQueue).toEqual({})
  act(closeWorkflows)
})

test('while a task runs, text is added to it and files have to wait', async () => {
  setStoreState(() => ({ currentId: 'a', streaming: { a: 'request' } }))
  render(<Composer empty={false} />)
  type('also this')
  await press('Enter')
  expect(getStoreState().steerQueue.a).toMatchObject([{ text: 'also this' }])
  expect(box().value).toBe('')

  type('and this file')
  await act(async () => composerFilesBus.emit([new File(['x'], 'notes.txt')]))
  await press('Enter')
  // A file can't join a running task, so neither it nor its text is taken: the text is still
  // there, and one notice has appeared.
  expect(box().value).toBe('and this file')
  expect(getStoreState().toasts).toHaveLength(1)
  // A detail of 2 marks the second click of a double click. The button may have turned into the
  // one for stopping between the two, so this click must not abort anything.
  fireEvent.click(screen.getByLabelText('停止生成'), { detail: 2 }) // of a double click that has sent the message
  expect(main.callsOf('chatAbort')).toEqual([])
  fireEvent.click(screen.getByLabelText('停止生成'))
  expect(main.callsOf('chatAbort')).toEqual([['request']])
})

test('texts from elsewhere join what is written, and take away only what they had put there', () => {
  const fill = { convId: 'a', atts: [] as Attachment[] }
  // The fills below come before the first render, and wait in the store until the box is mounted.
  setStoreState(() => ({ currentId: 'a' }))
  // While the page was still being loaded.
  for (const convId of ['b', 'a']) fillComposer({ ...fill, convId, text: 'zero', replace: false })
  render(<Composer empty={false} />)
  expect(box().value).toBe('zero')
  // A fill without replace goes below the text: "one \n" and "two" give "one\ntwo", with the
  // trailing blanks dropped. One with replace goes on top and takes the place of the message that
  // the last such fill put there, so "sent before" drives out "sent", and an empty text just
  // removes it. Once the user has edited that message, it is theirs and stays. While an input
  // method is composing, "five" is held back until the word ends.
  const steps: [does: () => void, text: string][] = [
    [() => type('one \n'), 'one \n'],
    [() => fillComposer({ ...fill, text: 'two', replace: false }), 'one\ntwo'],
    [() => fillComposer({ ...fill, text: 'sent', replace: true }), 'sent\none\ntwo'],
    [() => fillComposer({ ...fill, text: 'sent before', replace: true }), 'sent before\none\ntwo'],
    [() => fillComposer({ ...fill, text: '', replace: true }), 'one\ntwo'],
    [() => fillComposer({ ...fill, text: 'sent', replace: true }), 'sent\none\ntwo'],
    // Taken out of the chat, it makes way only when the user goes back further, or undoes that; not for a summary's message.
    [() => fillComposer({ ...fill, text: 'cut', replace: true, cut: true }), 'cut\none\ntwo'],
    [() => fillComposer({ ...fill, text: 'folded', replace: true }), 'folded\ncut\none\ntwo'],
    [() => type('sent, and changed\ntwo'), 'sent, and changed\ntwo'],
    [() => fillComposer({ ...fill, text: '', replace: true }), 'sent, and changed\ntwo'],
    [() => composerTextBus.emit('four'), 'four'],
    [() => composerTextBus.emit(), 'four'],
    [() => fillComposer({ ...fill, convId: 'b', text: 'for b', replace: false }), 'four'],
    [() => fireEvent.compositionStart(box()), 'four'],
    [() => fillComposer({ ...fill, text: 'five', replace: false }), 'four'],
    [() => fireEvent.compositionEnd(box()), 'four\nfive'],
    [() => setStoreState(() => ({ currentId: 'b' })), 'zero\nfor b'],
  ]
  // Each step starts from the text the one before it has left, so their order matters.
  for (const [does, text] of steps) {
    act(does)
    expect(box().value).toBe(text)
  }
})

test('a file finds its chip wherever the user has gone, or is deleted when nobody waits for it', async () => {
  // Set anew with each call of saveAttachment. Calling it finishes the storing of the latest file.
  let store = (_name: string) => {}
  main.answers.saveAttachment = (name: string) => new Promise(resolve => (store = () => resolve(`stored-${name}`)))
  setStoreState(() => ({ currentId: 'a' }))
  const { container } = render(<Composer empty={false} />)
  // Gives the box a file, lets the test do something while that file is being stored, and then
  // finishes the storing.
  const attachAndStore = async (name: string, meanwhile: () => void) => {
    act(() => composerFilesBus.emit([new File(['x'], name)]))
    // Has to come before store is called: until the bridge has been asked for this file, store is
    // still the function of the one before, or does nothing.
    await expect.poll(() => main.callsOf('saveAttachment').at(-1)?.[0]).toBe(name)
    meanwhile()
    await act(async () => store(name))
  }
  await attachAndStore('kept.txt', () => open('b'))
  // b is shown now, and the chip belongs to the draft of a.
  expect(container.querySelector('.chip')).toBeNull()
  open('a')
  await expect.poll(() => container.querySelector('.chip.ready')?.textContent).toContain('kept.txt')

  // The second button, since kept.txt still has the first chip.
  await attachAndStore('gone.txt', () => fireEvent.click(screen.getAllByLabelText(/^移除/)[1] as Element))
  // By now the file is stored although its chip is leaving, so it has to be deleted again.
  await expect.poll(() => main.callsOf('deleteAttachment')).toContainEqual(['stored-gone.txt'])
})

test('Enter sends as soon as the file is read, unless something else is written meanwhile', async () => {
  let stored = (_name: string) => {}
  main.answers.saveAttachment = () => new Promise<string>(resolve => (stored = resolve))
  const { container } = render(<Composer empty />)
  const attachAndPress = async (text: string) => {
    act(() => composerFilesBus.emit([new File(['x'], 'notes.txt')]))
    type(text)
    await press('Enter')
  }
  await attachAndPress('read this')
  // The file is still being read, so Enter has been noted but nothing is sent yet.
  expect(sentTexts()).toEqual([])
  await expect.poll(() => main.callsOf('saveAttachment')).toHaveLength(1)
  await act(async () => stored('notes.txt'))
  await expect.poll(sentTexts).toEqual(['read this'])

  // Sending has moved the user to the new conversation. This goes back to a chat that doesn't
  // exist yet.
  open(null)
  await attachAndPress('and')
  // The changed text takes back the earlier Enter, so the file gets ready and the message stays in
  // the box.
  type('and this')
  await expect.poll(() => main.callsOf('saveAttachment')).toHaveLength(2)
  await act(async () => stored('notes.txt'))
  await expect.poll(() => container.querySelector('.chip.ready')).not.toBeNull()
  expect(sentTexts()).toEqual(['read this'])
  expect(box().value).toBe('and this')

  // Wherever the user is by then, it goes in its own chat. The first message of a new one would take them there.
  for (const [chat, text, isSent] of [
    ['a', 'for a', true],
    [null, 'for a new one', false],
  ] as const) {
    open(chat)
    // Calls add up over the whole test, so each round counts from where it began.
    const files = main.callsOf('saveAttachment').length
    await attachAndPress(text)
    await expect.poll(() => main.callsOf('saveAttachment')).toHaveLength(files + 1)
    open('b')
    setStoreState(() => ({ toasts: [] }))
    await act(async () => stored('notes.txt'))
    // The message for a is sent although b is shown. The one for a new chat is not, and a notice
    // tells the user instead.
    expect(sentTexts().includes(text)).toBe(isSent)
    expect(getStoreState()).toMatchObject({ currentId: 'b', toasts: { length: isSent ? 0 : 1 } })
  }
})

test('who types in another field goes on there when the message box comes', () => {
  const { rerender } = render(<input aria-label="title" />)
  screen.getByLabelText('title').focus()
  rerender(
    <>
      <input aria-label="title" />
      <Composer empty />
    </>,
  )
  // Focused once more, so that the switch of conversation also begins with the user in the title
  // field.
  screen.getByLabelText('title').focus()
  open('a')
  expect(document.activeElement).toBe(screen.getByLabelText('title'))
})

test('a year of receipts that is dropped at once is read a few files at a time', async () => {
  // How many files are being stored at the moment, and the most there have been at once.
  let [held, most] = [0, 0]
  main.answers.saveAttachment = async (name: string) => {
    most = Math.max(most, ++held)
    // Without a pause here, each call would end before another could overlap it, and the peak
    // would tell nothing.
    await new Promise(resolve => setTimeout(resolve, 1))
    held--
    return `stored-${name}`
  }
  const { container } = render(<Composer empty />)
  const receipts = Array.from({ length: 60 }, (_, i) => new File(['x'], `${i}.txt`))
  act(() => composerFilesBus.emit(receipts))
  await expect.poll(() => container.querySelectorAll('.chip.ready').length).toBe(60)
  // The reading uses three slots. The bound leaves a little room, but fails clearly if all 60
  // start together.
  expect(most).toBeLessThan(5)
})

test('when the page goes, the files of its drafts go with it, but for those that a message shows', () => {
  const fileOf = (name: string): Attachment => ({ id: name, kind: 'file', name, mime: '', size: 1, file: name })
  const message = { id: 'm', role: 'user' as const, createdAt: 0, text: '', attachments: [fileOf('sent.txt')] }
  setStoreState(() => ({ currentId: 'a', cache: { a: { ...conversation('a'), messages: [message] } } }))
  render(<Composer empty={false} />)
  // An attachment with a mask stands for two stored files, and both have to go.
  act(() => composerAttachBus.emit({ atts: [fileOf('sent.txt'), { ...fileOf('marked.png'), mask: 'mask.png' }] }))
  open(null)
  act(() => composerAttachBus.emit({ atts: [fileOf('new.txt')] }))
  act(() => void dispatchEvent(new Event('pagehide')))
  // The draft of a comes first, then the one for a new chat. sent.txt is missing from the list
  // because the message in a still shows it.
  expect(main.callsOf('deleteAttachment').flat()).toEqual(['marked.png', 'mask.png', 'new.txt'])
  expect(document.querySelector('.chip')).toBeNull()

  open('a')
  act(() => composerAttachBus.emit({ atts: [fileOf('sent.txt')] }))
  // The conversation is listed, but its messages are not loaded. Whether one of them shows
  // sent.txt can't be known, so the file has to stay.
  setStoreState(() => ({ cache: {}, convs: [conversation('a')] })) // as after an import
  act(() => void dispatchEvent(new Event('pagehide')))
  // Still the three calls from before.
  expect(main.callsOf('deleteAttachment')).toHaveLength(3)
})

test.each([
  ['a change of language', ['tavrin.resume'], true],
  ['a reload', [], false],
  ['a crash', null, true],
])('after %s the next page has what was written', async (_, resumes, hasFile) => {
  const file: Attachment = { id: 'f', kind: 'file', name: 'a.txt', mime: '', size: 1, file: 'aaaa.txt' }
  open('a')
  const first = render(<Composer empty={false} />)
  type('half a thought')
  act(() => composerAttachBus.emit({ atts: [file] }))
  // The mark in sessionStorage tells a page that goes away for a moment from one that is really
  // left.
  for (const name of resumes ?? []) sessionStorage.setItem(name, '{}')
  // A crash sends no pagehide, so for null the test has to rely on what was stored while the user
  // was writing.
  if (resumes) act(() => void dispatchEvent(new Event('pagehide')))
  else await vi.waitFor(() => expect(sessionStorage.getItem('tavrin.drafts')).toContain('aaaa.txt'))
  // The plain reload alone deletes the file. In the other two cases the next page still needs it.
  expect(main.callsOf('deleteAttachment')).toHaveLength(hasFile ? 0 : 1)
  const left = sessionStorage.getItem('tavrin.drafts') ?? ''
  first.unmount()
  act(() => changeDraft('a', () => ({ text: '', chips: [] }))) // another page knows of nothing
  sessionStorage.removeItem('tavrin.resume')
  sessionStorage.setItem('tavrin.drafts', left)
  // Mounted twice, since taking up the stored draft again must neither double the chip nor lose
  // the text.
  for (const _again of [1, 2]) {
    const next = render(<Composer empty={false} />)
    expect(box().value).toBe('half a thought')
    expect(document.querySelectorAll('.chip')).toHaveLength(hasFile ? 1 : 0)
    next.unmount()
  }
})

test('a message taken back into the box keeps its file until its return can no longer be undone', async () => {
  const att: Attachment = { id: 'f', kind: 'file', name: 'a.txt', mime: '', size: 1, file: 'aaaa.txt' }
  const message = { id: 'm', role: 'user' as const, createdAt: 0, text: 'look', attachments: [att] }
  setStoreState(() => ({ currentId: 'a', cache: { a: { ...conversation('a'), messages: [message] } } }))
  render(<Composer empty={false} />)
  const unsent: Attachment = { ...att, id: 'g', name: 'b.txt', file: 'bbbb.txt' }
  act(() => composerAttachBus.emit({ atts: [unsent] }))
  // Takes the message out of the chat and puts its text and file into the box, ahead of the file
  // that was already there.
  await act(async () => void (await rewindTo('a', 'm', 'conversation')))
  expect(box().value).toBe('look')
  const names = () => [...document.querySelectorAll('.chip')].map(chip => chip.textContent)
  expect(names()).toEqual([expect.stringContaining('a.txt'), expect.stringContaining('b.txt')])
  fireEvent.click(screen.getAllByLabelText(/^移除/)[0] as Element)
  // A removed chip fades for a moment before it leaves the draft, so the test waits for the list
  // to shrink.
  await vi.waitFor(() => expect(names()).toHaveLength(1))
  // Undoing the rewind would bring the message back with its file, so the file must outlive its
  // chip.
  expect(main.callsOf('deleteAttachment')).toEqual([])
  expect(screen.queryByText('撤销')).toBeNull() // the notice offers it
  // The hint above the box keeps away as long as a toast offers the same undo. With the toasts
  // gone, it shows its own button.
  act(() => setStoreState(() => ({ toasts: [] })))
  await act(async () => fireEvent.click(screen.getByText('撤销')))
  // The undo takes back what the rewind had put into the box, and leaves b.txt, which the user had
  // added.
  expect([box().value, screen.queryByText('look'), names()]).toEqual(['', null, [expect.stringContaining('b.txt')]])
  expect(getStoreState().cache.a?.messages).toEqual([message])

  // Summarised from there on, and then taken back after all.
  act(() => fillComposer({ convId: 'a', text: 'look', atts: [att], replace: true }))
  // The box already holds this message from the fill above. The rewind puts it there again in
  // place of that copy, so a.txt is sent once and not twice.
  await act(async () => void (await rewindTo('a', 'm', 'conversation')))
  await press('Enter')
  expect(getStoreState().cache.a?.messages[0]).toMatchObject({ text: 'look', attachments: [att, unsent] })
  expect(main.callsOf('deleteAttachment')).toEqual([])
})

test('a picture in the message box is sent, though the message that it came from is taken back', async () => {
  const att: Attachment = { id: 'f', kind: 'file', name: 'a.txt', mime: '', size: 1, file: 'aaaa.txt' }
  const sent = { role: 'user' as const, createdAt: 0 }
  const messages = [
    { ...sent, id: 'm', text: 'first' },
    newAnswerMessage('', ''),
    { ...sent, id: 'n', text: 'look', attachments: [att] },
  ]
  setStoreState(() => ({ currentId: 'a', cache: { a: { ...conversation('a'), messages } } }))
  render(<Composer empty={false} />)
  act(() => fillComposer({ convId: 'a', text: 'look', atts: [att], replace: true })) // summarised from there on
  // The edit makes the text the user's own, so the next message that comes back has to join it and
  // can't replace it.
  type('look again')
  // Going back to the first message also takes the last one out of the chat. From here on the
  // picture is needed by the box alone.
  await act(async () => void (await rewindTo('a', 'm', 'conversation')))
  expect(box().value).toBe('first\nlook again')
  await press('Enter')
  expect(getStoreState().cache.a?.messages[0]).toMatchObject({ text: 'first\nlook again', attachments: [att] })
  // Neither the rewind nor the sending may delete the file, because the new message shows it.
  expect(main.callsOf('deleteAttachment')).toEqual([])
})

test('the list of commands fills in what is typed, and lets a whole command go', async () => {
  main.answers.cronLoop = () => ({ error: 'no' })
  main.answers.workflowSaved = () => [{ name: 'look-around', description: '', source: 'project', file: '' }]
  render(<Composer empty />)
  const names = () => [...document.querySelectorAll('[role="option"] b')].map(({ textContent }) => textContent)
  type('/lo')
  // The first two begin with what is typed. "/workflows" comes last, as "lo" stands only inside
  // it.
  await vi.waitFor(() => expect(names()).toEqual(['/loop', '/look-around', '/workflows']))
  const heard = document.getElementById(box().getAttribute('aria-activedescendant') ?? '') // by a screen reader
  expect(heard?.querySelector('b')?.textContent).toBe('/loop')
  // From the first entry, up leads round to "/workflows", and up again to "/look-around".
  for (const key of ['ArrowUp', 'ArrowUp']) await press(key)
  await press('Enter')
  expect(box().value).toBe('/look-around ')
  expect(names()).toEqual([])

  type('/watch the build')
  // Only the slash stands before the caret, so "/loop " takes its place and "watch the build"
  // stays behind it.
  box().setSelectionRange(1, 1)
  fireEvent.select(box())
  fireEvent.click(screen.getByText('/loop'))
  expect(box().value).toBe('/loop watch the build')

  // Enter opens the workflows at once, be the command half typed and picked from the list, or
  // written out with a capital letter.
  for (const typed of ['/work', '/Workflows ']) {
    type(typed)
    await press('Enter')
    expect(getStoreState().workflowsOpen).toEqual({ runId: null })
    expect(box().value).toBe('')
    act(closeWorkflows)
  }

  type('/loop')
  // The command is complete as typed, so Enter carries it out and doesn't fill it in once more.
  await press('Enter')
  expect(main.callsOf('cronLoop')).toHaveLength(1)
  type('/loop')
  await press('Escape')
  expect(names()).toEqual([])
})

test('videos are described with their material, whose names stay right', async () => {
  const models = [{ id: 'some-video', enabled: true, vision: false }]
  setStoreState(() => ({ settings: { ...settingsDefaults, providers: [{ ...provider, models }] } }))
  render(<Composer empty />)
  // Only the two sounds get names for the text, 音频1 and 音频2. The notes between them don't take a
  // number.
  act(() => composerFilesBus.emit(['one.mp3', 'notes.txt', 'two.mp3'].map(name => new File(['x'], name))))
  type('用@')
  await press('ArrowDown')
  await press('Enter')
  expect(box().value).toBe('用@音频2 ')
  fireEvent.click(screen.getByText('音频1'))
  expect(box().value).toBe('用@音频2 @音频1 ')
  type('用@音频2 说话')
  // Stands in for the browser's way of inserting text: it replaces the selection, moves the caret
  // behind the new text and reports an input. The check of the caret at the end needs this, as the
  // plain way of setting a text says nothing about it.
  document.execCommand = (_command, _ui, added = '') => {
    const { selectionStart, selectionEnd } = box()
    box().setRangeText(added, selectionStart, selectionEnd)
    box().setSelectionRange(selectionStart + added.length, selectionStart + added.length)
    return fireEvent.input(box())
  }
  // A detail of 1 makes this a click of the mouse, so the handler doesn't ask for the focus as it
  // does after a key.
  fireEvent.click(screen.getAllByLabelText(/^移除/)[0] as Element, { detail: 1 })
  // With one.mp3 gone, two.mp3 becomes the first sound, and the text must follow it to 音频1.
  expect(box().value).toBe('用@音频1 说话')
  expect(screen.queryByRole('listbox')).toBeNull() // the caret is still at the end
})

test('the word for a workflow counts until the user says that it is only a word', async () => {
  render(<Composer empty />)
  // Types the text, presses W with the given modifiers, sends, and tells whether the new message
  // is marked for a workflow. It ends in a chat not yet begun, so each call gets a conversation of
  // its own, the last in the cache.
  const sendWith = async (text: string, ...keys: object[]) => {
    type(text)
    for (const more of keys) await press('w', more)
    await press('Enter')
    const [message] = Object.values(getStoreState().cache).at(-1)?.messages ?? []
    open(null)
    return message?.role === 'user' && message.ultracode === true
  }
  expect(await sendWith('Ultracode, please')).toBe(true)
  expect(await sendWith('ultracodes')).toBe(false)
  // Alt and W take the promise back while the word stays in the text.
  expect(await sendWith('use ultracode', { altKey: true })).toBe(false)
})

test('a workflow is promised only where one can run, and full power is one press away', () => {
  const promise = () => screen.queryByText(/这个任务交给工作流/)
  setStoreState(() => ({ draftPower: null, draftUltracode: false }))
  render(<Composer empty />)
  type('ultracode: all of it')
  // The provider of these tests has a local address, so the hint names that obstacle in place of
  // the promise.
  expect([promise(), screen.queryByText('本机的模型不能运行工作流')]).toEqual([null, expect.anything()])
  const online = { ...provider, baseURL: 'https://models.test/v1' }
  act(() => setStoreState(() => ({ settings: { ...settingsDefaults, providers: [online] } })))
  // The address is no obstacle any more, but the present power has no sub-agents, so there is
  // still no promise.
  expect(promise()).toBeNull()
  type('all of it')
  act(() => setStoreState(() => ({ draftUltracode: true }))) // for every task
  fireEvent.click(screen.getByText('这个对话用全力档'))
  expect(getStoreState().draftPower).toBe('full')
  // Full power clears the last obstacle. The text no longer has the word, though, so there is
  // nothing to say until it is typed again.
  expect(promise()).toBeNull()
  type('ultracode: all of it')
  expect(promise()).toBeTruthy()
})

test('Escape in an empty box stops a loop, and pressed twice goes back in the conversation', async () => {
  // The cast lets the test give only the fields it needs.
  setStoreState(() => ({ currentId: 'a', crons: { a: { loop: { dynamic: true }, crons: [] } as never } }))
  render(<Composer empty={false} />)
  await press('Escape')
  expect(main.callsOf('cronStopLoop')).toEqual([['a']])
  act(() => setStoreState(() => ({ crons: {} })))
  // Enter between the two presses breaks the pair, so the second Escape counts as a first one
  // again. The next Escape completes it.
  for (const key of ['Escape', 'Enter', 'Escape']) await press(key)
  expect(getStoreState().rewind).toBeNull()
  await press('Escape')
  expect(getStoreState().rewind).toEqual({ convId: 'a', msgId: null })
})
