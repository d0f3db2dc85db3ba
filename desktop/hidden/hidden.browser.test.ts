/*
 * Drives hidden pages in a real browser against a small local site, a test proxy and one desktop
 * that the tests share. The site notes the path of each request in `requests`, where tests read
 * what a page fetched and whether its scripts are running. What a page looks like is read from its
 * picture, or from the canvas of a window that shows it. Proxy setting, profiles and request log
 * outlive a test, so a test that depends on one of them sets it or measures it afresh.
 */
import { readdirSync, readFileSync, readlinkSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, servePages, startDesktop } from '../headless.fixture'
import type { HiddenOptions } from '../index'
import { httpProxy, type TestProxy } from '../net/proxies.fixture'
import type { BrowserHiddenPages } from './hidden'

const site = createServer((q, r) => {
  // An answer of 204 has no document, so a page that goes there stays on the one it has.
  if (q.url?.startsWith('/none')) return r.writeHead(204).end()
  // After a 303 the browser fetches the new address with GET, even if it came with a form's POST.
  if (q.url === '/moved') return r.writeHead(303, { location: '/thanks' }).end()
  if (q.url === '/file') r.setHeader('content-disposition', 'attachment; filename="a b.zip"')
  else r.setHeader('content-type', q.url === '/drawing.svg' ? 'image/svg+xml' : 'text/html')
  // The title holds host and path, so a test can tell which address was answered. The picture
  // makes the browser ask for something besides the document, and `field` can be reached by its id
  // as a global in page scripts.
  r.end(`<title>${q.headers.host}${q.url}</title><img src="/picture.png"><input id="field" style="width: 100px">`)
})
const requests: string[] = []
let address = ''
let proxy: TestProxy
let desktop: Desktop

beforeAll(async () => {
  site.on('request', q => requests.push(q.url ?? ''))
  // Port 0 lets the system pick a free one, which is read back below.
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve))
  const { port } = site.address() as AddressInfo
  address = `http://127.0.0.1:${port}`
  proxy = await httpProxy(port)
  desktop = await startDesktop()
  servePages(desktop.platform, {
    '/index.html': '<body style="margin: 0"><div id="box" style="position: relative; width: 400px; height: 300px">',
    '/slides.html': '<body style="margin: 0"><div style="width: 50px; height: 50px; background: red">',
  })
})
afterAll(async () => {
  await desktop.stop()
  // Connections that browsers keep open would hold the server open after `close`.
  site.closeAllConnections()
  site.close()
  proxy.close()
})

/**
 * Without a `bridge` the page counts as foreign. Options given by a test replace these defaults
 * whole, the profile included.
 */
const open = (options: Partial<HiddenOptions> = {}) =>
  desktop.platform.hidden.open({
    kind: 'reader',
    profile: { name: 'reader', proxy: 'app' },
    size: { width: 400, height: 300 },
    ...options,
  })

test('a page of ours speaks to the program, stays where it is and is photographed with its transparency', async () => {
  const heard = vi.fn()
  // Listens before the page opens, since its bridge sends "ready" as soon as it runs.
  desktop.platform.channels.on('ready', heard, ['slides'])
  const page = await open({
    kind: 'slides',
    address: 'app://zivel/slides.html',
    bridge: 'function bridge(port) { port.send("ready") }',
    scale: 3,
    transparent: true,
    stayOn: true,
  })
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(page), 20_000)
  // With `stayOn`, the request for another main document is failed. The address checked at the end
  // shows that the page did not move.
  await page.run(`location = ${JSON.stringify(address)}`).catch(() => {})
  const picture = await page.capture()
  // 400 by 300 at a scale of 3 makes 1200 by 900.
  expect([picture.width, picture.height]).toEqual([1200, 900])
  const pixel = (x: number, y: number) => [...picture.crop({ x, y, width: 1, height: 1 }).bgra]
  // The red square is 50 wide, so 150 pixels in the picture: 149 is its last, 151 lies outside.
  // The order is blue, green, red, alpha, and outside even the alpha is 0.
  expect([pixel(149, 149), pixel(151, 151)]).toEqual([
    [0, 0, 255, 255],
    [0, 0, 0, 0],
  ])
  expect(page.address).toBe('app://zivel/slides.html')
  page.destroy()
  expect(page.destroyed).toBe(true)
})

