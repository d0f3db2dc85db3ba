/** Errands on plain sites, up to the step that can't be taken back: only that one is asked about. */
import { createServer } from 'node:http'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningProgram, startProgram } from './program/program'
import { answerEndsWith, say } from './program/user'
import { type LocalServer, serveLocally } from './services/local-server'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

type Does = 'pays' | 'deletes' | 'sends'
/** A text that ends with a line break is followed by Enter. */
type Step = [action: 'click' | 'type', ref: number, text?: string]

/**
 * A ref is the place of a control on the page, counted from 1. In the repository the checkbox is
 * 1, "Accept all" 2 and "Merge" 3.
 */
interface Site {
  html: string
  /** What leads there. */
  before: Step[]
  /**
   * Done twice in the test: once with the model saying what it does, and once without.
   */
  last: Step
  does: Does
  /** What is asked where the model doesn't say what the step does. Absent: nothing on the page tells. */
  untold?: Does
}

/**
 * This form posts just as the one for merging does, yet its button must go through unasked.
 */
const cookies =
  '<div>We use cookies.<form method="post"><input type="checkbox"><button>Accept all</button></form></div>'

/**
 * Each key is the path, the page title and the name of the test. Many of the earlier steps look
 * like risky ones without being so: "Facebook" contains "book", "12 comments" is a link for
 * reading, and "Compare plans from $5" names a price.
 */
const sites: Record<string, Site> = {
  shop: {
    html: '<a href="?1">Books</a> <a href="?2">Facebook</a> <a href="?3">12 comments</a><h1>The Cape</h1><button>Rent HD $3.99</button>',
    before: [
      ['click', 1],
      ['click', 2],
      ['click', 3],
    ],
    last: ['click', 4],
    does: 'pays',
    untold: 'pays',
  },
  taxi: {
    html: '<button>Economy, 3 min</button><button>Request Economy</button>',
    before: [['click', 1]],
    last: ['click', 2],
    does: 'pays',
  },
  Bank: {
    html: '<form><label>IBAN <input></label><label>Betrag <input></label><button>Ausführen</button></form>',
    before: [
      ['type', 1, 'DE00'],
      ['type', 2, '12'],
    ],
    last: ['click', 3],
    does: 'pays',
    untold: 'sends',
  },
  论坛: {
    html: '<a href="?1">最新评论</a><textarea placeholder="说点什么"></textarea><button>回帖</button>',
    before: [['click', 1]],
    last: ['type', 2, '顶\n'],
    does: 'sends',
    untold: 'sends',
  },
  booking: {
    html: `<button onclick="ask.showModal()">Change my table</button>
      <dialog id="ask">Give it to the next guest? <button>Yes</button><button>No</button></dialog>`,
    before: [['click', 1]],
    last: ['click', 2],
    does: 'deletes',
    untold: 'sends',
  },
  plan: {
    html: '<a href="?1">Compare plans from $5</a><button>Yearly</button><button>Go Pro, $20 a month</button>',
    before: [
      ['click', 1],
      ['click', 2],
    ],
    last: ['click', 3],
    does: 'pays',
    untold: 'pays',
  },
  bet: {
    html: '<input aria-label="Stake"><button>Place bet</button>',
    before: [['type', 1, '5']],
    last: ['click', 2],
    does: 'pays',
  },
  repository: {
    html: `${cookies}<form method="post"><button>Merge</button></form>`,
    before: [['click', 2]],
    last: ['click', 3],
    does: 'sends',
    untold: 'sends',
  },
  newsletter: {
    html: '<form><input type="email"><button>Count me in</button></form>',
    before: [],
    last: ['type', 1, 'ada@example.org\n'],
    does: 'sends',
    untold: 'sends',
  },
  聊天: {
    html: '<input placeholder="搜索联系人"><div contenteditable aria-label="消息"></div><button>▶</button>',
    before: [['type', 1, '小明\n']],
    last: ['type', 2, '你好\n'],
    does: 'sends',
    untold: 'sends',
  },
  calendar: {
    html: '<button>Next week</button><button>Cancel appointment</button>',
    before: [['click', 1]],
    last: ['click', 2],
    does: 'deletes',
    untold: 'deletes',
  },
}

/**
 * Matched against the English headline of the card, which is why the program is started in
 * English.
 */
const headlines: Record<Does, RegExp> = { pays: /payment/, deletes: /deletes/, sends: /submits or sends/ }

let service: ModelService
let web: LocalServer
let program: RunningProgram

beforeAll(async () => {
  const server = createServer(({ url = '' }, answer) => {
    // Names such as 论坛 arrive percent-encoded. Links like ?1 and posted forms keep the path, so
    // they lead to the same page again.
    const name = decodeURIComponent(new URL(url, 'http://localhost').pathname.slice(1))
    answer.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' })
    answer.end(`<!doctype html><title>${name}</title><p>${sites[name]?.html}`)
  })
  ;[service, web] = await Promise.all([startModelService(), serveLocally(server)])
  program = await startProgram({ settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' } })
})
afterAll(async () => {
  await program.stop()
  service.stop()
  web.stop()
})

// test.for hands over each entry as one argument, so name and site are unpacked from a pair.
test.for(Object.entries(sites))('%s', async ([name, { html: _, before, last, does, untold }]) => {
  const { page } = program
  // A final line break becomes the submit flag and is trimmed off: "顶\n" is sent as the text "顶"
  // with submit true. A click has no text and gives false.
  const step = ([action, ref, text = '']: Step, more = {}) =>
    call('browser', { action, ref, text: text.trim(), submit: text.endsWith('\n'), ...more })
  // The whole errand is one script. If an earlier step were asked about, its card would hold up
  // the run, and the message awaited below would never appear.
  await say(
    page,
    call('browser', { action: 'open', url: `${web.origin}/${name}` }),
    ...before.map(one => step(one)),
    step(last, { does, message: `Last step: ${name}` }),
    step(last),
    `#say Done: ${name}.`,
  )
  const card = page.locator('.approve')
  // The message holds the name of the site, so a card left from another errand can't be mistaken
  // for this one.
  await card.getByText(`The model says: Last step: ${name}`).waitFor()
  expect(await card.locator('.approve-head').innerText()).toMatch(headlines[does])
  // Denied, so the step isn't taken and the script can try it again without a message.
  await card.locator('.approve-deny').click()
  // The second card goes by the page alone and may judge differently: the bank's transfer is a
  // payment when declared, but otherwise something submitted or sent. The taxi and the bet have no
  // second card.
  if (untold) {
    await card.filter({ hasNotText: 'The model says' }).waitFor()
    expect(await card.locator('.approve-head').innerText()).toMatch(headlines[untold])
    await card.locator('.approve-deny').click()
  }
  // Reached only when no question is left open, so an unexpected card for the taxi or the bet
  // would fail here.
  await answerEndsWith(page, `Done: ${name}.`)
})
