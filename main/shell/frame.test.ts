/*
 * Drives the whole program, put together by `openFrame`, on a `FakePlatform`: the tests close
 * windows, emit system events and invoke page requests, then look at the windows, tray, notices,
 * dialogs and exit code that the fake has recorded. The stores are real and write into a temporary
 * folder made anew for each test. `start` may be called several times in one test; each call gets
 * a new platform over the same folder, which is how a later run sees what an earlier one has
 * saved. Effects that come with a delay are polled for.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { facts } from '../../desktop'
import { FakePlatform } from '../../desktop/fake'
import type { Conversation } from '../../shared/chat/conversation'
import { lacks } from '../../tests/lacks'
import { removeFolder } from '../../tests/program/remove-folder'
import { openStores } from './data/stores'
import { openFrame } from './frame'

let dir: string
beforeEach(() => {
  // Set before each test, as some change it; the value would otherwise carry over into the next
  // one.
  facts.platform = 'linux'
  dir = mkdtempSync(join(tmpdir(), 'frame-'))
  mkdirSync(join(dir, 'bridges'))
  // `openFrame` reads this file at once and would throw if it were not there.
  writeFileSync(join(dir, 'bridges/zivel.js'), '')
  mkdirSync(join(dir, 'icons'))
  writeFileSync(join(dir, 'icons/tray.png'), 'png 64x64')
})
afterEach(() => removeFolder(dir))

const start = (...args: string[]) => startOn(new FakePlatform(), ...args)

async function startOn(platform: FakePlatform, ...args: string[]) {
  const { program, window } = openFrame({ ...openStores(join(dir, 'data')), platform, version: '1', appDir: dir })
  await window.open(args)
  const [shown] = platform.windows.all()
  if (!shown) throw new Error('no window')
  return { platform, program, window: shown }
}

test('a closed window waits in the tray, says so once, and comes back with a conversation', async () => {
  const { platform, program, window } = await start()
  // Closing hides the window here and does not destroy it, so the same object can be shown again
  // further down.
  window.close()
  expect([window.destroyed, window.visible]).toEqual([false, false])
  await expect.poll(() => platform.tray.icon?.tooltip).toBe('Tavrin')
  program.notify({ title: 'Done', body: '', convId: 'chat' })
  platform.notices.shown.at(-1)?.click?.()
  expect(window.page.heardOn('app:open-conv')).toEqual([['chat']])
  expect([window.visible, platform.tray.icon]).toEqual([true, null])
  window.close()
  platform.app.emit('secondStart')
  expect(window.visible).toBe(true)
  // The window was closed twice, yet the notice about the tray stands here once.
  expect(platform.notices.shown.map(note => note.title)).toEqual(['Tavrin', 'Done'])
  expect(program.notify({ title: 'Seen', body: '' })).toBe(false)
})

test('quitting asks while tasks run, and writes everything', async () => {
  const { platform, program, window } = await start()
  program.work.add({ running: () => 2 })
  // With the tray turned off, closing the window means quitting, so `close` and `quit` both lead
  // to the same question.
  program.settings.replace({ ...program.settings.current, background: { tray: false } })
  window.close()
  platform.app.quit()
  await expect.poll(() => platform.dialogs.asked.length).toBe(1) // one question for both
  expect([window.destroyed, platform.app.exited]).toEqual([false, null])

  // The answer 1 lets the program go; before it was given, the window stayed and nothing exited.
  platform.dialogs.answers.push(1)
  window.close()
  await expect.poll(() => platform.app.exited).toBe(0)
  // The test saves no usage itself: the file comes from the flush on quitting.
  expect(existsSync(join(dir, 'data/usage.json'))).toBe(true)
})

test('without a tray, closing the window tells once what becomes of scheduled tasks', async () => {
  const close = async () => {
    const { platform, program, window } = await start()
    platform.caps.tray = false
    program.work.add({ scheduled: () => 1 })
    platform.dialogs.answers.push(1)
    window.close()
    await expect.poll(() => platform.app.exited).toBe(0)
    return platform.dialogs.asked.length
  }
  // Both runs share the data folder, so the second knows that the user has been told: it exits
  // without a question, and its prepared answer is left unused.
  expect([await close(), await close()]).toEqual([1, 0])
})

test('a desktop without dialogs holds nobody who wants to quit', async () => {
  const { platform, program } = await start()
  program.work.add({ running: () => 2 })
  // A question that fails must not count as a refusal, or the program could not be quit on such a
  // desktop.
  platform.dialogs.ask = () => Promise.reject(new Error('zenity is not installed'))
  platform.app.quit()
  await expect.poll(() => platform.app.exited).toBe(0)
})

test('on macOS the program goes on without a window, which only hides while tasks run or are planned', async () => {
  facts.platform = 'darwin'
  const { platform, program, window } = await start()
  expect(platform.app.menu?.map(item => item.role ?? item.label)).toEqual(['appMenu', 'editMenu', '视图', 'windowMenu'])
  // The functions given to `work` read this object at each call, so changing a count takes effect
  // without adding them again.
  const counts = { running: 0, scheduled: 0 }
  program.work.add({ running: () => counts.running, scheduled: () => counts.scheduled })
  for (const kind of ['running', 'scheduled'] as const) {
    counts[kind] = 1
    window.close()
    await expect.poll(() => window.visible).toBe(false)
    expect([window.destroyed, platform.tray.icon]).toEqual([false, null])
    counts[kind] = 0
    // Brings the window back for the next round; if it were still hidden, the check for `visible`
    // would pass without the close having done anything.
    platform.app.emit('activated')
  }
  // Both counts are 0 again, so this time the window is really gone, and `activated` has to open a
  // new one.
  window.close()
  await expect.poll(() => program.mainWindow()).toBeNull()
  platform.app.emit('activated')
  await expect.poll(() => program.mainWindow()?.visible).toBe(true)
  expect(platform.app.exited).toBeNull()
})

test('on Windows the icon stays in the tray for as long as the user wants it', async () => {
  facts.platform = 'win32'
  const { platform, program, window } = await start()
  // The icon is there although the window is visible, unlike in the first test, where showing the
  // window took it away.
  await expect.poll(() => platform.tray.icon).not.toBeNull()
  program.settings.replace({ ...program.settings.current, background: { tray: false } })
  expect([platform.tray.icon, window.visible]).toEqual([null, true])
})

test('the window opens as it was left, and hidden when asked to', async () => {
  const first = await start()
  first.window.setBounds({ x: 50, y: 60, width: 900, height: 700 })
  // The bounds set before maximising are the ones expected after the restart, together with the
  // maximised state.
  first.window.maximise()
  first.window.close()
  const updated = await start('--tavrin-hidden')
  // This run never shows its window. Quitting it must not replace the saved place and maximised
  // state with those of a hidden window.
  updated.platform.app.quit() // before anybody has looked at it
  await expect.poll(() => updated.platform.app.exited).toBe(0)
  const { platform, window } = await start('--tavrin-hidden')
  expect([window.bounds, window.visible]).toEqual([{ x: 50, y: 60, width: 900, height: 700 }, false])
  platform.app.emit('secondStart')
  expect([window.visible, window.maximised]).toEqual([true, true])
})

test('on macOS, where only an open window tells of the displays and of its own place, it opens where it was moved to', async () => {
  facts.platform = 'darwin'
  const place = { x: 2000, y: 900, width: 900, height: 700 }
  const { platform: first, window } = await start()
  // The new place becomes known only when `locate` is called, so it can be saved only if quitting
  // asks for it first.
  window.locate = async () => {
    window.bounds = place
  }
  first.app.quit()
  await expect.poll(() => first.app.exited).toBe(0)

  const reopened = async (width: number) => {
    const platform = new FakePlatform()
    const { screen, windows } = platform
    const create = windows.create.bind(windows)
    // The display is filled in just as the window is created, so a place checked against the
    // displays before that would be judged by the wrong ones.
    windows.create = options => {
      const area = { x: 0, y: 0, width, height: 1800 }
      screen.all = [{ id: '1', bounds: area, workArea: area, scale: 2 }]
      return create(options)
    }
    return (await startOn(platform)).window.bounds
  }
  // The right edge is at 2000 + 900 = 2900, within 3200, and the lower one at 900 + 700 = 1600,
  // within 1800: the place is kept.
  expect(await reopened(3200)).toEqual(place)
  // At a width of 1600 the saved x of 2000 lies outside, so the window is centred: (1600 - 900) /
  // 2 = 350 and (1800 - 700) / 2 = 550.
  expect(await reopened(1600)).toEqual({ x: 350, y: 550, width: 900, height: 700 }) // that display has gone
})

test('a crashed page is brought back three times a minute', async () => {
  const { window } = await start()
  for (let crash = 1; crash <= 4; crash++) {
    window.page.emit('gone', { reason: 'crashed' })
    // One action for each of the first three crashes; the fourth adds none, so the count stays at
    // 3.
    await expect.poll(() => window.page.actions.length).toBe(Math.min(crash, 3))
  }
})

test('after a crash of the browser the window is back as it was, until the fourth in a minute', async () => {
  const { platform, program, window } = await start()
  let closed = 0
  program.onMainWindowClosed(() => closed++)
  const crash = async () => {
    // Looked up at each crash, as the window may be another object after the one before.
    platform.windows.all()[0]?.crash()
    await new Promise(resolve => setTimeout(resolve))
    return program.mainWindow()
  }
  window.setBounds({ x: 50, y: 60, width: 900, height: 700 })
  expect(await crash()).toMatchObject({ visible: true, bounds: { x: 50, y: 60, width: 900, height: 700 } })
  program.mainWindow()?.close()
  // The window had been closed into the tray before this crash, so it comes back hidden.
  expect((await crash())?.visible).toBe(false)
  platform.app.emit('secondStart')
  expect((await crash())?.visible).toBe(true)
  // Three crashes have passed without counting as a closed window, without a question and without
  // an exit. The fourth ends the program with code 1 and one dialog.
  expect([closed, platform.dialogs.asked, platform.app.exited]).toEqual([0, [], null])
  expect(await crash()).toBeNull()
  await expect.poll(() => platform.app.exited).toBe(1)
  expect(platform.dialogs.asked).toHaveLength(1)
})

test('a page for the browser is written where only its user can', async () => {
  const { platform, window } = await start()
  for (const html of ['first', 'second']) {
    await window.page.invoke('artifact:openInBrowser', '报告: Q1/Q2', html)
    const path = platform.shell.opened.at(-1) ?? ''
    // The colon with its space becomes one underscore, and so does the slash, which would
    // otherwise divide the name into folders.
    expect([basename(path), readFileSync(path, 'utf8')]).toEqual(['报告_Q1_Q2.html', html])
    if (!lacks.modes) expect(statSync(dirname(path)).mode & 0o777).toBe(0o700)
    // The second round then has to make a folder again and cannot rely on the first one.
    rmSync(dirname(path), { recursive: true }) // as the system does after some days
  }
})

test('conversations go out into a file and come back from it', async () => {
  const { platform, program, window } = await start()
  const { page } = window
  const chat = { id: 'chat', title: 'Hi\n"you"', createdAt: 1, updatedAt: 1, messages: [], folders: [] }
  await page.invoke('conv:save', chat)
  await page.invoke('conv:save', { ...chat, id: 'second' })
  const file = join(dir, 'export.json')
  // Taken in turn: the path for the export, the list of paths for the import. The last export
  // finds no answer left and gives null.
  platform.dialogs.answers.push(file, [file])
  expect(await page.invoke('data:export')).toBe(2)
  const written = readFileSync(file, 'utf8')
  const parsed = JSON.parse(written) as { conversations: Conversation[] }
  // Compares the text itself, so that indentation, the final line break and the escapes in the
  // title are checked too, not just that it parses.
  expect(`${JSON.stringify(parsed, null, 2)}\n`).toBe(written)
  await page.invoke('conv:deleteAll')
  expect(program.conversations.listConversations()).toEqual([])
  expect(await page.invoke('data:import')).toBe(2)
  expect(await page.invoke('conv:get', 'chat')).toEqual(chat)
  expect(await page.invoke('data:export')).toBeNull()
})

test('the user hears of a damaged conversation, and once when nothing can be saved', async () => {
  const { platform, window } = await start()
  writeFileSync(join(dir, 'data/conversations/halved.json'), '{"id":"halv')
  expect(await window.page.invoke('conv:get', 'halved')).toBeNull()
  expect(await window.page.invoke('conv:get', 'unknown')).toBeNull()
  // A damaged file is told of, an unknown id is not. `splice(0)` also empties the list, so the
  // counts below begin at zero.
  expect(platform.dialogs.asked.splice(0)).toHaveLength(1)

  const chat = { id: 'chat', title: 'Hi', createdAt: 1, updatedAt: 1, messages: [], folders: [] }
  // Without the folder each save fails with ENOENT.
  rmSync(join(dir, 'data/conversations'), { recursive: true })
  await window.page.invoke('conv:piece', 0, Buffer.from(JSON.stringify(chat)))
  await expect(window.page.invoke('conv:savePieces', chat, 1)).rejects.toThrow('ENOENT')
  expect(platform.dialogs.asked).toHaveLength(1)
  for (const id of ['chat', 'more']) {
    await expect(window.page.invoke('conv:save', { ...chat, id })).rejects.toThrow('ENOENT')
  }
  // Refused for its id, with another error than the failed writes, and it adds no dialog either.
  await expect(window.page.invoke('conv:save', { ...chat, id: '..' })).rejects.toThrow('invalid id')
  expect(platform.dialogs.asked).toHaveLength(1)
})
