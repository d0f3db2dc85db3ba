/*
 * Runs the form controls in a rendered DOM and sends them keys as a user would, then checks where
 * the focus went and what onChange was told.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { SegmentedControl } from './SegmentedControl'
import { Select } from './Select'

// Without this, getByRole in a later test would also find the buttons of an earlier one and throw
// on more than one match.
afterEach(cleanup)

/**
 * Looks up the focused element at each press, so a key goes wherever the previous one moved the
 * focus.
 */
const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })
const options = ['one', 'two', 'three'].map(value => ({ value, label: value.toUpperCase() }))

test('a select is used with the keyboard alone', () => {
  const onChange = vi.fn()
  render(<Select value="two" options={options} onChange={onChange} />)
  screen.getByText('TWO').closest('button')?.focus()
  press('ArrowDown')
  expect(document.activeElement?.getAttribute('aria-checked')).toBe('true')
  // Two steps from TWO: first to THREE, then past the end to ONE.
  press('ArrowDown')
  press('ArrowDown')
  fireEvent.click(document.activeElement as Element)
  expect(onChange).toHaveBeenCalledWith('one') // around at the end
  expect(document.activeElement?.className).toBe('select')
})

test('a select without a valid value asks for one', () => {
  render(<Select value="four" options={options} onChange={vi.fn()} />)
  expect(screen.getByRole('button').textContent).toBe('请选择')
})

test('arrow keys choose among segments', () => {
  const onChange = vi.fn()
  render(<SegmentedControl value="one" options={options} onChange={onChange} />)
  screen.getByText('ONE').focus()
  press('ArrowLeft')
  expect(onChange).toHaveBeenCalledWith('three')
  press('Home')
  expect(onChange).toHaveBeenLastCalledWith('one')
})
