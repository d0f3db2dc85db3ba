/*
 * Drives the window through Playwright while a scripted model answers, and checks what a reader of
 * a chat notices: where the thread stands, what is copied, where the keyboard is. Messages hold
 * the script that the service plays back. One program serves the tests in turn, so a test starts
 * from what the one before left: some go on in the open chat, others press Control+n first, and
 * changes to window size or colour scheme are undone at the end. The interface is in Chinese, so
 * buttons are found by Chinese labels.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { type RunningProgram, startProgram } from './program/program'
import { openNewestChat, say } from './program/user'
import { serveLocally } from './services/local-server'
import { type ModelService, startModelService } from './services/model'

let service: ModelService
let program: RunningProgram
const desk = mkdtempSync(join(tmpdir(), 'desk-'))

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({
    settings: {
      ...service.settings,
      onboarded: true,
      introSeen: true,
      autoTitle: false,
      language: 'zh',
      workspace: { ...settingsDefaults.workspace, folders: [desk], commands: true },
    },
  })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  rmSync(desk, { recursive: true, force: true })
})

/**
 * Pixels of the thread below the visible part: with a height of 3000, a window of 700 and a scroll
 * position of 1900 it is 400. Nought means that the thread is at its end.
 */
const restBelow = () =>
  program.page.locator('.thread').evaluate(box => box.scrollHeight - box.clientHeight - box.scrollTop)

const finished = () => expect.poll(() => program.page.locator('.msg-foot.live').count()).toBe(0)

const lines = (count: number) => Array.from({ length: count }, (_, i) => `line ${i}`).join('\n\n')

test('a task that has used up its steps does not pass for done: the next key press has it go on', async () => {
  const { page } = program
  // Eight calls, one to a step, use up the allowance before the closing #say; the label awaited
  // below says that 8 steps were done and that it stops here for now.
  const steps = Array.from({ length: 8 }, (_, i) => `#call more_tools {"names":["t${i}"]}`)
  await say(page, `${steps.join(' #then ')} #then #say Half of it is done.`)
  await page.getByText('做了 8 步，先停在这里').waitFor()
  await page.getByRole('button', { name: '接着做' }).press('Enter')
  await expect.poll(() => page.locator('.msg-user').last().innerText()).toContain('接着做')
  await finished()
  expect(await page.getByRole('button', { name: '接着做' }).count()).toBe(0)
})

test('the thread follows an answer, and lets go when the user scrolls up', async () => {
  const { page } = program
  await say(program.page, `#slow 20 #say ${lines(80)}`)
  await page.getByText('line 30', { exact: true }).last().waitFor()
  await expect.poll(restBelow).toBeLessThan(200)
  await page.locator('.thread').hover()
  await page.mouse.wheel(0, -400)
  await page.waitForTimeout(300)
  const top = await page.locator('.thread').evaluate(box => box.scrollTop)
  await finished()
  // A precision of -1 lets the two differ by less than 5 pixels.
  expect(await page.locator('.thread').evaluate(box => box.scrollTop)).toBeCloseTo(top, -1)
  expect(await restBelow()).toBeGreaterThan(390) // on a busy machine the answer may have been complete before the wheel
  await page.locator('.scroll-down').click()
  await expect.poll(restBelow).toBeLessThan(3)
})

test('the thread stands still while the user marks text in it, and goes on after a mere press', async () => {
  const { page } = program
  await say(program.page, `#slow 40 #say ${lines(120)}`)
  await page.getByText('line 30', { exact: true }).last().waitFor()
  const top = () => page.locator('.thread').evaluate(box => box.scrollTop)
  await page.locator('.thread').hover()
  await page.mouse.down()
  const held = await top()
  // Lines go on arriving during these 600 ms; the pressed button has to hold the thread.
  await page.waitForTimeout(600)
  expect(await top()).toBe(held)
  await page.mouse.up()
  await expect.poll(top).toBeGreaterThan(held + 50)
  // Now the press becomes a drag and leaves text marked, so the thread has to stay even after the
  // button is up.
  await page.mouse.down()
  await page.mouse.move(700, 200, { steps: 5 })
  await page.mouse.up()
  const marked = await top()
  await page.waitForTimeout(900)
  expect(await top()).toBe(marked)
  await page.getByRole('button', { name: '停止生成' }).click()
  await finished()
})

