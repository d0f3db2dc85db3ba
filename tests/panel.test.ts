/*
 * Tries what opens beside the chat, such as documents, the picture editor, pages and previews, and
 * how damaged, large or endless files reach the model. One program, one service and one folder
 * serve all the tests, and they run in order: documents attached in the first test go out with the
 * question of the second. Several tests check stored files or recorded requests rather than the
 * screen, because the marks, masks and sizes that count are found there.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { endlessLetter, oddWorkbook, sharedCell } from './documents/office-files'
import { makeMedia } from './media/ffmpeg'
import { type RunningProgram, startProgram } from './program/program'
import { answerEnded, answerEndsWith, attach, say, workIn } from './program/user'
import { practicePicture } from './services/media-files'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

let service: ModelService
let program: RunningProgram
const files = mkdtempSync(join(tmpdir(), 'files-'))

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({
    settings: {
      ...service.settings,
      workspace: { ...settingsDefaults.workspace, folders: [files] },
      onboarded: true,
      introSeen: true,
      language: 'en',
    },
  })
})
afterAll(async () => {
  await program.stop()
  service.stop()
  await rm(files, { recursive: true, force: true })
})

test('documents are read beside the page and open next to the chat', async () => {
  const { page } = program
  for (const [name, seen] of [
    ['report.pdf', '.pdf-page canvas'],
    ['budget.xlsx', '.sheet td:text("1.5")'],
  ] as const) {
    await attach(program.page, join(import.meta.dirname, 'documents', name))
    // The chip of the document before is still in the composer, so the newest is the last.
    await page.locator('.chip-open').last().click()
    await page.locator(seen).first().waitFor()
  }
  await page.keyboard.press('Escape')
  await page.locator('.panel.open').waitFor({ state: 'detached' })
})

test('a marked picture goes to the model with a copy that shows the marks and a mask that is open there', async () => {
  const { page } = program
  const path = join(files, 'green.png')
  writeFileSync(
    path,
    await sharp({ create: { width: 400, height: 200, channels: 3, background: '#080' } })
      .png()
      .toBuffer(),
  )
  await attach(program.page, path)
  // Used twice, the second time to show that closing the editor keeps the marks.
  const edit = async () => {
    await page.locator('.chip-img').hover()
    await page.locator('.chip-mark').click()
  }
  await edit()
  const picture = page.locator('.mark-picture')
  const box = (await picture.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  await page.keyboard.press('r')
  await page.mouse.move(box.x + 10, box.y + 10)
  await page.mouse.down()
  // The drag covers the left half of the picture. At full size that is x from 10 to 200 and y from
  // 10 to 190, so the sample at x = 100 lies inside and the one at 300 outside.
  await page.mouse.move(box.x + box.width / 2, box.y + box.height - 10, { steps: 3 })
  await page.mouse.up()
  await page.mouse.click(4, 400) // beside the editor
  await picture.waitFor({ state: 'detached' })
  await edit() // the mark is still there
  await page.getByRole('button', { name: /^Undo/ }).press('Enter')
  await page.keyboard.press('Tab') // nothing is left to undo; next to it is what brings the marks back
  await page.keyboard.press('Enter')
  await picture.focus()
  for (const key of ['ArrowUp', 'ArrowRight', 'Shift+ArrowLeft', 'Enter']) await page.keyboard.press(key)
  await page.locator('.editor textarea').fill('make it blue')
  await page.keyboard.press('Control+Enter')
  // The marked copy and the mask have to be ready before Enter sends the question.
  await page.locator('.chip.edit-marked').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.msg-assistant').getByText('Hello!').waitFor()

  const data = join(program.root, 'orva-data')
  // No earlier test sends a question, so the first entry is the conversation of this one.
  const [conversation = ''] = readdirSync(join(data, 'conversations'))
  const { messages } = JSON.parse(readFileSync(join(data, 'conversations', conversation), 'utf8'))
  const [source, marked] = messages[0].attachments.slice(-2) // the documents come first
  const colorsOf = async (name: string) => {
    const pixels = await sharp(join(data, 'attachments', name))
      .ensureAlpha()
      .raw()
      .toBuffer()
    // Three pixels in row 100 of a picture 400 wide, four bytes each. For x = 100 that is (40000 +
    // 100) * 4, so bytes 160400 to 160403. The samples lie in the drawn mark, in the one made by
    // keys and outside both.
    return [100, 220, 300].map(x => [...pixels.subarray((100 * 400 + x) * 4, (100 * 400 + x) * 4 + 4)])
  }
  const green = [0, 136, 0, 255]
  expect(await colorsOf(source.file)).toEqual([green, green, green])
  const [[red] = [], [byKeys] = [], untouched] = await colorsOf(marked.file)
  // A precision of -1 allows a difference of less than 5, so 116 passes and 126 does not.
  expect(red).toBeCloseTo(120, -1) // half of the marks' red
  expect(byKeys).toBe(red)
  expect(untouched).toEqual(green)
  // The mask is open, with alpha 0, at both marks and opaque where the picture is to stay.
  expect(await colorsOf(source.mask)).toEqual([
    [0, 0, 0, 0],
    [0, 0, 0, 0],
    [0, 0, 0, 255],
  ])
})

test('a picture that is too large for a canvas reaches the model in the size of its mask', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  const wide = await sharp({ create: { width: 5000, height: 2500, channels: 3, background: '#080' } })
    .png()
    .toBuffer()
  // The picture comes in an answer rather than as an attachment, so the editor is opened from the
  // chat.
  await say(page, `#say ![wide](data:image/png;base64,${wide.toString('base64')})`)
  await page.locator('.msg-assistant img').last().hover()
  await page.locator('[data-media-edit]').last().click()
  await page.locator('.mark-picture').focus()
  for (const key of ['r', 'Shift+ArrowLeft', 'Enter']) await page.keyboard.press(key)
  await page.locator('.editor textarea').press('Control+Enter')
  await page.locator('.chip.edit-marked').waitFor()
  const stored = join(program.root, 'orva-data/attachments')
  // Newest first by time of change. The order among these three does not matter, as all must have
  // the same width: 5000 has come down to 4096.
  const newest = readdirSync(stored)
    .map(name => join(stored, name))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs)
    .slice(0, 3)
  const widths = newest.map(async file => (await sharp(file).metadata()).width)
  expect(await Promise.all(widths)).toEqual([4096, 4096, 4096])
  await page.locator('.composer textarea').press('Enter')
  await answerEnded(page)
})

test('a page that a model wrote can store what it likes as long as it is shown, and copy when it is clicked', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  // Storage keeps text, so the 1 comes back as '1' and the page reads 'kept 1 theme=dark'. If
  // either store failed, that line would not appear.
  const script = `localStorage.count = 1
    document.cookie = 'theme=dark; path=/'
    document.body.textContent = 'kept ' + localStorage.getItem('count') + ' ' + document.cookie
    document.body.onclick = () => navigator.clipboard.writeText('copied')`
  await say(page, `#say \`\`\`html\n<!doctype html><html><body><script>${script}</script></body></html>\n\`\`\``)
  const card = page.locator('.artifact-card:not(.generating)')
  if (!(await card.getAttribute('class'))?.includes('active')) await card.click() // it opens only if it was seen to grow
  const inPage = page.frameLocator('.preview-frame').getByText('kept 1 theme=dark')
  const copied = async () => {
    await inPage.click() // on a busy machine the page may not have the focus yet that copying takes
    // A refused read counts as empty text, so the poll clicks and tries again instead of failing.
    return page.evaluate(() => navigator.clipboard.readText().catch(() => ''))
  }
  await expect.poll(copied).toBe('copied')
})

test('of a picture that was cut off before anything can be seen, the preview says so; a clear one is shown', async () => {
  const { page } = program
  // Wholly transparent, yet complete: a preview that judged by visible pixels would take it for
  // broken. The other file lacks its last 50 bytes.
  const clear = sharp({ create: { width: 400, height: 200, channels: 4, background: '#0000' } })
  writeFileSync(join(files, 'clear.png'), await clear.png().toBuffer())
  writeFileSync(
    join(files, 'cut.webp'),
    (
      await sharp(await practicePicture(1))
        .webp()
        .toBuffer()
    ).subarray(0, -50),
  )
  await workIn(page, files)
  await say(page, `#say [clear](${files}/clear.png) and [cut](${files}/cut.webp)`)
  // What an answer names opens on a click once it is known to be there.
  await page.locator('.msg-assistant').getByRole('button', { name: 'cut', exact: true }).click()
  await page.locator('.panel').getByText("Can't read this picture").waitFor()
  await page.locator('.msg-assistant').getByRole('button', { name: 'clear', exact: true }).click()
  await page.locator('.panel img[alt="clear.png"]').waitFor()
  // A verdict that comes late could still take the picture away; counting at once would miss that.
  await page.waitForTimeout(500)
  expect(await page.locator('.panel img').count()).toBe(1)
  await page.keyboard.press('Escape')
})

test('of a video that is damaged in its middle, the model sees the rest', async () => {
  const { page } = program
  const video = await makeMedia('a.mp4', '-f lavfi -i testsrc2=s=320x240:d=16 -g 25 -pix_fmt yuv420p')
  // Zeroes the bytes from 45 to 60 percent, so 450,000 to 600,000 of a million. A key frame every
  // 25 frames, about one a second, gives decoding places to start again after the gap.
  video.fill(0, Math.floor(video.length * 0.45), Math.floor(video.length * 0.6))
  await attach(page, { name: 'harbour.mp4', mimeType: 'video/mp4', buffer: video })
  await say(page, 'What is in it?')
  // Without a picture match() gives null and the count is undefined, which fails the check and
  // keeps the poll going.
  const pictures = () => JSON.stringify(service.lastAsked()?.messages.at(-1)).match(/data:image/g)?.length
  await expect.poll(pictures).toBeGreaterThanOrEqual(4)
})

test('the model reads a large workbook', async () => {
  const { page } = program
  // Makes 600,000 characters. Random digits pack badly, so the workbook stays large even when
  // compressed.
  const text = randomBytes(300_000).toString('hex')
  writeFileSync(join(files, 'large.xlsx'), oddWorkbook(text, `<x:row>${sharedCell}</x:row>`))
  await workIn(page, files)
  await page.keyboard.press('Control+n')
  await say(page, '#call read_file {"path": "large.xlsx"} #then #say Read.')
  await answerEndsWith(page, 'Read.')
  expect(JSON.stringify(service.requests)).toContain('--- 工作表：First ---')
})

test('a letter without an end holds up neither the window nor other files, and is given up', async () => {
  const { page } = program
  writeFileSync(join(files, 'endless.docx'), endlessLetter())
  // Lets the test jump ahead in the page's time. It stays in place, so a test added after this one
  // would run with it too.
  await page.clock.install()
  await workIn(page, files)
  const toast = page.getByText('could not be read to its end')
  const waitInVain = () => page.clock.fastForward(31_000)

  // The wait for the chooser has to begin before the click, or its event could pass unheard.
  const chooser = page.waitForEvent('filechooser')
  await page.locator('.bar-left .icon-btn').first().click()
  await (await chooser).setFiles([join(files, 'endless.docx'), join(import.meta.dirname, 'documents/letter.docx')])
  const ready = (name: string) => page.locator('.chip.ready', { hasText: name })
  await ready('letter.docx').waitFor()
  // The good letter is ready while the endless one is still being read and nobody has given up on
  // it yet.
  expect([await ready('endless.docx').count(), await toast.count()]).toEqual([0, 0])
  await waitInVain()
  await ready('endless.docx').waitFor()
  await toast.waitFor()

  const search = call('search_files', { query: 'Dear', path: files })
  await say(page, search, '#say Looked.')
  await expect
    .poll(async () => {
      // The jump is repeated because the search sets its timer at an unknown moment; a single jump
      // could come too early.
      await waitInVain()
      return service.toolResults().at(-1)
    })
    .toMatch(/endless\.docx/)
  await answerEndsWith(page, 'Looked.')
  await say(page, search, '#say Looked again.') // it is not waited for twice
  await answerEndsWith(page, 'Looked again.')
})
