/*
 * Drives the real program window against a practice account service that runs inside the test
 * process, which lets a test also pay, correct balances or read the books directly. The four tests
 * share one service, one program and one page, and must run in order. The second begins on the
 * Account tab and with the balance that the first left, and ends signed out, so that the third can
 * sign in as the administrator. The fourth goes on in that administrator's session.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { unlimitedTierBound } from '../shared/account/relay-catalog'
import { settingsDefaults } from '../shared/settings/settings'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { answerEnded, openSettingsTab, say } from './program/user'
import { type PracticeAccounts, startAccountService } from './services/account'

let service: PracticeAccounts
let program: RunningProgram
let page: Page

beforeAll(async () => {
  // The service has to start first, because its address goes into the environment of the program.
  service = await startAccountService()
  const media = { ...settingsDefaults.media, local: true } // the practice relay runs on this computer
  program = await startProgram({
    settings: { language: 'en', onboarded: true, introSeen: true, motion: 'reduced', media },
    env: { TAVRIN_ACCOUNT_URL: service.url },
  })
  page = program.page
})
afterAll(async () => {
  // When the program failed to start, the variable is still undefined, and the service can be
  // stopped all the same.
  await program?.stop()
  service.stop()
})

/**
 * These helpers read `page` only when called, so they may be defined before it is set. A string
 * has to match the whole name, case included; `exact` does nothing for a pattern, which needs its
 * own anchors.
 */
const dialog = (name: string | RegExp) => page.getByRole('dialog', { name, exact: true })
const button = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole('button', { name, exact: true })
const field = (name: string, within: Page | Locator = page) => within.getByRole('textbox', { name, exact: true })
const choose = (name: string) => page.getByRole('radio', { name, exact: true }).click()
/**
 * Without `first`, Playwright refuses to wait on a text that stands in several places.
 */
const see = (text: string | RegExp) => page.getByText(text).first().waitFor()

/** Leaves the cursor in the field for the code. */
async function askForCode(email: string): Promise<void> {
  await openSettingsTab(page, 'Account')
  await field('Email').fill(email)
  await page.keyboard.press('Enter')
  await page.locator('.sign-in-code:focus').waitFor()
}

/**
 * Works with the settings open or closed, since `isVisible` answers at once instead of waiting. An
 * answer still streaming is let finish before the next message goes out.
 */
async function leaveAndSay(text: string): Promise<void> {
  if (await dialog('Settings').isVisible()) await button(/^Close\s+Esc/).click()
  await page.getByRole('tabpanel', { includeHidden: true }).waitFor({ state: 'detached' }) // it has buttons of the same names
  await answerEnded(page)
  await say(page, text)
}

/** What a phone reads from the screen. */
async function scan(): Promise<string> {
  const path = join(program.root, 'screen.png')
  await page.getByRole('img', { name: 'Payment code' }).waitFor()
  await page.screenshot({ path })
  // Needs `zbarimg` installed. With `--raw` it prints the code's content alone. It exits with an
  // error when it finds no code, which makes this throw and the test fail.
  return execFileSync('zbarimg', ['--quiet', '--raw', path], { encoding: 'utf8', stdio: 'pipe' }).trim()
}