test('the thread goes on following through a task whose cards shrink while others grow', async () => {
  const { page } = program
  // Opens the folder menu and ticks the one folder, so that the command and the file have a place
  // to work in.
  await page.locator('.composer [aria-label*="文件夹"]').click()
  await page.getByRole('menuitemcheckbox').click()
  await page.keyboard.press('Escape')
  const plan = (status: string) =>
    `#call update_plan ${JSON.stringify({ plan: ['A', 'B', 'C'].map(step => ({ step, status })) })}`
  const command = '#call run_command {"command":"touch made.txt; echo hi"}'
  const write = '#call write_file {"path":"a.txt","content":"1\\n2\\n3"}'
  await say(program.page, plan('pending'), command, write, plan('completed'), '#say All done.')
  for (const risk of ['command', 'write']) {
    const allow = page.locator(`.risk-${risk} .btn-primary`)
    await allow.waitFor()
    await expect.poll(restBelow).toBeLessThan(3)
    // An ordinary click would first scroll the button into view and could itself move the thread;
    // the bare event leaves the position to the program.
    await allow.dispatchEvent('click')
  }
  await finished()
  await expect.poll(restBelow).toBeLessThan(3)
})

/** The window's columns are sliding. */
const frozen = '.app[style*="--freeze-col"]'

test('a card stays where it was clicked while the side panel opens, which shows that a diagram is being drawn', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  // The sentence is 50 characters with its space, so this makes 800, and the cut at 450 further
  // down keeps nine sentences. Text above the card wraps anew when the column narrows, which would
  // push the card away from the mouse.
  const words = 'These words take more lines in a narrower column. '.repeat(16)
  await say(
    program.page,
    `#say ${`${words}\n\n`.repeat(4)}\`\`\`mermaid\ngraph TD\nA-->B\nB-->C\n\`\`\`\n\n${words.slice(0, 450)}`,
  )
  await page.locator('.thread [data-artifact]').waitFor()
  await finished()
  // Closes a panel that the finished diagram may have opened, then waits until nothing slides and
  // the thread rests at its end, since the card's place is measured next.
  await page.keyboard.press('Escape')
  await page.locator(`.panel.sliding, .panel.open, ${frozen}`).first().waitFor({ state: 'detached' })
  await expect.poll(restBelow).toBeLessThanOrEqual(1)
  const card = page.locator('.thread [data-artifact]')
  await card.hover({ force: true }) // else it scrolls the thread when the card still moves by a pixel
  const before = await card.boundingBox()
  // The watch is started together with the press, because a wait begun after it could miss the
  // placeholder. Raw mouse events go to the hovered point without the scrolling that click() may
  // do.
  await Promise.all([
    page.waitForFunction(() => document.querySelector('.artifact-wait')), // looks on every frame: it may be gone soon
    page.mouse.down().then(() => page.mouse.up()),
  ])
  await page.locator('.artifact-wait').waitFor({ state: 'detached' })
  await page.frameLocator('.preview-frame').locator('#stage svg').waitFor()
  await page.locator(frozen).waitFor({ state: 'detached' })
  expect((await card.boundingBox())?.y).toBeCloseTo(before?.y ?? 0, -1)
  await page.keyboard.press('Escape')

  // Where the sidebar makes room for the panel, the text wraps anew for that, and not on every frame.
  await page.setViewportSize({ width: 1000, height: 700 })
  await page.locator(`.panel.sliding, .panel.open, ${frozen}`).first().waitFor({ state: 'detached' })
  // Not awaited here, since the sampling has to run already when the card is clicked. It notes the
  // width of the first paragraph on every frame for 900 ms and returns how many different ones it
  // saw.
  const widths = page
    .locator('.msg-assistant .md p')
    .first()
    .evaluate(async text => {
      const seen = new Set<number>()
      for (let end = performance.now() + 900; performance.now() < end; ) {
        seen.add(text.clientWidth)
        await new Promise(requestAnimationFrame)
      }
      return seen.size
    })
  await card.click()
  expect(await widths).toBeLessThan(5)
  await page.keyboard.press('Escape')
  await page.setViewportSize({ width: 1240, height: 820 })
})

