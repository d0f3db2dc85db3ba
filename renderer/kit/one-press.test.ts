/*
 * Plays clicks, presses and held keys as synthetic events and looks at which of them still reach
 * the page. `detail` carries the click count, which a real browser would supply. The remembered
 * press lives on from one call to the next, so each sequence starts with a 1 to set it anew.
 */
import { expect, test, vi } from 'vitest'
import { keepToFirstPress } from './one-press'

// Once is enough: the listeners sit on the window and outlive each new `innerHTML`.
keepToFirstPress()

test('the second click of a double click counts only on what the first one hit, and never takes that one back', () => {
  document.body.innerHTML = `
    <button id="next"><i id="one"></i><i id="two"></i></button>
    <button id="other"></button>
    <button id="stop">Stop</button>
    <button id="opens" aria-expanded="false"></button>
    <button id="switch" role="switch"></button>
    <label id="label"><input id="box" type="checkbox"></label>
    <p id="text"></p>`
  const heard = vi.fn()
  document.body.addEventListener('click', ({ target }) => heard((target as Element).id))
  // The window hears the click first, so "Stop" is remembered before this turns it into "Retry".
  document.getElementById('stop')?.addEventListener('click', event => ((event.target as Element).textContent = 'Retry'))
  const clicks = (...ids: string[]) => {
    heard.mockClear()
    for (const [i, id] of ids.entries()) {
      const click = new MouseEvent('click', { detail: i + 1, bubbles: true, cancelable: true })
      document.getElementById(id)?.dispatchEvent(click)
    }
    return heard.mock.calls.flat()
  }
  expect(clicks('one', 'two', 'next')).toEqual(['one', 'two', 'next'])
  // The refused click on `other` doesn't replace what is remembered, so the third on `next` still
  // counts.
  expect(clicks('next', 'other', 'next')).toEqual(['next', 'next'])
  expect(clicks('text', 'other')).toEqual(['text'])
  // The paragraph is still the remembered target here, so a second press on `other` is refused.
  const press = new MouseEvent('mousedown', { detail: 2, bubbles: true, cancelable: true })
  document.getElementById('other')?.dispatchEvent(press)
  expect(press.defaultPrevented).toBe(true) // or it would get the keyboard
  expect(clicks('stop', 'stop')).toEqual(['stop'])
  expect(clicks('opens', 'opens')).toEqual(['opens'])
  expect(clicks('switch', 'switch')).toEqual(['switch'])
  expect(clicks('label', 'box', 'label')).toEqual(expect.arrayContaining(['label', 'box']))
})

test('neither a second press nor a held key begins anything on what has come under the pointer, or got the keyboard', () => {
  document.body.innerHTML = '<button id="edit"></button><canvas id="picture"></canvas><textarea id="text"></textarea>'
  const drawn = vi.fn()
  const find = (id: string) => document.getElementById(id) as HTMLElement
  find('picture').addEventListener('pointerdown', drawn)
  const press = (id: string, clientX: number, detail: number) => {
    const at = { clientX, bubbles: true, cancelable: true }
    find(id).dispatchEvent(new PointerEvent('pointerdown', at))
    find(id).dispatchEvent(new MouseEvent('mousedown', { ...at, detail }))
  }
  press('edit', 0, 1)
  // One pixel further and at once makes it a double click, but the canvas isn't the button pressed
  // first.
  press('picture', 1, 2)
  expect(drawn).not.toHaveBeenCalled()
  // 39 pixels away is a new press, however soon it comes.
  press('picture', 40, 1) // somebody quick
  press('picture', 40, 2)
  expect(drawn).toHaveBeenCalledTimes(2)

  const isLetThrough = (id: string, repeat: boolean) =>
    find(id).dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', repeat, bubbles: true, cancelable: true }))
  // Enter held in a textarea goes on making new lines.
  expect([isLetThrough('edit', false), isLetThrough('edit', true), isLetThrough('text', true)]).toEqual([
    true,
    false,
    true,
  ])
})