test('a foreign page cannot hold anybody up or bring anything onto the computer', async () => {
  const page = await open({ images: false, popups: 'sameTab' })
  const refused = vi.fn()
  page.on('downloadRefused', refused)
  // Forgets what earlier pages asked for, as the check below is that something is absent.
  requests.length = 0
  await page.load(`${address}/first`)
  expect(await page.run('document.title')).toMatch(/first$/)
  expect(requests).toContain('/first')
  expect(requests).not.toContain('/picture.png')
  // While `answers` is not set, a dialog is accepted, and a prompt gets the text that the page
  // offered.
  expect(await page.run('[confirm("Sure?"), prompt("Name", "Ada")]')).toEqual([true, 'Ada'])
  page.answers = async ({ kind, text }) => (kind === 'prompt' ? 'Bob' : text !== 'Delete all?')
  expect(await page.run('[confirm("Delete all?"), prompt("Name")]')).toEqual([false, 'Bob'])
  // Run with a gesture, so that the refusal can't come from a missing press of the user.
  const share = 'navigator.mediaDevices.getDisplayMedia().catch(error => error.name)'
  expect(await page.run(share, { gesture: true })).toBe('NotAllowedError')
  const isFull = 'document.fullscreenElement !== null'
  expect(await page.run(`document.body.requestFullscreen().then(() => ${isFull})`, { gesture: true })).toBe(true)
  await page.key('Escape')
  await expect.poll(() => page.run(isFull)).toBe(false)
  // A download ends the navigation without a document, so the load fails. The refusal is told by
  // an event of its own.
  await expect(page.load(`${address}/file`)).rejects.toThrow('ERR_ABORTED')
  await vi.waitFor(() => expect(refused).toHaveBeenCalledWith({ name: 'a b.zip', address: `${address}/file` }), 20_000)
  // With "sameTab", the address of the wanted window is loaded in this page, whose title therefore
  // changes.
  await page.run('window.open("/second", "_blank", "noopener")', { gesture: true })
  await vi.waitFor(() => expect(page.title).toMatch(/second$/), 20_000)
  page.destroy()
})

test('a foreign page begins without a past, tells every title, and cannot leave the web or hold on to its tab', async () => {
  const page = await open()
  expect([page.address, page.title]).toEqual(['', ''])
  // Set up before the load, so that the event can't be missed. Events that come while the address
  // is still empty don't count.
  const known = new Promise(resolve => page.on('historyChanged', () => page.address && resolve(null)))
  await page.load(`${address}/first`)
  await known
  expect(page.canGoBack).toBe(false)
  await page.run('document.title = "Inbox (2)"; location = "mailto:a@b.test"', { gesture: true })
  await expect.poll(() => page.title).toBe('Inbox (2)')
  // The endless loop starts from a timer, after this script has given its answer. The next `load`
  // then finds the page caught: its trial script gets no answer within a second, and the running
  // one is terminated.
  expect(await page.run('setTimeout(() => { for (;;); }); location.pathname')).toBe('/first')
  await page.load(`${address}/second`)
  await expect.poll(() => page.canGoBack).toBe(true)
  page.destroy()
})

test('a page tells where its parts came from, however many others it asks for', async () => {
  const page = await open()
  await page.load(address)
  // The same server under another host name, which makes it another origin.
  const other = address.replace('127.0.0.1', 'localhost')
  await page.run(`document.body.append(Object.assign(new Image(), { src: '${other}/drawing.svg' }))`)
  const places = () => page.sources.map(source => source.address)
  await expect.poll(places).toEqual([address, other])
  // Each of these asks for a document and gets none, so the list of sources must stay as it is.
  for (let i = 0; i < 22; i++) {
    await page.run(`location = '/none${i}'`)
    // Waits until the site has the request, because the next navigation could cancel it before it
    // is sent.
    await expect.poll(() => requests).toContain(`/none${i}`)
  }
  expect(places()).toEqual([address, other])
  await page.load(`${address}/second`)
  expect(places()).toEqual([address])
  page.destroy()
})