test('an edited question gets a new answer, a repeated answer is one more variant; what both replaced comes back', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  // Two questions with their answers make four messages, and the nine lines before each name make
  // the thread long enough to scroll.
  for (const name of ['first', 'last']) {
    await say(program.page, `#say ${lines(9)}\n\n${name}`)
    await page.locator('.md').getByText(name, { exact: true }).waitFor()
    await finished()
  }
  await page.locator('.msg-user').first().hover() // the end goes out of sight
  await page.locator('.scroll-down.show').waitFor()
  await page.locator('.user-foot .icon-btn').nth(1).click()
  await page.locator('.msg-editor textarea').fill('#say second')
  // Leaves the chat with the edit unsent and returns, to see whether the draft is still there.
  await page.keyboard.press('Control+n')
  await openNewestChat(page)
  expect(await page.locator('.msg-editor textarea').inputValue()).toBe('#say second') // it waits in its chat
  expect(await page.locator('.composer textarea').evaluate(field => field === document.activeElement)).toBe(true)
  await page.locator('.msg-editor textarea').press('Enter')
  await page.locator('.md', { hasText: 'second' }).waitFor()
  await finished()
  await page.locator('.scroll-down.show').waitFor({ state: 'detached' })
  await page.locator('.foot-actions .icon-btn').nth(1).click()
  await expect.poll(() => page.locator('.foot-actions .variant-switch').innerText()).toContain('2/2')
  // The edited question and its answer are all that is shown: the last pair belonged to the
  // question's former wording, and the repeat added a variant instead of a message.
  expect(await page.locator('.msg').count()).toBe(2)

  await finished()
  const back = page.locator('.user-foot .variant-switch .icon-btn').first()
  const place = () => page.locator('.msg-user').first().boundingBox()
  const before = await place()
  // Goes back to the former wording by keyboard: all four messages return, the question moves by
  // less than 5 pixels, and the button keeps the focus for another press.
  await back.focus()
  await page.keyboard.press('Enter')
  await page.locator('.md').getByText('last', { exact: true }).waitFor()
  expect(await page.locator('.msg').count()).toBe(4)
  expect((await place())?.y).toBeCloseTo(before?.y ?? 0, -1)
  expect(await back.evaluate(button => button === document.activeElement)).toBe(true)
})

test('formulas are copied as their source, and code without its buttons', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  await say(page, '#say So $E=mc^2$ holds.\n\n```py\na = 1\n```\n\n- $x_1$')
  await finished()
  await page.locator('.msg-assistant .katex').nth(1).waitFor()
  const copied = async (selector: string) => {
    await page.locator(selector).evaluate(element => getSelection()?.selectAllChildren(element))
    await page.keyboard.press('Control+c')
    return page.evaluate(() => navigator.clipboard.readText())
  }
  expect((await copied('.msg-assistant .msg-body')).split(/\n+/)).toEqual(['So $E=mc^2$ holds.', 'a = 1', '$x_1$'])
  expect((await copied('.msg-assistant .code-block')).trim()).toBe('a = 1')
  await page.evaluate(() => getSelection()?.removeAllRanges())
})

test('what is selected in a dark window can be read on paper, as the headings, lists and tables that it is', async () => {
  const { page } = program
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.keyboard.press('Control+n')
  await say(page, '#say ## Cake\n\nBake [1](https://a.b/c "q") it.\n\n- [x] **hot**\n\n| a | b |\n|---|--:|\n| x | 2 |')
  await finished()
  const copied = async (first: string, last: string) => {
    await page.locator('.msg-assistant .msg-body').evaluate(
      (body, [from = '', to = '']) => {
        const end = body.querySelector(to)
        // With an element as the end, the offset counts child nodes, so the number of its children
        // puts the end behind the last one.
        getSelection()?.setBaseAndExtent(body.querySelector(from) ?? body, 0, end ?? body, end?.childNodes.length ?? 0)
      },
      [first, last],
    )
    await page.keyboard.press('Control+c')
    return page.evaluate(async () => {
      const [item] = await navigator.clipboard.read()
      const texts = ['text/plain', 'text/html'].map(async type => (await item?.getType(type))?.text() ?? '')
      // Line breaks and div tags become a bar and runs of bars become one, so Cake, a blank line
      // and Bake come out as Cake|Bake and the layout of the HTML does not matter.
      return (await Promise.all(texts)).map(text => text.replace(/<\/?div>|\s*\n\s*/g, '|').replace(/\|+/g, '|'))
    })
  }
  expect(await copied('h2', 'li')).toEqual([
    'Cake|Bake 1 it.|☑ hot',
    '|<h2>Cake</h2>|<p>Bake <a href="https://a.b/c">1</a> it.</p>|<ul>|<li>☑ <strong>hot</strong></li></ul>|',
  ])
  // The heading row was not selected and is missing; the alignment of the second column, from --:
  // in the source, stays on its cell.
  expect((await copied('td', 'td:last-child'))[1]).toBe(
    '<table border="1"><tbody><tr><td>x</td>|<td align="right">2</td></tr></tbody></table>',
  )
  await page.evaluate(() => getSelection()?.removeAllRanges())
  await page.emulateMedia({ colorScheme: null })
})

