/*
 * Lets a scripted model and a user share the browser panel, over a small web server that records
 * the paths asked for. A test hands the model its steps through `say` or opens a page itself, acts
 * as the user, and checks the panel, the last tool result or the server's requests. The tests run
 * in order on one program, and some start from the page that the one before left open.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { answerEndsWith, say } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { type PracticeWeb, startWeb } from './services/web'

let service: ModelService
let web: PracticeWeb
let program: RunningProgram

beforeAll(async () => {
  ;[service, web] = await Promise.all([startModelService(), startWeb()])
  // Starts after the two services, since its settings come from the model service.
  program = await startProgram({ settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' } })
})
afterAll(async () => {
  await program.stop()
  service.stop()
  web.stop()
})

const step = (action: string, args: object = {}) => `#call browser ${JSON.stringify({ action, ...args })}`
const panel = () => program.page.locator('.browser-panel')
const button = (name: string) => panel().getByRole('button', { name, exact: true })
const shows = (title: string) => panel().getByText(title, { exact: true }).waitFor()

/** What the model has last been told by a tool, once it has said its last words. */
async function lastTold(ending: string): Promise<string> {
  // The wait comes first: the last result is settled only once the closing words have been said.
  await answerEndsWith(program.page, ending)
  return String(service.toolResults().at(-1))
}

/** Waits until the picture in the panel has, or no longer has, the shop's dark head. */
async function drawsShop(wanted = true): Promise<void> {
  const isDark = (canvas: HTMLCanvasElement) => {
    // The third byte of a pixel is its blue part. 0x53 is 83, so values from 76 to 90 count as the
    // dark head; an empty canvas or a missing context gives 0, which is 83 away.
    const blue = canvas.getContext('2d')?.getImageData(9, 9, 1, 1).data[2] ?? 0
    return Math.abs(blue - 0x53) < 8
  }
  // The function runs inside the page, so it may use nothing from outside its own body.
  await expect.poll(() => panel().locator('canvas').evaluate(isDark)).toBe(wanted)
}

test('the model searches, chooses and fills in before the eyes of the user, and stops at the payment', async () => {
  // A `ref` is a number on the page as it then stands, so 1 is in turn the search field, something
  // to click and the choice of size. Changing one step can therefore shift the numbers that later
  // ones need.
  await say(
    program.page,
    step('open', { url: `${web.address}/shop` }),
    step('type', { ref: 1, text: 'brass', submit: true }),
    step('click', { ref: 1 }),
    step('select', { ref: 1, value: 'large' }),
    step('type', { ref: 2, text: '灯塔路 7 号' }),
    step('click', { ref: 3 }),
    '#say Ordered.',
  )
  await program.page.getByText('Click “Pay 48 €” on the page').waitFor()
  await shows('Brass desk lamp')
  await drawsShop()
  // The question is on screen but unanswered, so the payment must not have gone out yet.
  expect(web.requests.join()).not.toContain('/shop/paid')
  expect(await accessibilityFindings(program.page)).toEqual([])
  await program.page.locator('.approve .btn-primary').click()
  expect(await lastTold('Ordered.')).toContain('It is on its way to 灯塔路 7 号.')
  expect(web.requests.join()).toContain('/shop/paid?size=Large')
})