test('a page knows whether it answered a form, and a question that was left takes no answer of the next', async () => {
  const page = await open()
  await page.load(address)
  // The listener is in place before the script runs, or a quick navigation would go unheard.
  const after = async (script: string) => {
    const arrived = new Promise(resolve => page.on('navigated', resolve))
    await page.run(script)
    await arrived
    return page.answersForm
  }
  const send = (path: string) =>
    `document.body.innerHTML = '<form method="post" action="${path}">'; document.forms[0].submit()`
  expect(await after(send('/order'))).toBe(true)
  // A change of the hash stays in the document that answered the form. A new path by `pushState`
  // ends that, though no document is loaded, and so does the redirect to a page fetched with GET.
  expect(await after('location.hash = "paid"')).toBe(true)
  expect(await after('history.pushState(null, "", "/orders/1")')).toBe(false)
  expect(await after(send('/moved'))).toBe(false)

  let answerFirst = (_: boolean) => {}
  const answers = vi.fn(() => new Promise<boolean>(resolve => (answerFirst = resolve)))
  page.answers = answers
  // The timer lets `run` return at once, where a direct `confirm` would hold it until the answer.
  await page.run('setTimeout(() => confirm("Delete all?")) && 0')
  await vi.waitFor(() => expect(answers).toHaveBeenCalled(), 20_000)
  // Leaves the page while its question is open, which closes the dialog and should make the first
  // answer void.
  await page.load(`${address}/second`)
  let answerSecond = (_: boolean) => {}
  page.answers = () => new Promise(resolve => (answerSecond = resolve))
  const asked = page.run('confirm("Pay?")')
  // The two answers differ on purpose: were the late `true` passed on, `asked` would be true. The
  // pause gives it time to do so, and lets the second question put its own resolver in
  // `answerSecond`.
  answerFirst(true)
  await sleep(300)
  answerSecond(false)
  expect(await asked).toBe(false)
  page.destroy()
})

test('the program decides which proxy a profile takes, and its pages say what went wrong', async () => {
  desktop.platform.net.setProxy({ mode: 'custom', url: `127.0.0.1:${proxy.port}` })
  const page = await open()
  // The host exists nowhere. That the site answers, with that host in the title, shows that the
  // request went through the proxy.
  await page.load('http://far.test/')
  expect(await page.run('document.title')).toBe('far.test/')
  desktop.platform.net.setProxy({ mode: 'custom', url: '127.0.0.1:2' })
  await expect(page.load('https://far.test/')).rejects.toThrow('ERR_PROXY_CONNECTION_FAILED')
  const failed = vi.fn()
  page.on('loadFailed', failed) // the browser tries the address before once more by itself
  // The browser goes to loopback addresses without the proxy, hence a refused connection and no
  // proxy error. For the same reason later tests can load the local site while this proxy setting
  // stays.
  await page.run('location = "http://127.0.0.1:2/"')
  const refusal = expect.objectContaining({ code: 'ERR_CONNECTION_REFUSED', address: 'http://127.0.0.1:2/' })
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith(refusal), 20_000)
  page.destroy()
})

test('profiles keep apart what pages store, and forget it when told to', async () => {
  const kept = { name: 'browser', keep: true, proxy: 'system' } as const
  // Opens a new page each time, so a cookie that is found can only come from the profile.
  const cookie = async (profile: HiddenOptions['profile'], script = 'document.cookie') => {
    const page = await open({ profile })
    await page.load(address)
    const value = await page.run(script)
    page.destroy()
    return value
  }
  // With `max-age` the cookie is a lasting one and does not end with the browser's session.
  await cookie(kept, 'document.cookie = "a=b; max-age=1000"')
  expect(await cookie({ name: 'other', proxy: 'system' })).toBe('')
  expect(await cookie(kept)).toBe('a=b')
  await desktop.platform.hidden.profile(kept).clear()
  expect(await cookie(kept)).toBe('')
})

test('nothing tells which pages were open once their browser has ended', async () => {
  const profile = { name: 'browser', keep: true, proxy: 'system' } as const
  const hidden = desktop.platform.hidden as BrowserHiddenPages
  const page = await open({ profile })
  // "clinic" is the word that the files are searched for afterwards.
  await page.load(`${address}/find?q=clinic`)
  page.destroy()
  await hidden.profile(profile).clear()
  // The files are read once the browser has ended, since it may write until then.
  await hidden.close()
  const files = readdirSync(join(desktop.root, 'web2'), { recursive: true, withFileTypes: true })
  const telling = files.filter(
    file => file.isFile() && readFileSync(join(file.parentPath, file.name)).includes('clinic'),
  )
  // Compares names and not a count, so that a failure says which files hold the word.
  expect(telling.map(({ name }) => name)).toEqual([])
})