test('all that is selected of a long answer is copied, also what has left the screen or was never on it', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  await say(page, `#say ${Array.from({ length: 400 }, (_, i) => `Clause ${i}.`).join('\n\n')}`)
  await finished()
  const clause = (i: number) => page.locator('.msg-assistant').getByText(`Clause ${i}.`, { exact: true })
  await clause(399).waitFor()
  const scrollTo = async (top: number, shown: number) => {
    // Scrolls anew at each attempt, since the height of the thread may change as paragraphs come
    // into being; 1e6 is beyond the end and means the bottom.
    await expect
      .poll(async () => {
        await page.locator('.thread').evaluate((thread, to) => thread.scrollTo(0, to), top)
        return clause(shown).isVisible()
      })
      .toBe(true)
  }
  await scrollTo(0, 1)
  // What lies above may still be getting its real height, which moves the lines under the mouse.
  const begun = async () => {
    // The click near the left edge sets the start of the selection before the first letter; the
    // text at the anchor tells whether the right line was hit.
    await clause(1).click({ position: { x: 1, y: 8 } })
    return page.evaluate(() => getSelection()?.anchorNode?.textContent)
  }
  await expect.poll(begun).toBe('Clause 1.')
  await scrollTo(1e6, 399)
  await clause(399).click({ position: { x: 70, y: 8 }, modifiers: ['Shift'] })
  const copied = async () => {
    await page.keyboard.press('Control+c')
    return (await page.evaluate(() => navigator.clipboard.readText())).match(/Clause \d+/g)?.length
  }
  // Clauses 1 to 399 are 399; Clause 0 lies above the start.
  await expect.poll(copied).toBe(399)
  await page.evaluate(() => getSelection()?.removeAllRanges())
  // Without a selection the page holds fewer than 300 of the 400 paragraphs, so the copy that
  // follows has to bring text which is not in the page.
  await expect.poll(() => page.locator('.msg-assistant p').count()).toBeLessThan(300)
  await page.locator('.thread').focus()
  await page.keyboard.press('Control+a')
  await expect.poll(copied).toBeGreaterThanOrEqual(800) // the question has them, too
  await page.evaluate(() => getSelection()?.removeAllRanges())
})

test('an answer asks nothing of the web until the user clicks, and then for that alone', async () => {
  const { page } = program
  const asked: string[] = []
  const stranger = await serveLocally(
    createServer((request, response) => {
      asked.push(request.url ?? '')
      response.writeHead(200, { 'Content-Type': 'image/svg+xml' })
      response.end('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"/>')
    }),
  )
  // Requests for this host are led to the local server, which writes down each path it is asked
  // for.
  service.proxy.routes['stranger.test'] = stranger.port
  const at = 'http://stranger.test'
  // Three ways to an address: a picture, a picture whose address lacks the slashes, which browsers
  // still take for a full one, and a sound file behind a link.
  const pictures = `![lake](${at}/lake?d=secret) ![](http:stranger.test/odd) [song](${at}/a.mp3)`
  await say(page, `#slow 40 #say ${pictures}\n\nThat is all.`)
  await finished()
  expect(asked).toEqual([])
  await page.getByRole('button', { name: /^lake.*stranger\.test/ }).press('Enter')
  await page.getByRole('button', { name: 'lake', exact: true }).and(page.locator('img:focus')).waitFor()
  expect(asked).toEqual(['/lake?d=secret'])
  await page.keyboard.press('Control+n')
  // The permission was for that one time: reopened, the chat shows the button again and sends no
  // request.
  await openNewestChat(page)
  await page.getByRole('button', { name: /^lake.*stranger\.test/ }).waitFor()
  expect(asked).toHaveLength(1)
  stranger.stop()
})