test('a new user signs in, is asked to top up, pays by phone and by card, and reads what an answer cost', async () => {
  await askForCode('ding@mail.test')
  await page.keyboard.type('111111')
  await see('Wrong code: 4 tries left')
  await page.keyboard.type('123456') // over the wrong one
  await see('Your balance has run out')
  await openSettingsTab(page, 'Providers')
  await page.getByRole('switch', { name: 'Practice Large' }).waitFor()
  // `count` doesn't wait, so the switch above must have appeared first; on a tab not yet drawn,
  // zero would prove nothing.
  expect(await field('API URL').count()).toBe(0)

  await leaveAndSay('Hello')
  await button('Top up').click()
  await field('Another amount').fill('2.5')
  await button('Top up ¥2.50 with Alipay').click()
  const qr = await scan()
  expect(await accessibilityFindings(page)).toEqual([])
  service.pay(qr)
  await see('Topped up ¥2.50')
  await dialog('Top up with Alipay').waitFor({ state: 'detached' })
  // The blanks around the code must not matter. The card adds ¥20.00 to the ¥2.50 just paid, hence
  // ¥22.50, and the ledger lists the newest entry first.
  await field('Recharge code').fill(' gift ')
  await page.keyboard.press('Enter')
  await page.locator('.wallet').getByText('¥22.50').waitFor()
  await expect.poll(() => page.locator('.ledger .figure').allInnerTexts()).toEqual(['+¥20.00', '+¥2.50'])

  await leaveAndSay('#say Paid for')
  await page.locator('.md').getByText('Paid for').waitFor()
  await leaveAndSay('#call generate_image {"prompt": "Hills"}')
  await page.locator('.gen-slot img').waitFor()
  await openSettingsTab(page, 'Account')
  // The amounts carry a real minus sign, not a hyphen. The picture has a fixed price, while the
  // cost of an answer is matched only loosely.
  await page.getByRole('row', { name: /Practice Picture ?1 picture −¥0\.20/ }).waitFor()
  await page
    .getByRole('row', { name: /Practice Large ?[\d,]+ tokens −¥0\.\d+/ })
    .first()
    .waitFor()
  expect(await accessibilityFindings(page)).toEqual([])
})

test('an order paid after its dialog was closed counts; an answer that empties the balance is the last', async () => {
  await button('Top up ¥30.00 with Alipay').click()
  const qr = await scan()
  await page.keyboard.press('Escape')
  await dialog('Top up with Alipay').waitFor({ state: 'detached' })
  service.pay(qr)
  // ¥22.50 and ¥30.00 make ¥52.50, less the ¥0.20 picture and the answers so far, so the digits
  // after the point are left open.
  await page
    .locator('.wallet')
    .getByText(/¥52\.\d\d/)
    .waitFor()

  const user = service.books.userOf('ding@mail.test')
  // Brings the balance to exactly 1, a millionth of a yuan: enough for one more answer to begin,
  // and less than it costs.
  service.books.enter(user, { kind: 'correction', amount: 1 - service.books.balanceOf(user) })
  await leaveAndSay('#slow 20 #say The very last words')
  await page.locator('.md').getByText('The very last words').waitFor()
  await answerEnded(page)
  await openSettingsTab(page, 'Providers')
  await page.locator('.relay-wallet .low').waitFor() // the answer itself has told it

  service.forgetAll()
  await leaveAndSay('Still there?')
  await button('Sign in').click()
  await field('Email').waitFor()
})

test('an administrator finds an account and gives it money, and voids all of a batch whose codes have leaked', async () => {
  const { books } = service
  // With the user of the first tests and the administrator these make 120 accounts. The list shows
  // 50, then 50 more, then the last 20.
  for (let n = 0; n < 118; n++) books.userOf(`user${n}@mail.test`)
  await askForCode('admin@mail.test')
  await page.keyboard.type('123456')
  await page.locator('.stat-cell').first().getByText('120').waitFor()

  await choose('Account')
  await button('Show 50 more').click()
  await button('Show 20 more').click()
  await expect.poll(() => page.locator('button.accounts-row').count()).toBe(120)
  await field('Find by email').fill('user117')
  // The anchors keep a count such as "121 accounts" from matching.
  await see(/^1 account$/)
  await page.locator('button.accounts-row').click()
  await field('Amount').fill('3')
  await button('Give').click()
  await button('Give', page.getByRole('dialog', { name: 'Give ¥3.00?' })).click()
  await page.locator('button.accounts-row').getByText('¥3.00').waitFor()
  expect(books.balanceOf(books.userOf('user117@mail.test'))).toBe(3e6)

  await choose('Recharge cards')
  await field('Count').fill('120')
  await button('Make').click()
  const codes = await field('Recharge code', dialog('120 recharge cards of ¥10.00')).inputValue()
  const batch = books.cards.filter(({ label }) => label === '')
  expect(codes.split('\n')).toEqual(batch.map(({ code }) => code))
  await button('Done').click()
  // These are the service's own card objects, so the change lands in its books. Of 120 cards 50
  // are now redeemed, which leaves the first 70 to void.
  for (const listed of batch.slice(-50)) listed.redeemedAt = Date.now()
  await button(/^Untitled/).click()
  await button("Void this batch's unused cards").click()
  await button('Void', dialog('Void the 70 unused cards in this batch?')).click()
  await button(/^Untitled ?0\/120/).waitFor()
  expect(books.cards.filter(({ voidedAt }) => voidedAt)).toEqual(batch.slice(0, 70))
  expect(await accessibilityFindings(page)).toEqual([])
})