test('a paused page stands still with its frames and workers, and goes on with what was typed, time and again', async () => {
  const page = await open()
  await page.load(`${address}/frame`)
  // A worker and a frame each ask for news every 20 ms, and the page itself doesn't. The field
  // gets the focus because inserted text goes there.
  await page.run(`{
    const ask = "setInterval(() => fetch('${address}/news'), 20)"
    new Worker(URL.createObjectURL(new Blob([ask])))
    document.body.append(Object.assign(document.createElement('iframe'), { srcdoc: '<script>' + ask + '</' + 'script>' }))
    document.querySelector('#field').focus()
  }`)
  const news = () => requests.filter(path => path === '/news').length
  const typed = () => page.run('document.querySelector("#field").value')
  for (const text of ['a', 'aa', 'aaa']) {
    const before = news()
    // More than three new requests show that the tickers run, in later rounds again after
    // `resume`.
    await vi.waitFor(() => expect(news()).toBeGreaterThan(before + 3), 20_000)
    // Typed right before the pause, so the page may not have dealt with it yet. It must be in the
    // field after `resume`.
    await page.insertText('a')
    page.pause()
    // Requests already on their way may still arrive, so this repeats until 500 ms pass without
    // one. Running, each ticker would send about 25 in that time.
    await vi.waitFor(async () => {
      const then = news()
      await sleep(500)
      expect(news()).toBe(then)
    }, 20_000)
    page.resume()
    // The callback comes with a new frame, so this also proves that the page is drawn again.
    await page.run('new Promise(requestAnimationFrame)', { timeoutMs: 20_000 })
    expect(await typed()).toBe(text)
  }
  page.destroy()
})

test('a page that is shown while it changes its document is drawn all the same', async () => {
  const window = await desktop.open()
  const page = await open()
  // At a zoom of 0.5 the page is 800 by 600 in its own pixels, and its picture 400 wide, the width
  // awaited below.
  page.resize({ width: 400, height: 300 }, 0.5)
  await window.page.run(`port.live(document.getElementById('box'), ${JSON.stringify(page.id)})`)
  const drawn = () => window.page.run('document.querySelector("canvas").width')
  for (const delay of [5, 20, 45, 80]) {
    page.showIn(null)
    const loading = page.load(`${delay % 2 ? address : address.replace('127.0.0.1', 'localhost')}/${delay}`)
    await sleep(delay) // to meet the moment between the two
    page.showIn(window.page)
    // Spoils the canvas, so that a width of 400 can only come from a picture drawn after this.
    await Promise.all([loading, window.page.run('document.querySelector("canvas").width = 1')])
    // Changing the field gives the page something new to draw at each poll.
    await expect.poll(() => page.run('field.value += 1').then(drawn)).toBe(400)
  }
  page.destroy()
})

test('a page that gets another size while its picture is taken keeps that size', async () => {
  const page = await open()
  await page.load(`${address}/`)
  // Not awaited, so that the new size arrives while the picture is under way. The browser restores
  // the earlier size after a picture, and the page has to set the new one again.
  const picture = page.capture()
  page.resize({ width: 300, height: 500 })
  await picture
  expect(await page.run('[innerWidth, innerHeight]')).toEqual([300, 500])
  page.destroy()
})

test('a picture that is asked for while another is taken and the size changes shows all in its place', async () => {
  const page = await open()
  await page.load(`${address}/`)
  // The length of the PNG serves as a cheap comparison, as equal pictures give equal files.
  const bytes = async () => (await (await page.capture()).png()).length
  const taken: number[] = []
  const atRest: number[] = []
  for (const height of [400, 410, 420, 430, 440, 450]) {
    const earlier = page.capture()
    // The wait grows with the height, from 50 ms at 400 to 62.5 ms at 450, in steps of 2.5 ms.
    await sleep(height / 4 - 50) // to meet the moment between the two
    page.resize({ width: 600, height }, 0.7)
    // Asked for while the earlier picture may still be in work. The one after it is taken at rest
    // and is the measure for it.
    taken.push(await bytes())
    atRest.push(await bytes())
    await earlier
  }
  expect(taken).toEqual(atRest)
  page.destroy()
})

