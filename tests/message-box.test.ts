/*
 * Takes the message box through one long session in a real window, checking the field, the layout,
 * the requests that reach the model service and the files on disk. The steps share one page and
 * depend on their order: the clipboard, the draft, the undo history and the sent messages of one
 * step are used by those after it. Keys go through the browser where possible, while pastes of
 * pictures and of the huge text are made up as events in the page.
 */
import { randomBytes } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { startProgram } from './program/program'
import { answerEnded, attach } from './program/user'
import { startModelService } from './services/model'

test('the message box: an input method, pasted pictures and tables, undone replacements, a huge paste, a narrow window and files that are never sent', async () => {
  const service = await startModelService()
  const program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' },
  })
  const { page } = program
  const text = () => page.inputValue('textarea')
  try {
    // The composition has to come through the DevTools protocol, since ordinary key presses do not
    // go through an input method.
    const devtools = await page.context().newCDPSession(page)
    await page.focus('textarea')
    await devtools.send('Input.imeSetComposition', { text: 'nihao', selectionStart: 5, selectionEnd: 5 })
    // Key code 229 is what browsers report for a key that the input method takes. This Enter
    // belongs to the composition, so it must neither send the message nor change the text.
    await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
    expect(await text()).toBe('nihao')
    // Commits the composition: the chosen characters replace the letters instead of following
    // them.
    await devtools.send('Input.insertText', { text: '你好' })
    expect(await text()).toBe('你好')

    await page.locator('.suggest-chip').first().click()
    // In the smallest window a long draft leaves the greeting no room.
    const size = page.viewportSize() ?? { width: 1240, height: 820 }
    await page.setViewportSize({ width: 820, height: 540 })
    await page.fill('textarea', 'line\n'.repeat(30))
    // A trial click does everything but click, so it fails if something covers the button or it
    // cannot be reached.
    await page.locator('.topbar .icon-btn').last().click({ trial: true })
    await page.fill('textarea', '你好')
    await page.setViewportSize(size)
    await page.locator('.suggest li button').first().click()
    await expect.poll(text).not.toBe('你好')
    // The suggestion replaced the whole draft, and a single undo must bring it back.
    await page.keyboard.press('Control+z')
    expect(await text()).toBe('你好')

    await page.evaluate(async () => {
      const canvas = new OffscreenCanvas(40, 40)
      canvas.getContext('2d')?.fillRect(0, 0, 40, 40)
      const picture = await canvas.convertToBlob()
      const clipboardData = new DataTransfer()
      // The picture has an empty name, so attaching it cannot depend on one.
      clipboardData.items.add(new File([picture], '', { type: picture.type }))
      document
        .querySelector('textarea')
        ?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    })
    // Sending waits until the picture is ready, so that it goes out with this message. The request
    // must hold the text first and then the picture.
    await page.locator('.chip-img.ready').waitFor()
    await page.keyboard.press('Enter')
    await page.locator('.user-atts img').waitFor()
    await expect.poll(() => JSON.stringify(service.requests[0]?.body.messages)).toMatch(/你好.*data:image/)

    await answerEnded(page)
    await page.fill('textarea', 'Pens\t12\nInk\t30')
    // Select, cut and paste put the table on the real clipboard and back into the field. What is
    // typed next must begin on a line of its own.
    for (const key of ['a', 'x', 'v']) await page.keyboard.press(`Control+${key}`)
    await page.keyboard.type('Add these up')
    expect(await text()).toBe('Pens\t12\nInk\t30\nAdd these up')
    // Selects back to the start, so the paste replaces everything and the table is sent without
    // the sentence. Editing that message then has to treat typing after the table in the same way.
    await page.keyboard.press('Control+Shift+Home')
    await page.keyboard.press('Control+v')
    await page.keyboard.press('Enter')
    await page.getByText('Ink').last().hover()
    await page.getByRole('button', { name: 'Edit' }).last().click()
    await page.keyboard.type('Add these up')
    expect(await page.inputValue('.msg-editor textarea')).toBe('Pens\t12\nInk\t30\nAdd these up')
    await page.keyboard.press('Escape')
    await answerEnded(page)
    await page.focus('textarea')

    // Nowhere in it can a line end. The browser by itself looks for such a place for half a minute, at every key.
    const started = Date.now()
    // The time limit covers this insertion, the jump to the start and one typed key together; it
    // lies well under the half minute that the browser would take for a single key.
    await page.keyboard.insertText('，'.repeat(80_000))
    await page.keyboard.press('Control+Home')
    await page.keyboard.type('a')
    expect((await text()).slice(0, 2)).toBe('a，')
    expect(Date.now() - started).toBeLessThan(15_000)

    // Too much for a field: its end is shown, and all of it is sent.
    const log = Array.from({ length: 30_000 }, (_, i) => `line ${i}`).join('\n')
    await page.fill('textarea', 'Read: ')
    // Dispatching the event hands the text to the program's own paste handling, with "Read: "
    // already in the field before it.
    await page.locator('textarea').evaluate((field, pasted) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', pasted)
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    }, log)
    const folded = page.locator('.folded-start')
    // Each row starts from the state the one before it left. Deleting or typing over the selection
    // removes the folded start as well, and undo restores it. Cutting takes just the end that is
    // shown and leaves the folded start, so pasting makes the text whole again.
    for (const [keys, count] of [
      [['Control+a', 'Delete'], 0],
      [['Control+z'], 1],
      [['Control+a', 'x'], 0],
      [['Control+z'], 1],
      [['Control+a', 'Control+x'], 1],
      [['Control+v'], 1],
    ] as const) {
      for (const key of keys) await page.keyboard.press(key)
      await expect.poll(() => folded.count()).toBe(count)
    }
    await page.keyboard.type('?')
    // The field holds the last 2000 characters of the pasted text and what was typed after them.
    expect(await text()).toBe(`${log.slice(-2000)}?`)
    await page.keyboard.press('Enter')
    await page.locator('.folded-start').waitFor({ state: 'detached' })
    // Encoded as JSON and stripped of its quotes, so that line breaks look as they do in the
    // encoded request.
    const whole = JSON.stringify(`Read: ${log}?`).slice(1, -1)
    await expect.poll(() => service.requests.some(({ body }) => JSON.stringify(body).includes(whole))).toBe(true)

    const bar = page.locator('.composer-bar')
    const right = () => page.locator('.send-btn').evaluate(button => button.getBoundingClientRect().right)
    // Labels go and come at once: while they moved, the line would be measured again, and again they would move.
    await bar.evaluate(element =>
      element.addEventListener('transitionrun', event => {
        // Leaves a mark if a label's width ever starts to move; it is read after the last resize.
        if ((event as TransitionEvent).propertyName === 'max-width') element.dataset.moved = 'true'
      }),
    )
    // The send button must stay inside the window at each width. Labels are fitted at the four
    // middle steps, and coming back to 1240 has to undo that.
    for (const width of [1240, 520, 620, 400, 1240]) {
      await page.setViewportSize({ width, height: 700 })
      await expect.poll(right).toBeLessThan(width)
      await expect.poll(async () => (await bar.getAttribute('data-fit')) === null).toBe(width === 1240)
    }
    expect(await bar.getAttribute('data-moved')).toBe(null)

    const stored = () => readdirSync(join(program.root, 'orva-data/attachments'))
    // What is there now belongs to messages already sent and must outlive the clean-up below.
    const sent = stored()
    await attach(page, { name: 'unsent.txt', mimeType: 'text/plain', buffer: Buffer.from('For later') })
    const scan = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
      .tiff()
      .toBuffer()
    await attach(page, { name: 'scan.tif', mimeType: 'image/tiff', buffer: scan })
    // Noise of 4000 × 1000 pixels at three bytes each, which makes the 12,000,000 bytes. It is
    // shown 2048 wide, so it was scaled down, while the small scan keeps its 40.
    const photo = sharp(randomBytes(12_000_000), { raw: { width: 4000, height: 1000, channels: 3 } })
    await attach(page, { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: await photo.jpeg().toBuffer() })
    for (const [name, width] of [
      ['scan.tif', 40],
      ['photo.jpg', 2048],
    ] as const) {
      const shown = page.getByAltText(name)
      // Chromium cannot show TIFF by itself, so a natural width of 40 proves that the scan was
      // converted to something it can.
      await expect.poll(() => shown.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(width)
    }
    expect(stored()).toHaveLength(sent.length + 3)
    await page.fill('textarea', 'half a thought')
    await page.evaluate(() => dispatchEvent(new Event('pagehide'))) // as before the window closes
    // The three files of the unsent draft go, and those of sent messages stay. The draft's text is
    // kept all the same, as the reload shows.
    await expect.poll(stored).toEqual(sent)
    await page.reload()
    await page.locator('.conv-open').first().click()
    await expect.poll(text).toBe('half a thought')
  } finally {
    await program.stop()
    service.stop()
  }
})
