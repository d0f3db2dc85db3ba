/*
 * Redraws one block at chosen times with a single history and checks which characters are still
 * wrapped, and how far each has come in its fade.
 */
import { expect, test } from 'vitest'
import { fadeInNewText, newInkHistory, removeInk } from './ink'

test('new characters go on with their own fade, however often the block is drawn', () => {
  const block = document.createElement('div')
  const history = newInkHistory()
  const draw = (html: string, now: number) => {
    removeInk(block)
    block.innerHTML = html
    fadeInNewText(block, history, now)
    return [...block.querySelectorAll<HTMLElement>('.ink')].map(span => [span.textContent, span.style.animationDelay])
  }
  expect(draw('<p>one</p>', 0)).toEqual([['one', '0ms']])
  expect(draw('<p>one <b>two</b></p>', 200)).toEqual([
    ['one', '-200ms'],
    [' ', '0ms'],
    ['two', '0ms'],
  ])
  // At 500 the first three characters are 500 ms old, past the 460 ms of a fade, so they lose
  // their span.
  expect(draw('<p>one <b>two</b></p>', 500)).toEqual([
    [' ', '-300ms'],
    ['two', '-300ms'],
  ])
  expect(draw('<p>on</p>', 600)).toEqual([]) // something was taken back: nothing is new
  removeInk(block)
  expect(block.innerHTML).toBe('<p>on</p>')
})