test('a hidden page is shown in a window, where the user works in it', async () => {
  const window = await desktop.open()
  const page = await open()
  await page.load(address)
  page.pause()
  await vi.waitFor(async () => expect(await page.run('document.hidden')).toBe(true), 20_000)
  page.resume()
  // The page is now 800 by 600 in its own pixels and is shown at half that size.
  page.resize({ width: 400, height: 300 }, 0.5)
  page.showIn(window.page)
  await window.page.run(`port.live(document.getElementById('box'), ${JSON.stringify(page.id)})`)
  const drawn = 'document.querySelector("canvas")?.width'
  await vi.waitFor(async () => expect(await window.page.run(drawn)).toBe(400), 20_000)
  const [x, y] = (await page.run(
    '(() => { const { x, y } = field.getBoundingClientRect(); return [x + 10, y + 5] })()',
  )) as [number, number]
  // Takes a place in the page's own pixels and halves it for the canvas: 20 becomes 10. The events
  // go to the window, so the hidden page sees them as the user's press.
  const press = (x: number, y: number) =>
    window.page.run(
      `for (const type of ['mousedown', 'mouseup']) {
      const place = { clientX: ${x / 2}, clientY: ${y / 2}, bubbles: true, detail: 1 }
      document.querySelector('canvas').dispatchEvent(new MouseEvent(type, place))
    }`,
      { gesture: true },
    )
  const pressed = vi.fn()
  page.on('pressed', pressed)
  await press(x, y)
  // AltGr comes with Ctrl and Alt set, yet "@" must arrive as text and not as a shortcut. Of the
  // composition only the finished character may stay, not the "ni" on the way to it.
  await window.page.run(`{
    const keys = document.querySelector('textarea')
    keys.dispatchEvent(new KeyboardEvent('keydown', { key: 'h', code: 'KeyH' }))
    keys.dispatchEvent(new KeyboardEvent('keydown', { key: '@', code: 'KeyQ', modifierAltGraph: true, ctrlKey: true, altKey: true }))
    keys.dispatchEvent(new CompositionEvent('compositionupdate', { data: 'ni' }))
    keys.dispatchEvent(new CompositionEvent('compositionend', { data: '你' }))
  }`)
  await vi.waitFor(async () => expect(await page.run('field.value')).toBe('h@你'), 20_000)
  expect(pressed).toHaveBeenCalledTimes(5)
  // Screen readers hear what has the focus in there.
  await page.run(`field.ariaLabel = 'Your name'`)
  await window.page.run(`document.querySelector('textarea').dispatchEvent(new KeyboardEvent('keyup', { key: 'End' }))`)
  // The text area points to an element in the window's own document, which repeats role, label and
  // text of the focused field in the hidden page.
  const spoken = `(() => {
    const told = document.getElementById(document.querySelector('textarea').getAttribute('aria-activedescendant'))
    return told && [told.role, told.ariaLabel, told.textContent]
  })()`
  await vi.waitFor(async () => expect(await window.page.run(spoken)).toEqual(['textbox', 'Your name', 'h@你']), 20_000)
  // Pasting is left to the window, also on a keyboard for Russian.
  const paste = `new KeyboardEvent('keydown', { key: 'м', code: 'KeyV', keyCode: 86, ctrlKey: true, cancelable: true })`
  const unknown = `new KeyboardEvent('keydown', { key: '\\0', cancelable: true })` // its character comes as text
  for (const event of [paste, unknown]) {
    // `dispatchEvent` gives true if nobody prevented the default, so the window still handles the
    // key itself. The Cyrillic letter means that the paste has to be known by its key code.
    expect(await window.page.run(`document.querySelector('textarea').dispatchEvent(${event})`)).toBe(true)
  }

  // A file field opens the dialog for the user's press, and none for the program's.
  const dialog = vi.spyOn(desktop.platform.dialogs, 'openFiles').mockResolvedValue([import.meta.filename])
  // Ends in `tagName` so that the script's value is a plain string and not the element.
  await page.run(`Object.assign(field, {
    type: 'file', accept: 'image/jpeg, .TS', oncancel: () => { cancelled = true } }).tagName`)
  // This press is the program's, which withdraws any press of the user. The field gets no files,
  // and the page sees that as cancelled.
  for (const type of ['down', 'up'] as const) await page.mouse({ type, x, y })
  await expect.poll(() => page.run('globalThis.cancelled')).toBe(true)
  await press(x, y)
  await expect.poll(() => page.run('field.files[0]?.name')).toBe('hidden.browser.test.ts')
  expect(dialog.mock.calls).toHaveLength(1)
  // The type "image/jpeg" becomes its usual endings, and ".TS" loses its dot and capitals.
  expect(dialog.mock.calls[0]?.[1]).toMatchObject({ several: false, filters: [{ extensions: ['jpg', 'jpeg', 'ts'] }] })

  // A drop-down stays as the page has made it, and its list opens inside the picture.
  await page.run(`document.body.innerHTML = '<select id="size" style="position: fixed; inset: 0 auto auto 0; height: 20px;'
    + ' font: 20px/20px serif; appearance: none"><option>Small<option>Large</select>'`)
  // The first press opens the list, and the second lands below the 20 pixels of the field, on the
  // entry "Large".
  await press(10, 10)
  await press(10, 55)
  await expect.poll(() => page.run('[size.value, getComputedStyle(size).appearance]')).toEqual(['Large', 'none'])

  // A calendar is a window of the browser, and opens over the picture.
  await page.run(`document.body.innerHTML = '<input id="day" type="date" min="2027-01-01" value="2027-05-20"'
    + ' style="position: fixed; inset: 0 auto auto 0; box-sizing: border-box; width: 200px; height: 20px">'`)
  // 190 of 200 is at the right end of the field, where the button for the calendar is.
  await press(190, 10)
  const own = 'document.querySelector("#box input")'
  await expect.poll(() => window.page.run(`${own}?.min`)).toBe('2027-01-01')
  // Setting a value by script fires no event, so it is sent by hand.
  await window.page.run(`${own}.value = '2027-06-03'; ${own}.dispatchEvent(new Event('input'))`)
  await expect.poll(() => page.run('day.value')).toBe('2027-06-03')
  window.destroy()
  page.destroy()
})