test('an answer is copied as it was written, and formatted for programs that take it so', async () => {
  const { page } = program
  await page.keyboard.press('Control+n')
  const text =
    '## Cake\n\n- [x] **160 °C** [1](https://a.b/c "q")\n\n| a | b |\n|---|--:|\n| \\(x\\) | 2 |\n\n```js\n1\n```\n\n'
  await say(page, `#say ${text}![cat](zivel-file://att/a.png)`)
  await finished()
  await page.locator('.msg-assistant .foot-actions .icon-btn').first().click()
  const copied = (type: string) =>
    page.evaluate(async kind => {
      const [item] = await navigator.clipboard.read()
      return (await item?.getType(kind))?.text()
    }, type)
  await expect.poll(() => copied('text/plain')).toBe(`${text}[图片]`) // whose address would lead to nothing, or to another chat's file
  const table =
    '<table border="1"><thead><tr><th>a</th><th align="right">b</th></tr></thead><tbody><tr><td>$x$</td><td align="right">2</td></tr></tbody></table>'
  // Here the formula is written with dollar signs and the link has lost its title, while the plain
  // text above keeps the source as it was.
  expect((await copied('text/html'))?.replace(/\s*\n\s*/g, '')).toContain(
    `<h2>Cake</h2><ul><li>☑ <strong>160 °C</strong> <a href="https://a.b/c">1</a></li></ul>${table}<div><pre><code>1</code></pre></div>`,
  )
})

test('letters typed anywhere go into the message box, unless a dialog is open', async () => {
  const { page } = program
  const written = () => page.locator('.composer textarea').inputValue()
  await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  await page.keyboard.type('hi')
  expect(await written()).toBe('hi')
  // Control+k opens a dialog, and what is typed now has to stay out of the box behind it.
  await page.keyboard.press('Control+k')
  await page.keyboard.type('there')
  expect(await written()).toBe('hi')
  await page.keyboard.press('Escape')
})

test('of a title too long for its row, the first word is read in any script', async () => {
  const { page } = program
  // Hebrew and Arabic run from right to left, so there the first word is at the right edge of the
  // row.
  for (const word of ['Gartenarbeit', 'מחברת', 'بستان']) {
    await page.keyboard.press('Control+n')
    await say(page, `${word} `.repeat(12))
    await finished()
    const title = page.locator('.conv-open .ell').filter({ hasText: word })
    await title.waitFor()
    const hidden = await title.evaluate((row, length) => {
      const first = document.createRange()
      first.setStart(row.firstChild as Text, 0)
      first.setEnd(row.firstChild as Text, length)
      const [inner, outer] = [first.getBoundingClientRect(), row.getBoundingClientRect()]
      // How far the word sticks out on either side: in a row from 20 to 220, a word from 18 to 90
      // gives the larger of 2 and -130, thus 2.
      return Math.max(outer.left - inner.left, inner.right - outer.right)
    }, word.length)
    expect(hidden, word).toBeLessThan(1)
  }
})

test('who declines to delete a chat by keyboard is back in its row, though the pointer is elsewhere', async () => {
  const { page } = program
  await page.locator('.composer textarea').hover()
  await page.locator('.conv-open').first().focus()
  // Tab goes from the chat to its menu button, Enter opens the menu, ArrowUp and Enter choose the
  // deletion.
  for (const key of ['Tab', 'Enter', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  await page.locator('.btn-danger:focus').waitFor()
  await page.locator('.conv.menu-open').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await page.locator('.conv .row-act:focus').waitFor()
})

test('a new chat closes what speaks of the old one, but takes the keyboard from no form', async () => {
  const { page } = program
  const dialogs = () => page.locator('.modal-root.in').count()
  await page.keyboard.press('Control+n')
  await say(program.page, '#say hello')
  await finished()
  await page.locator('.msg-user').hover()
  await page.locator('.rewind-here').click()
  await expect.poll(dialogs).toBe(1)
  await page.keyboard.press('Control+n')
  await expect.poll(dialogs).toBe(0)
  await page.locator('.composer textarea:focus').waitFor()
  await page.keyboard.press('1') // in the dialog it stands for "go back"
  expect(await page.locator('.composer textarea').inputValue()).toBe('1')

  await page.getByRole('button', { name: '新建项目' }).first().click()
  await page.locator('.project-editor input:focus').waitFor()
  await page.keyboard.type('Garden')
  // The key must leave the form open and focused, so that the second word lands behind the first.
  await page.keyboard.press('Control+n')
  await page.keyboard.type(' plan')
  expect(await page.locator('.project-editor input').first().inputValue()).toBe('Garden plan')
  await page.keyboard.press('Escape')
})
