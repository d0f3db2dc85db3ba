import { expect, test, vi } from 'vitest'
import { keepToFirstPress } from './one-press'

test('the second click of a double click counts only on what the first one hit, and never closes what that has opened', () => {
  document.body.innerHTML = `
    <button id="next"><i id="one"></i><i id="two"></i></button>
    <button id="other"></button>
    <button id="stop">Stop</button>
    <button id="opens" aria-expanded="false"></button>
    <label id="label"><input id="box" type="checkbox"></label>
    <p id="text"></p>`
  const heard = vi.fn()
  document.body.addEventListener('click', ({ target }) => heard((target as Element).id))
  document.getElementById('stop')?.addEventListener('click', event => ((event.target as Element).textContent = 'Retry'))
  keepToFirstPress()
  const clicks = (...ids: string[]) => {
    heard.mockClear()
    for (const [i, id] of ids.entries()) {
      const click = new MouseEvent('click', { detail: i + 1, bubbles: true, cancelable: true })
      document.getElementById(id)?.dispatchEvent(click)
    }
    return heard.mock.calls.flat()
  }
  expect(clicks('one', 'two', 'next')).toEqual(['one', 'two', 'next'])
  expect(clicks('next', 'other', 'next')).toEqual(['next', 'next'])
  expect(clicks('text', 'other')).toEqual(['text'])
  const press = new MouseEvent('mousedown', { detail: 2, bubbles: true, cancelable: true })
  document.getElementById('other')?.dispatchEvent(press)
  expect(press.defaultPrevented).toBe(true) // or it would get the keyboard
  expect(clicks('stop', 'stop')).toEqual(['stop'])
  expect(clicks('opens', 'opens')).toEqual(['opens'])
  expect(clicks('label', 'box', 'label')).toEqual(expect.arrayContaining(['label', 'box']))
})