test('what a page was asked before it crashed fails, and it can be loaded again', async () => {
  const page = await open()
  await page.load(address)
  // This promise never settles, so what ends the job can only be the crash.
  const job = page.run('new Promise(() => {})')
  page.load('chrome://crash').catch(() => {})
  await expect(job).rejects.toThrow('the page has crashed')
  await page.load(`${address}/again`)
  expect(await page.run('location.pathname')).toBe('/again')
  page.destroy()
})

test('pages say so when their browser dies, and the next page gets a new one', async () => {
  const [page, destroyed] = [await open(), await open()]
  const gone = vi.fn()
  // Notes `destroyed` at the moment of the event, when the page must already count as ended.
  for (const one of [page, destroyed]) one.on('gone', ({ reason }) => gone(one, reason, one.destroyed))
  destroyed.destroy()
  const job = page.run('new Promise(() => {})')
  // On Linux, Chromium's lock is a link to the host name, a hyphen and the process id. The last
  // part is taken because host names may have hyphens too: "my-host-4711" gives 4711.
  process.kill(Number(readlinkSync(join(desktop.root, 'web2/SingletonLock')).split('-').at(-1)), 'SIGKILL')
  await expect(job).rejects.toThrow('gone')
  // Exactly one call: the page that the test destroyed itself stays silent.
  expect(gone.mock.calls).toEqual([[page, 'crashed', true]])
  const next = await open()
  expect(await next.run('1 + 1')).toBe(2)
  next.destroy()
})

test('a shown page is seen as it is in the end, also when the program had no time for its pictures', async () => {
  const window = await desktop.open()
  const page = await open()
  await page.load(address)
  await window.page.run(`port.live(document.getElementById('box'), ${JSON.stringify(page.id)})`)
  const red = () =>
    window.page.run('document.querySelector("canvas").getContext("2d").getImageData(200, 200, 1, 1).data[0]')
  page.showIn(window.page)
  await expect.poll(red).toBe(255)
  // Goes from a red of 200 down to 0 in steps of 10, one per frame, and then changes nothing more.
  await page.run(`setTimeout(function fade(left = 20) {
    document.documentElement.style.background = 'rgb(' + left * 10 + ', 0, 0)'
    if (left) requestAnimationFrame(() => fade(left - 1))
  }, 50); 0`)
  // Keeps the program busy for 800 ms, so it can't handle pictures while the colour fades.
  // Afterwards no further change of the page would bring a missed last picture.
  for (const end = Date.now() + 800; Date.now() < end; );
  // The last step but one has a red of 10, so below 5 means the final colour.
  await expect.poll(red).toBeLessThan(5)
  page.destroy()
})
