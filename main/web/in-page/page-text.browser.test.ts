/*
 * Runs the reader script in a real headless desktop and compares the text it makes of small pages.
 * One hidden page serves all tests: `textOf` replaces its whole content and then reads it, so
 * nothing may be expected to remain from the test before. The first table fixes the exact text for
 * lists, tables, code and hidden parts. Later tests mostly look for marker words, as they are
 * about which blocks belong to the article.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, startDesktop } from '../../../desktop/headless.fixture'
import type { HiddenPage } from '../../../desktop/index'
import { pageTextScript } from '../page-scripts'
import type { PageText } from './page-text'

let desktop: Desktop
let page: HiddenPage

beforeAll(async () => {
  desktop = await startDesktop()
  // A fixed window, because the search for the article compares the places and widths of boxes as
  // they are drawn.
  const size = { width: 1280, height: 900 }
  page = await desktop.platform.hidden.open({ kind: 'reader', profile: { name: 'reader', proxy: 'app' }, size })
})
afterAll(() => desktop.stop())

async function textOf(html: string): Promise<string> {
  // `JSON.stringify` turns the markup into a string literal, so quotes and line breaks in it can't
  // end the script early.
  await page.run(`document.documentElement.innerHTML = ${JSON.stringify(html)}`)
  return ((await page.run(pageTextScript, { isolated: true })) as PageText).text
}

/**
 * 97 letters with two marks. A paragraph of "First." and two of these scores 202 + 5 * 10 = 252 in
 * `scoreBlocks`, which is below `leastScore`, so a block needs at least two such paragraphs to be
 * found by its prose.
 */
const words = 'The lamp was lit every evening at dusk, and the keeper wrote down each ship that passed the cape. '
const paragraph = (start: string) => `<p>${start} ${words}${words}</p>`
const parts = paragraph('First.') + paragraph('Second.') + paragraph('Third.')

// These samples are too short to score as prose, so `findArticle` falls back on the `article`
// element, and each needs one. In the sample with merged cells, `colspan` leaves an empty cell
// beside its text, while `rowspan` repeats the text in each row it covers, with 0 reaching down to
// the last.
test.each([
  [
    'lists keep their numbers and a sign of their depth',
    '<article><ol><li>One</li><li>Two<ul><li>Deep</li></ul></li></ol><ul><li>End</li></ul></article>',
    '1. One\n2. Two\n - Deep\n- End',
  ],
  [
    'items and headings stand on the line of their sign, though they are paragraphs',
    '<article><h2><div>Rules</div></h2><ul><li><p>One</p></li><li> <div><p>Two</p></div><ul><li><p>Deep</p></li></ul></li><li></li><li><ul><li>Last</li></ul></li></ul></article>',
    '## Rules\n\n- One\n\n- Two\n\n - Deep\n\n-\n-\n - Last',
  ],
  [
    'tables have a line under their head, and no bars of their own',
    '<article><table><tr><th>City</th><th>People</th></tr><tr><td>Oslo | Norway</td><td>717,710</td></tr></table></article>',
    '| City | People |\n| --- | --- |\n| Oslo / Norway | 717,710 |',
  ],
  [
    'cells that are merged leave the others in their columns',
    '<article><table><tr><th>Day</th><th colspan="2">Price</th><th>Room</th></tr><tr><td rowspan="2">Monday</td><td>8 €</td><td>9 €</td><td rowspan="0">A</td></tr><tr><td>5 €</td><td>6 €</td></tr></table></article>',
    '| Day | Price |  | Room |\n| --- | --- | --- | --- |\n| Monday | 8 € | 9 € | A |\n| Monday | 5 € | 6 € | A |',
  ],
  [
    'an old price is no new one',
    '<article><p>Now <del> 12 € </del> 9 €</p><div style="text-decoration: line-through">Sold</div><table><tr><td><s>8 €</s> 7 €</td></tr></table></article>',
    'Now ~~12 €~~ 9 €\n\n~~Sold~~\n\n| ~~8 €~~ 7 € |',
  ],
  [
    'code keeps its blanks',
    '<article><p>Try:</p><pre>  if x:\n      go()\n\n\n\n  stop()\n</pre><p>Done</p></article>',
    'Try:\n\n```\n  if x:\n      go()\n\n\n\n  stop()\n```\n\nDone',
  ],
  [
    'quotes, breaks and pictures',
    '<article><blockquote><p>So it was</p><pre>if it\n  is</pre></blockquote>A<br>B <img alt="Map of Oslo"><img alt="img"><hr>C</article>',
    '> So it was\n\n> ```\n> if it\n>   is\n> ```\n\nA\nB [image: Map of Oslo]\n\nC',
  ],
  [
    'what nobody sees is left out, what will fade in is not',
    `<article>Seen<div style="display: none">Gone</div><div style="visibility: hidden">Gone</div>
      <div style="opacity: 0">Soon</div><div style="opacity: 0; position: absolute">Gone</div>
      <div style="display: contents"><p>Inside</p></div></article>`,
    'Seen\nSoon\n\nInside',
  ],
  [
    'what is folded away is read, a menu that drops down is not',
    `<article><details name="faq"><summary>Who?</summary><p>The keeper.</p></details>
      <details name="faq"><summary>When?</summary>At dusk.</details>
      <details><summary>Version</summary><ul style="position: absolute"><li>1.0</li></ul></details></article>`,
    'Who?\n\nThe keeper.\n\nWhen?\nAt dusk.\nVersion',
  ],
])('%s', async (_, html, text) => {
  expect(await textOf(html)).toBe(text)
})

