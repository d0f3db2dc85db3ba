/*
 * Drives real windows in a visible browser on a virtual display, with mouse and keyboard worked
 * through xdotool, and compares what the program's window object, the page and the display say.
 * One desktop serves all tests, while each test gets a fresh window at 200, 100 that is ready but
 * not yet shown. The screen positions in the tests are counted from that corner. Browser, window
 * manager and page answer in their own time, so results that may come late are polled.
 */
import { execFile } from 'node:child_process'
import { chmodSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { findBrowser } from '../browser/find-browser.mjs'
import { type Desktop, servePages, startDesktop } from '../headless.fixture'
import type { AppWindow } from '../index'
import { TestSession } from '../linux/session.fixture'

const run = promisify(execFile)
const session = new TestSession()
let desktop: Desktop
let window: AppWindow

/**
 * Without a margin, a place in the page is its place on the screen less 200, 100: the link starts
 * at 200 on the screen, the textarea at 300. `clicked` and `pressed` do not exist until the first
 * click or key, which is why tests ask for their `typeof`.
 */
const page = `<title>Desk</title>
  <style>body { margin: 0 } .drag { height: 48px } a, textarea { position: absolute; left: 0; top: 100px }</style>
  <div class="drag"></div><a href="https://example.org/">link</a><textarea style="top: 200px"></textarea>
  <script>onclick = event => { clicked = event.target.tagName }; onkeydown = event => { pressed = event.key }</script>`

beforeAll(async () => {
  await session.startDisplay()
  // Set before the desktop starts, since the browser takes its display from the environment.
  process.env.DISPLAY = session.env.DISPLAY
  await session.startWindowManager()
  desktop = await startDesktop({ headless: false })
  servePages(desktop.platform, { '/index.html': page })
})
beforeEach(async () => {
  // `destroy()` does not ask the `close` listeners, so a window that a failed test still holds
  // open goes as well.
  for (const open of desktop.platform.windows.all()) open.destroy()
  window = await desktop.open({ bounds: { x: 200, y: 100, width: 800, height: 600 } })
  await new Promise<void>(resolve => window.on('ready', resolve))
})
afterAll(async () => {
  await desktop.stop()
  await session.close()
})

/** Works the mouse and the keyboard. */
const act = async (...args: (string | number)[]) => (await run('xdotool', args.map(String))).stdout
/**
 * xdotool fails when it finds no window, which here means an empty answer and not an error.
 */
const seen = () => act('search', '--onlyvisible', '--name', '^Desk$').catch(() => '')
const click = (x: number, y: number) => act('mousemove', x, y, 'click', 1)
const drag = async (from: [number, number], to: [number, number]) => {
  await act('mousemove', ...from, 'mousedown', 1)
  await act('mousemove', ...to)
  await act('mouseup', 1)
}
const eventually = (check: () => unknown) => expect.poll(check)
const isHidden = () => window.page.run('document.hidden')
/**
 * A window that is still on its way to its place would miss the press. One that comes under a resting pointer hears of it
 * only when that moves.
 */
const pointAt = async (x: number, y: number, what: string) => {
  let nudge = 0
  await eventually(async () => {
    // Goes 1, 0, 1, so the pointer really moves in each round and yet stays within a pixel of its
    // place.
    nudge = 1 - nudge
    await act('mousemove', x + nudge, y)
    return window.page.run(`document.querySelector("${what}:hover") !== null`)
  }).toBe(true)
}

test('a window is unseen until it is shown, and again when hidden; its page knows, and works on', async () => {
  expect(await seen()).toBe('')
  window.show()
  await eventually(seen).not.toBe('')
  window.maximise()
  // The whole width of the display.
  await eventually(() => window.bounds.width).toBe(1280)
  await eventually(() => window.focused).toBe(true)
  window.hide()
  await eventually(seen).toBe('')
  expect(window.focused).toBe(false)
  await eventually(isHidden).toBe(true)
  // A reload must not make a hidden page believe that it is visible.
  await window.page.reload()
  expect(await isHidden()).toBe(true)
  // Runs 99 timers one after the other. Browsers slow the timers of hidden pages to about one a
  // second, which would take some 99 seconds and overrun the 20 allowed.
  const quick =
    'new Promise(done => { let n = 0; const next = () => (++n > 99 ? done(n) : setTimeout(next, 1)); next() })'
  expect(await window.page.run(quick, { timeoutMs: 20_000 })).toBe(100)
  window.show()
  await eventually(isHidden).toBe(false)
  await eventually(() => window.bounds.width).toBe(1280)
  await eventually(() => window.focused).toBe(true)
  // The maximised size must not have replaced the place to which the window returns.
  expect(window.normalBounds).toEqual({ x: 200, y: 100, width: 800, height: 600 })
})

test('a window that is hidden from the start, or while it is minimised, comes back to its place', async () => {
  window.hide()
  await eventually(isHidden).toBe(true)
  window.show()
  // The inner size equals the bounds because the page draws the title bar itself, and nothing
  // around it takes up room.
  await eventually(() => window.page.run('[screenX, screenY, innerWidth, innerHeight]')).toEqual([200, 100, 800, 600])
  window.minimise()
  await eventually(isHidden).toBe(true)
  // The window is now both minimised and hidden, and the one `show()` has to undo both.
  window.hide()
  window.show()
  await eventually(isHidden).toBe(false)
  await eventually(() => window.focused).toBe(true)
})

test('a page works on when its window is hidden while colours fade in it', async () => {
  // Adds a line every 16 ms, keeps the last 30 and toggles about a fifth of them. With fades of
  // 0.3 seconds, some are nearly sure to be under way whenever the window is hidden.
  await window.page.run(`{
    const style = document.createElement('style')
    style.textContent = 'p { transition: background 0.3s } p.dark { background: teal }'
    document.head.append(style)
    const fadeSome = () => {
      const line = Object.assign(document.createElement('p'), { textContent: Date.now() })
      document.body.append(line)
      if (document.querySelectorAll('p').length > 30) document.querySelector('p').remove()
      for (const one of document.querySelectorAll('p')) if (Math.random() < 0.2) one.classList.toggle('dark')
    }
    setInterval(fadeSome, 16)
  }`)
  for (let round = 0; round < 10; round++) {
    window.show()
    await eventually(isHidden).toBe(false)
    await sleep(300)
    window.hide()
    await eventually(isHidden).toBe(true)
    await sleep(300)
    // The sum does not matter; a page that hangs would not answer in time.
    expect(await window.page.run('1 + 1', { timeoutMs: 20_000 })).toBe(2)
  }
})

test('the program decides whether a window closes, however the user asks', async () => {
  // While this is true the listener prevents the closing, so `mayClose()` answers false and the
  // window stays.
  let held = true
  let asked = 0
  window.on('close', event => {
    asked++
    if (held) event.preventDefault()
  })
  window.show()
  await eventually(() => window.focused).toBe(true)
  // 20 pixels in from the top right corner of the window.
  await pointAt(200 + 800 - 20, 100 + 20, 'html') // the button that the page draws
  await act('click', 1)
  await eventually(() => asked).toBe(1)
  await act('key', 'alt+F4') // the window manager
  await eventually(() => asked).toBe(2)
  expect(window.destroyed).toBe(false)
  // The same key now goes through, which shows that the refusals before have not left the window
  // stuck.
  held = false
  await act('key', 'alt+F4')
  await eventually(() => window.destroyed).toBe(true)
})

test('the title bar moves the window, the edges resize it', async () => {
  window.show()
  await eventually(() => window.focused).toBe(true)
  await pointAt(400, 120, '.drag')
  // A way of 50, 40 takes the corner from 200, 100 to 250, 140.
  await drag([400, 120], [450, 160])
  await eventually(() => window.bounds).toEqual({ x: 250, y: 140, width: 800, height: 600 })
  // `moveTo()` writes `bounds` before the window has moved, so the page is asked as well;
  // otherwise the next press could miss the edge.
  await eventually(() => window.page.run('screenX')).toBe(250) // its edge has come along
  // The window now spans 250 to 1050, so 1049 is its last column. 100 pixels to the right make it
  // 900 wide, and the left edge stays.
  await drag([1049, 400], [1149, 400])
  await eventually(() => window.bounds).toEqual({ x: 250, y: 140, width: 900, height: 600 })
})

/** In place of the desktop's own way of opening things. Answers what it was given. */
function standInForDesktop(): () => string[] {
  const opened = join(desktop.root, 'opened')
  // The tests share the desktop's folder, so addresses from an earlier one would be counted here.
  rmSync(opened, { force: true })
  writeFileSync(join(desktop.root, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${opened}\n`)
  chmodSync(join(desktop.root, 'xdg-open'), 0o755)
  // Put in front, so that this script is found before the system's own `xdg-open`.
  vi.stubEnv('PATH', `${desktop.root}${delimiter}${process.env.PATH}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  // The file comes into being with the first opening; until then nothing was opened.
  return () => (existsSync(opened) ? readFileSync(opened, 'utf8').trim().split('\n') : [])
}

test('links out of the program go to the desktop, and the page stays', async () => {
  const addresses = standInForDesktop()
  window.show()
  await pointAt(210, 210, 'a')
  await act('click', 1)
  await eventually(addresses).toEqual(['https://example.org/'])
  // Without a user's gesture the browser would block the popup, and nothing would reach the
  // desktop.
  await window.page.run('void open("https://example.org/popup")', { gesture: true })
  await eventually(addresses).toEqual(['https://example.org/', 'https://example.org/popup'])
  await window.page.run('location.href = "https://example.org/elsewhere"', { gesture: true })
  await eventually(addresses).toContain('https://example.org/elsewhere')
  expect(window.page.address).toBe('app://zivel/index.html')
})

test('what the system hands to the browser goes to the program or on to the desktop, and opens no window', async () => {
  const opened = standInForDesktop()
  // A second start with the same profile hands its arguments to the running browser and ends.
  const again = (...what: string[]) =>
    run(findBrowser() ?? '', [`--user-data-dir=${desktop.root}/web`, '--no-sandbox', ...what])
  // The space in the name shows whether the path arrives in one piece.
  const file = join(desktop.root, 'a b.html')
  writeFileSync(file, '')
  await again('https://example.org/', file)
  await eventually(opened).toEqual(expect.arrayContaining(['https://example.org/', file]))

  // Listens before the start, so that the event can't be missed.
  const activated = new Promise<void>(resolve => desktop.platform.app.on('activated', resolve))
  await again()
  await activated
  await eventually(() => act('search', '--onlyvisible', '--class', 'Desk').catch(() => '')).toBe('')
  // The start without arguments has added nothing to the two from before.
  expect(opened()).toHaveLength(2)
})

test('a crashed page comes back in the same window', async () => {
  // Listens before the crash is set off. The load itself can't succeed, so its failure is ignored.
  const gone = new Promise(resolve => window.page.on('gone', resolve))
  window.page.load('chrome://crash').catch(() => {})
  expect(await gone).toEqual({ reason: 'crashed' })
  await window.page.reload()
  // The page has its `port` again, so it can talk to the program as before the crash.
  expect(await window.page.run('typeof port.invoke')).toBe('function')
})

test('a page’s workers start', async () => {
  const answer =
    'new Promise(resolve => { new Worker("data:text/javascript,postMessage(1)").onmessage = event => resolve(event.data) })'
  expect(await window.page.run(answer)).toBe(1)
})

test('a menu is drawn in the page and picked by keyboard', async () => {
  const copy = vi.fn()
  // The right click at 220, 310 lands in the textarea, which is editable, so the menu opens there.
  window.page.on('contextMenu', place => {
    if (place.editable)
      window.page.popupMenu(
        [
          { label: 'Undo', enabled: false },
          { label: 'Copy', click: copy },
        ],
        place,
      )
  })
  window.show()
  await eventually(() => window.focused).toBe(true)
  await act('mousemove', 220, 310, 'click', 3)
  // The menu is appended to the document element, behind the body. The keys must wait for it, or
  // they would go to the textarea.
  await eventually(() => window.page.run('document.documentElement.lastElementChild.tagName')).toBe('DIV')
  // The disabled first item is passed over, so one step down reaches the second.
  await act('key', 'Down', 'Return')
  await eventually(() => copy.mock.calls.length).toBe(1)
})

/** The preview's top left corner is at 200, 400 on the screen. */
async function showPreview(html: string): Promise<void> {
  desktop.platform.schemes.handle('zivel-preview', () => ({
    status: 200,
    headers: { 'Content-Type': 'text/html' },
    body: `<body style="margin: 0; font-size: 40px">${html}`,
  }))
  // Resolves when the frame has loaded, so that clicks find its content. The sandbox lets it run
  // scripts and open popups, but gives it no share in the origin of the page around it.
  await window.page.run(`new Promise(resolve => {
    const frame = document.createElement('iframe')
    frame.style = 'position: absolute; left: 0; top: 300px; width: 300px; height: 200px; border: 0'
    frame.sandbox = 'allow-scripts allow-popups allow-popups-to-escape-sandbox'
    frame.src = port.loadable('zivel-preview://artifact/1')
    frame.onload = () => resolve()
    document.body.append(frame)
  })`)
  window.show()
  await eventually(() => window.focused).toBe(true)
  // Waits until the page feels the pointer over the frame, 25 pixels below its top.
  await pointAt(240, 425, 'iframe')
}

test('links in a model-written page open in the system’s browser when they are clicked, and the page stays', async () => {
  // The desktop is shared, so calls and answers from earlier are cleared. Nothing is really
  // opened.
  const opened = vi.spyOn(desktop.platform.shell, 'openAddress').mockReset().mockResolvedValue(true)
  // The links are 50 pixels high and start at 400 on the screen, so clicks at 425, 475 and 525 hit
  // the middle of one each. The first is handled by the page itself and must not open; the second
  // must, though it stops its event. The last is clicked by a script, without the user, and must
  // not.
  await showPreview(`<style>a { display: block; height: 50px }</style>
    <a href="https://example.org/own" onclick="event.preventDefault()">handled by the page</a>
    <a href="https://example.org/1" onclick="event.stopPropagation()">first</a>
    <a href="https://example.org/2" target="_top">second</a>
    <a id="unasked" href="https://example.org/unasked"></a><script>unasked.click()</script>`)
  await click(240, 425)
  await click(240, 475)
  // One call after two clicks: the first link has opened nothing.
  await eventually(() => opened.mock.calls.length).toBe(1)
  await eventually(() => window.focused).toBe(true)
  await click(240, 525)
  await eventually(() => opened.mock.calls.flat()).toEqual(['https://example.org/1', 'https://example.org/2'])
})

test('inside a model-written page neither the menu nor the shortcuts are the browser’s', async () => {
  await showPreview('word <script>document.title = typeof layer + typeof report</script>')
  const place = new Promise(resolve => window.page.on('contextMenu', resolve))
  // The double click selects the word under the pointer, and the right click then asks for the
  // menu.
  await act('mousemove', 240, 425, 'click', '--repeat', 2, '--delay', 50, 1, 'click', 3)
  // Counted from the window's corner, not the frame's: 240 - 200 = 40 and 425 - 100 = 325.
  expect(await place).toMatchObject({ x: 40, y: 325, selection: 'word' })
  let loads = 0
  window.page.on('loadStarted', () => loads++)
  await act('key', 'F5', 'ctrl+r', 'ctrl+t')
  // That nothing happens can't be polled for, so the keys get half a second to do their harm.
  await new Promise(resolve => setTimeout(resolve, 500))
  // No page was loaded again, and no second window was opened.
  expect([loads, desktop.platform.windows.all().length]).toEqual([0, 1])
})

test('the browser has no keys of its own, but for editing', async () => {
  // Stands for both closing and loading, as neither may happen.
  const asked = vi.fn()
  window.on('close', asked)
  window.page.on('loadStarted', asked)
  window.show()
  await eventually(() => window.focused).toBe(true)
  await window.page.run('document.querySelector("textarea").focus()')
  await window.page.run('document.body.onkeydown = event => { if (event.key === "Escape") event.stopPropagation() }')
  // Any visible window with a name counts, so one that the browser opens for itself would show up
  // in the comparison.
  const windows = () => act('search', '--onlyvisible', '--name', '.')
  const before = await windows()
  // Select all, copy and paste are left out here and pressed afterwards, where they must still
  // work.
  const keys = [
    ...[...'bdefghjklmnopqrstuw19'].flatMap(key => [`ctrl+${key}`, `ctrl+shift+${key}`]),
    ...['F1', 'F3', 'F5', 'F6', 'F7', 'F10', 'F11', 'ctrl+F4', 'ctrl+F5', 'shift+Escape', 'ctrl+shift+Delete'],
    ...['ctrl+shift+a', 'ctrl+shift+c', 'ctrl+Tab', 'alt+Home', 'alt+Left', 'alt+e', 'alt+f', 'alt+shift+i'],
  ].filter(key => key !== 'ctrl+shift+u') // the desktop's, for letters by their number
  // Types "ok", selects and copies it, goes to the end and pastes. The text is "okok" only if the
  // keys before have neither written anything nor taken the focus away.
  await act('key', ...keys, 'o', 'k', 'ctrl+a', 'ctrl+c', 'ctrl+End', 'ctrl+v')
  await eventually(() => window.page.run('document.activeElement.value')).toBe('okok')
  // An unchanged width shows that F11 has not filled the screen.
  expect([await windows(), window.bounds.width, asked.mock.calls.length]).toEqual([before, 800, 0])
})

test('a file field opens one dialog of the desktop, which stays in front and takes Enter', async () => {
  const file = join(desktop.root, 'chosen.txt')
  writeFileSync(file, 'chosen')
  // Leaves the text of the chosen file in a global, where the test can read it. The browser opens
  // a file dialog only on a user's gesture, so this is run with one.
  const press = `{
    const field = Object.assign(document.createElement('input'), { type: 'file', accept: '.txt' })
    field.onchange = async () => { chosen = await field.files[0].text() }
    field.click()
  }`
  const dialogs = () => act('search', '--onlyvisible', '--class', 'zenity').catch(() => '')
  window.show()
  await window.page.run(press, { gesture: true })
  await eventually(dialogs).not.toBe('')
  // While the first dialog is open, a second request answers with an empty list.
  expect(await desktop.platform.dialogs.openFolders(window, { title: 'Second' })).toEqual([])
  const dialog = (await dialogs()).trim()
  // This property names the window that the dialog belongs to. xprop prints it in hexadecimal,
  // hence the 16.
  await eventually(async () => (await run('xprop', ['-id', dialog, 'WM_TRANSIENT_FOR'])).stdout).toContain(
    window.nativeHandle?.toString(16),
  )
  // The shortcut opens the field for a typed path.
  await act('windowactivate', '--sync', dialog, 'key', 'ctrl+l', 'type', file)
  // Return is pressed again in each round, so one that comes too early does not fail the test.
  await eventually(async () => {
    await act('key', 'Return')
    return window.page.run('globalThis.chosen')
  }).toBe('chosen')
})

test('an overlay lies above, lets clicks through when told to, and leaves pictures of the screen', async () => {
  window.show()
  const overlay = await desktop.open({
    kind: 'overlay',
    bounds: { x: 300, y: 400, width: 460, height: 52 },
    overlay: { focusable: false },
  })
  await new Promise<void>(resolve => overlay.on('ready', resolve))
  overlay.show({ focus: false })
  await eventually(() => overlay.page.run('innerWidth + "x" + innerHeight')).toBe('460x52')
  // The point lies in the overlay, which spans 300 to 760 and 400 to 452, and also in the window
  // beneath it.
  await click(400, 420)
  await eventually(() => overlay.page.run('typeof clicked')).toBe('string')
  expect(await window.page.run('typeof clicked')).toBe('undefined')
  overlay.setMouse('pass')
  // Clicks again in each round, as the change may not have reached the display by the first click.
  await eventually(async () => {
    await click(400, 420)
    return window.page.run('typeof clicked')
  }).toBe('string')

  await overlay.page.run('document.body.style.background = "red"')
  const { screen } = desktop.platform
  const colourThere = async () => {
    const picture = (await screen.capture()).get(screen.primary().id)
    // Ten pixels inside the overlay's corner. The bytes come as blue, green, red, alpha, so red
    // reads 0 0 255 255.
    return picture?.crop({ x: 310, y: 410, width: 1, height: 1 }).bgra.join(' ')
  }
  await eventually(colourThere).toBe('0 0 255 255')
  expect(overlay.setSeen(false)).toBe(true)
  // White is the window beneath, so the overlay has left the picture without being closed.
  await eventually(colourThere).toBe('255 255 255 255')
  overlay.setSeen(true)
  await eventually(colourThere).toBe('0 0 255 255')
})

test.each([
  ['an overlay', { focusable: false }, { x: 300, y: 400, width: 460, height: 52 }],
  ['a window', undefined, { x: 300, y: 200, width: 640, height: 480 }],
])('%s that opens while the program stalls still comes to its place', async (_, overlay, bounds) => {
  // So long that the window manager has taken the new window before we hear of it.
  const stalls = setInterval(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300), 20)
  // Cleared also when opening fails, or the stalls would go on into the tests that follow.
  const late = await desktop.open({ bounds, overlay }).finally(() => clearInterval(stalls))
  await new Promise<void>(resolve => late.on('ready', resolve))
  late.show({ focus: false })
  // The search prints window ids in decimal, as `String` does with the handle.
  await eventually(seen).toContain(String(late.nativeHandle))
  const { x, y, width, height } = bounds
  await eventually(() => late.page.run('[screenX, screenY, innerWidth, innerHeight]')).toEqual([x, y, width, height])
})

test('Escape is taken from all programs by the latest who wants it, and given back', async () => {
  window.show()
  await eventually(() => window.focused).toBe(true)
  const [stop, cancel] = [vi.fn(), vi.fn()]
  const giveBack = await desktop.platform.keys.take('Escape', stop)
  const giveCancelBack = await desktop.platform.keys.take('Escape', cancel)
  // `cancel` took the key last and so gets it first. After that it gives the key back, and the
  // second press goes to `stop`.
  for (const latest of [cancel, stop]) {
    await act('key', 'Escape')
    await eventually(() => latest.mock.calls.length).toBe(1)
    await giveCancelBack?.()
  }
  // The second Escape has not reached `cancel` again, and the page has seen neither.
  expect(cancel).toHaveBeenCalledOnce()
  expect(await window.page.run('typeof pressed')).toBe('undefined')
  giveBack?.()
  // With both claims given back, the key reaches the page again.
  await eventually(async () => {
    await act('key', 'Escape')
    return window.page.run('globalThis.pressed')
  }).toBe('Escape')
})

test('the screen can be seen', async () => {
  const { screen } = desktop.platform
  expect(screen.primary()).toMatchObject({ bounds: { x: 0, y: 0, width: 1280, height: 800 }, scale: 1 })
  const picture = (await screen.capture()).get(screen.primary().id)
  // At scale 1 the picture has as many pixels as the bounds say.
  expect([picture?.width, picture?.height]).toEqual([1280, 800])
})
