/*
 * Checks the cards of slide decks from the outside: what their heading line reads in each state,
 * how a show is leafed through by keys, and which notes a deck's warnings turn into. The bridge is
 * replaced by a fake before each test and the page is cleared after it. The deck in the middle
 * test is a real zip built in memory, so the spoken text goes the whole way from fetched bytes to
 * the status element.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { strToU8, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ToolPart } from '../../../shared/chat/conversation'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { fakeBridge } from '../../../tests/fake-bridge'
import { call, line, showCall } from '../card.fixture'
import { deckNotes } from './deck-notes'

beforeEach(() => void fakeBridge())
afterEach(cleanup)

const slides = (meta: Partial<SlidesToolMeta>): SlidesToolMeta => ({ kind: 'slides', title: 'Talk', ...meta })
/**
 * One of four steps done, which the first row below expects to read as 25%.
 */
const progress = { stage: 'x', done: 1, total: 4 }

test.each<[ToolPart, string[]]>([
  [
    call('make_slides', {}, { status: 'running', meta: slides({ from: 'd1', progress }) }),
    ['正在修改幻灯片', 'Talk', '25%'],
  ],
  [call('make_slides', {}, { meta: slides({ id: 'd1', slides: 9 }) }), ['制作幻灯片', 'd19 页', '']],
  [call('make_slides', {}, { status: 'error', meta: slides({ error: 'x' }) }), ['制作幻灯片', 'Talk', '失败']],
])('%o reads %j', (part, expected) => {
  showCall(part)
  expect(line()).toEqual(expected)
})

/**
 * The least XML that holds one paragraph with one run of text.
 */
const slideXml = (text: string) => strToU8(`<p:sld><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:sld>`)

// The empty second preview gets no thumbnail, so three slides can be shown: 1, 3 and 4 of the
// deck.
test('a deck is leafed through by its keys, is read out, and its card stays at the slide last shown', async () => {
  const previews = ['a', '', 'b', 'c']
  const deck = zipSync(
    Object.fromEntries(['A', 'B', 'C', 'D'].map((text, i) => [`ppt/slides/slide${i + 1}.xml`, slideXml(text)])),
  )
  // A response can be read only once, so each fetch gets a new one.
  vi.stubGlobal('fetch', async () => new Response(deck))
  showCall(call('make_slides', {}, { meta: slides({ src: 'a.pptx', previews, changed: [2] }) }))
  const thumbs = () => [...document.querySelectorAll('.deck-thumb')].map(({ className }) => className.includes('on'))
  // Only texts with " / " are counters; other numbers on the page share the class.
  const counts = () =>
    [...document.querySelectorAll('.num')].map(({ textContent }) => textContent).filter(text => / \/ /.test(text))
  expect(thumbs()).toEqual([true, false, false])
  fireEvent.click(screen.getByRole('button', { name: '放映' }))
  const press = (key: string, target: Element = document.body) => act(() => fireEvent.keyDown(target, { key }))
  // End goes to 3 / 3, Enter has nowhere further to go, and ArrowLeft steps back to 2 / 3.
  for (const key of ['End', 'Enter', 'ArrowLeft']) press(key)
  expect(counts()).toEqual(['2 / 3', '2 / 3'])
  // The second slide shown is number 3 of the deck, so its own text C is read out. It is awaited
  // because the deck is fetched and read asynchronously.
  await vi.waitFor(() => expect(screen.getByRole('status').textContent).toBe('第 3 页C'))
  // Enter on a focused button belongs to that button and must not turn the page. After closing,
  // End must not move the card either.
  press('Enter', screen.getByRole('button', { name: '关闭' }))
  fireEvent.click(screen.getByRole('button', { name: '关闭' }))
  press('End')
  expect(thumbs()).toEqual([false, true, false])
})

// Slide 3 is both too long and mostly empty, and is named only among the crowded ones. The warning
// about the theme has no slide number and drops out. Slide 5 was left out, while 6 kept its former
// content, so they get separate notes.
test('each kind of trouble names its slides once and in order', () => {
  const warnings = [
    'slide 9: too long',
    'slide 3: too long',
    'slide 3: the box is mostly empty',
    'slide 7: the box is mostly empty',
    'slide 4: the drawing could not be drawn',
    'The theme is new',
  ]
  const left = [
    { n: 5, at: 5, why: '' },
    { n: 6, at: 6, kept: true, why: '' },
  ]
  const numbers = deckNotes(slides({ warnings, left })).map(note => /第 ([\d、]+) 页/.exec(note)?.[1])
  expect(numbers).toEqual(['3、9', '4', '7', '5', '6'])
})