test('the article is found among everything else, with the headline before it', async () => {
  // What must go is told in different ways: header and footer by their elements, the share box and
  // the related posts by class, the comments by an id that no heading explains.
  const text = await textOf(`<header><h1>Site</h1></header><div class="page"><div class="top"><h1>The cape</h1></div>
    <div class="text">${parts}<div class="share">Share this</div></div>
    <div class="related-posts"><p>${words}</p></div><div id="comments">${paragraph('Comment.')}</div></div>
    <footer>${words}</footer>`)
  expect(text).toMatch(/^# The cape\n\nFirst\. /)
  expect(text.match(/First|Second|Third|Share|Comment|Site/g)).toEqual(['First', 'Second', 'Third'])
  // The related posts and the footer hold the same sentence without a marker word, so only the
  // count would give them away: three paragraphs with two sentences each make six, and thus seven
  // pieces.
  expect(text.split('The lamp')).toHaveLength(7)
})

test('a question and its answers are read together', async () => {
  const post = (start: string) =>
    `<div class="post"><div class="layout"><div class="cell"><div class="body">${paragraph(start)}${paragraph('More.')}</div></div></div></div>`
  // A paragraph's score climbs three blocks, here no further than "layout", so no block around the
  // whole thread has a score. The article has to grow from one post to the others, and the answers
  // stand one level deeper than the question.
  const text = await textOf(`<div class="menu"><a href="/">Start</a></div><div id="thread">${post('Question.')}
    <div id="answers">${post('One.')}${post('Two.')}${post('Three.')}</div></div>`)
  expect(text.match(/Question|One|Two|Three|Start/g)).toEqual(['Question', 'One', 'Two', 'Three'])
  // Four posts with two paragraphs of two sentences make 16, and thus 17 pieces.
  expect(text.split('The lamp')).toHaveLength(17)
})

test('text between line breaks is an article too', async () => {
  // There is no paragraph element here. The `div` has no other block in it, so it matches
  // `plainBlocks` and is scored itself.
  const text = await textOf(
    `<center><a href="/">Start</a></center><h1>Lamps</h1><div>${`${words}<br><br>`.repeat(5)}</div>`,
  )
  expect(text).toMatch(/^# Lamps\n\nThe lamp/)
})

test('a page without an article gives all that it shows', async () => {
  // "login" is a junk name, so without a fallback nothing would be left. What comes back is the
  // text as drawn, which is why the heading has no sign before it.
  expect(await textOf('<div class="login"><h2>Log in</h2><p>Members only.</p></div>')).toBe('Log in\n\nMembers only.')
  const text = await textOf('<div id="host"></div>')
  expect(text).toBe('')
  // `textOf` would replace the page, so the shadow root is filled by hand and the script is run
  // again on the same page. `host` is the element's id, which browsers offer as a global name.
  await page.run(`host.attachShadow({ mode: 'open' }).innerHTML = ${JSON.stringify(`<h1>Built</h1><p>${words}</p>`)}`)
  expect(((await page.run(pageTextScript, { isolated: true })) as PageText).text).toMatch(/^# Built\n\nThe lamp/)
})

/**
 * Four blocks around the text, one more than a score climbs, so pieces wrapped this way never add
 * up in a common block.
 */
const wrapped = (html: string) => `<div class="row"><div><div><div>${html}</div></div></div></div>`
/**
 * Each item is all link: 39 letters less 1.5 * 39 leave a score of 0. While the article grows, the
 * whole list weighs 8 * 39 * -0.5 = -156 and so holds it back.
 */
const links = `<ul>${'<li><a href="https://example.com/other">Other news from the coast and its lamps</a></li>'.repeat(8)}</ul>`
/**
 * Built like `card` below, as a linked picture and linked words with one address. Yet a text under
 * a speaker has to be kept, and one under a card left out.
 */
const speaker = '<a href="/anna"><img width="40" height="40" alt=""></a><a href="/anna">Anna</a>'
const card = '<a href="/next"><img alt=""></a><a href="/next">Other news from the coast</a>'
/**
 * The heading is all link. Among its equals such an entry is part of the text, but beside an
 * article whose own heading leads nowhere it is a teaser.
 */
const entry = (start: string) =>
  `<article><h2><a href="/${start}">${start} of the lamps</a></h2><p>${words}${words}</p></article>`
/**
 * With "sharing-with-others" the id holds a junk name, but its three words all stand in the
 * heading, which saves the section. "comments" is a single word with no others of its kind around
 * it, so it stays junk.
 */
const section = (id: string, heading: string, html: string) =>
  `<section id="${id}"><h2>${heading}</h2>${html}</section>`

test.each([
  [
    'a body in unequal blocks that are wrapped apart',
    `<div>${links}</div>${wrapped(paragraph('Opening.'))}${wrapped(parts + parts + parts)}${wrapped(paragraph('Closing.'))}<div>${links}</div>`,
    ['Opening', 'Closing'],
  ],
  [
    'a section whose id comes from its heading',
    `<div>${section('setup', 'Setup', parts)}${section('sharing-with-others', 'Sharing with others', paragraph('Closing.'))}
      <div id="comments"><h2>Comments</h2>${paragraph('Other.')}</div></div>`,
    ['Closing'],
  ],
  [
    'an article beside a gallery that has more text',
    `<article>${paragraph('Opening.')}${paragraph('Closing.')}</article>
      <div>${`<div class="shot"><a href="/next"><img width="300" height="200" alt=""></a><p><a href="/next">Other</a> ${words}</p></div>`.repeat(12)}</div>`,
    ['Opening', 'Closing'],
  ],
  [
    'answers of any length below a question',
    `<div class="question">${paragraph('Opening.')}${parts}</div>
      <div>${[words, words, words, 'Closing.'].map(text => `<div class="answer">${speaker}<p>${text}</p></div>`).join('')}</div>`,
    ['Opening', 'Closing'],
  ],
  [
    'one-line answers beside portraits, built like the long question above them',
    `<h1>Lamps</h1>${[paragraph('Opening.') + parts, 'Yes.', 'No.', 'Closing.'].map(text => `<div class="post">${speaker}<p>${text}</p></div>`).join('')}`,
    ['Opening', 'Closing'],
  ],
  [
    'a list of entries in columns',
    `<main style="display: grid; grid-template-columns: 1fr 1fr">
      ${['Opening', 'Second', 'Third', 'Closing'].map(start => `<div class="cell">${entry(start)}</div>`).join('')}</main>`,
    ['Opening', 'Closing'],
  ],
  [
    'short news above teasers',
    `<main><article><h1>Opening</h1><p>${words}${words}Closing.</p></article>${entry('Other').repeat(4)}</main>`,
    ['Opening', 'Closing'],
  ],
  [
    'an article above cards whose title is no heading',
    `<div class="text">${paragraph('Opening.')}${parts}${paragraph('Closing.')}</div>
      <div>${`<div class="card">${card}<p>${words}${words}</p></div>`.repeat(4)}</div>`,
    ['Opening', 'Closing'],
  ],
])('all of the text and nothing else: %s', async (_, html, found) => {
  // The set keeps each marker once, in the order of the page. A missing "Opening" or "Closing"
  // means that the article stopped too early on that side, and "Other" that it took in too much.
  expect([...new Set((await textOf(html)).match(/Opening|Closing|Other/g))]).toEqual(found)
})