test('the user is asked to sign in, does so with an input method, and hands the page back', async () => {
  const { page } = program
  await say(
    program.page,
    step('open', { url: `${web.address}/shop/account` }),
    step('ask_user', { message: 'Please sign in' }),
    '#say In.',
  )
  await shows('Please sign in')
  // The page is drawn on a canvas, so the keys go in through this textarea. The composition below
  // is the half-typed `li`, and `insertText` then puts `李` in its place, as an input method does.
  await panel().locator('textarea').focus()
  const inputMethod = await page.context().newCDPSession(page)
  await inputMethod.send('Input.imeSetComposition', { text: 'li', selectionStart: 2, selectionEnd: 2 })
  await inputMethod.send('Input.insertText', { text: '李' })
  await page.keyboard.press('Tab')
  await page.keyboard.type('s3cret\n')
  await shows('Welcome, 李')
  expect(web.requests.join()).toContain('password=s3cret')
  await button('Done, hand back').click()
  expect(await lastTold('In.')).toMatch(/^The user handed the browser back\..*# Welcome, 李/s)
})

test('the model waits while the user has taken over, and goes on from where they have led it', async () => {
  await say(program.page, step('wait', { text: 'Lamps for every room', seconds: 20 }), step('snapshot'), '#say Seen.')
  await button('Take over').click()
  const address = panel().getByRole('textbox', { name: 'Address' })
  const go = async (path: string) => {
    await address.click()
    await program.page.keyboard.type(`${web.address.replace('http://', '')}${path}\n`)
  }
  await go('/shop')
  // `/shop` shows the text that the model's step waits for, yet the step is held until the page is
  // handed back. By then the user is at `/shop/found`, hence `# Results`.
  await program.page.locator('.browser-step.held').waitFor()
  await go('/shop/found')
  await shows('Results')
  await button('Hand back').click()
  expect(await lastTold('Seen.')).toContain('# Results')
  await button('Back').click()
  await shows('Lamps for every room')
})

test('F6 leads out of the page, Escape out of the address and then out of the panel, which the next call brings back', async () => {
  const { page } = program
  await panel().locator('textarea').focus()
  await page.keyboard.press('F6')
  // Still the page that the test before ended on, after its step back.
  expect(await page.locator(':focus').inputValue()).toBe(`${web.address}/shop`)
  await page.keyboard.press('Escape')
  expect(await page.locator('.panel.open').count()).toBe(1)
  await page.keyboard.press('Escape')
  await panel().waitFor({ state: 'detached' })
  await say(program.page, step('snapshot'), '#say Again.')
  await drawsShop()
  await lastTold('Again.')
})

test('what a page asks after the press of the user, they answer, and it can’t go on for ever', async () => {
  const { page } = program
  const question = panel().getByRole('alertdialog')
  const open = async (path: string) => {
    await panel().getByRole('textbox', { name: 'Address' }).fill(`${web.address}${path}`)
    await page.keyboard.press('Enter')
  }
  await open('/questions')
  await shows('Practice')
  await panel().getByRole('application').click()
  await question.getByText('Delete all?').waitFor()
  expect(await accessibilityFindings(page)).toEqual([])
  // Escape says no to the first question and `Bob` answers the second; the page then shows both as
  // `false,Bob.`
  await page.keyboard.press('Escape')
  await question.getByText('Your name?').waitFor()
  await page.keyboard.type('Bob\n')
  await question.getByText('News 1', { exact: true }).waitFor()
  await page.keyboard.press('Enter')
  await question.getByText('News 2', { exact: true }).waitFor()
  // One notice follows another until this button ends them.
  await button('Show no more').click()
  await shows('false,Bob.')
  await question.waitFor({ state: 'detached' })

  await open('/shop')
  await question.getByText('Leave this page?').waitFor()
  await button('Stay').click()
  await shows('false,Bob.')
  await open('/shop')
  await button('Leave').click()
  await shows('Lamps for every room')
})

test('an order is placed once: a second click of the same step misses the next page, and a reload asks first', async () => {
  const orders = () => web.requests.filter(path => path === '/shop/ordered').length
  const click = step('click', { ref: 1 })
  // Both clicks are in one argument, so they belong to one step. The first places the order and
  // leads to a new page, where the second finds no number 1, hence the error.
  await say(program.page, step('open', { url: `${web.address}/shop/basket` }), `${click} ${click}`, '#say Bought.')
  await program.page.locator('.approve .btn-primary').click()
  expect(await lastTold('Bought.')).toMatch(/^Error: \[1\] is no number of the page/)
  const question = panel().getByRole('alertdialog')
  // Reloading would send the order again: `Cancel` leaves the count at 1, `Send again` brings it
  // to 2.
  for (const [answer, placed] of [
    ['Cancel', 1],
    ['Send again', 2],
  ] as const) {
    await button('Reload').click()
    await question.getByText('Send the form again?').waitFor()
    await button(answer).click()
    await question.waitFor({ state: 'detached' })
    await expect.poll(orders).toBe(placed)
  }
})

test('the picture catches up when a dialog has gone, and clearing the data closes the page', async () => {
  const { page } = program
  await panel().getByRole('textbox', { name: 'Address' }).fill(`${web.address}/article`)
  await page.keyboard.press('Enter')
  // The dialog opens straight after the address is entered, so the article can arrive behind it;
  // the canvas must have caught up once the dialog is closed.
  await page.keyboard.press('Control+,')
  await page.locator('.modal-root').waitFor()
  await shows('Practice')
  await page.keyboard.press('Escape')
  await drawsShop(false)
  await page.evaluate(() => window.zivel.invoke('browser:clear'))
  await panel().getByText('When the model works on a website').waitFor()
})