test('an administrator adds an upstream and its models, and users are offered them at their prices', async () => {
  await choose('Models')
  await button('Add upstream').click()
  await field('Address').fill('https://api.down.example/v1')
  await choose('Type it in')
  await page.locator('input[type=password]').fill('short')
  await button('Test connection').click()
  await see("Can't connect: 503 Service unavailable")
  await field('Address').fill('https://api.alpha.example/v1//')
  await choose('Dollars')
  await field('$1 = ¥').fill('7.2')
  await page.getByRole('switch', { name: /Anthropic/ }).click()
  await button('Save and pick models').click()
  // Only the address was changed since the failed connection, so the key is still "short".
  await see('“api.alpha.example” has a bad key')
  await page.locator('input[type=password]').fill('sk-a-secret-of-alpha')
  await button('Save and pick models').click()

  await button(/^practice-large/, dialog(/^Add models/)).click()
  await field('Input cost').fill('2')
  await field('Output cost').fill('5')
  // The price is twice the cost in yuan: 2 × 7.2 × 2 = 28.8 and 5 × 7.2 × 2 = 72. The video's 0.5
  // a second becomes ¥7.2 in the same way.
  await see('Price ¥28.8 / ¥72')
  await button(/^practice-video/).click()
  await field('Cost of 768P').fill('0.5')
  expect(await button('Put 2 models on sale').isDisabled()).toBe(true)
  // Takes 1080P out of the offer; as long as it is in without a cost, nothing can be put on sale.
  await button('1080P').click()
  expect(await accessibilityFindings(page)).toEqual([])
  await button('Put 2 models on sale').click()

  await button(/^practice-large ?practice-large/).click()
  await button('Price by input length').click()
  await field('Model name (at the upstream)').fill('claude-practice')
  await button('Test').click()
  await see(/Anthropic.*1\.2.*OK/)
  await button('Test thinking depth').click()
  await see(/5\.4/)
  expect(await accessibilityFindings(page)).toEqual([])
  await button('Save', dialog('practice-large')).click()
  await dialog('practice-large').waitFor({ state: 'detached' })

  const { upstreams, models } = service.catalog.draft
  // `toEqual` fails on any additional field with a value, so the draft can't hold the key here.
  // The doubled slash at the end of the address is gone, too.
  expect(upstreams[1]).toEqual({
    ...{ id: 'alpha', name: 'api.alpha.example', base: 'https://api.alpha.example/v1' },
    ...{ currency: 'usd', rate: 7.2, anthropic: true },
  })
  const tiers = [128_000, unlimitedTierBound].map(upTo => ({ upTo, in: 2, out: 5 }))
  // The catalog had three models before. Further fields are allowed in each new one, but there
  // must be exactly two.
  expect(models.slice(3)).toMatchObject([
    { id: 'practice-large@alpha', upstreamModel: 'claude-practice', context: 131_072, tiers },
    { id: 'practice-video', kind: 'video', video: { prices: { '768p': 0.5 }, durations: [4, 8] } },
  ])
  await openSettingsTab(page, 'Providers')
  await see('¥7.2/s')
  expect(program.log()).not.toContain('sk-a-secret-of-alpha')
})
