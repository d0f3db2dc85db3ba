import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ToolPart } from '../../../shared/conversation'
import type { ApprovalRequest } from '../../../shared/tool'
import { fakeBridge } from '../../../tests/fake-bridge'

fakeBridge()
const { ApprovalCard } = await import('./ApprovalCard')
afterEach(cleanup)

const command: ApprovalRequest = { risk: 'command', title: '', detail: 'make test', cwd: '/work' }
const waiting = (id: string, approval: ApprovalRequest = command): ToolPart => ({
  type: 'tool',
  id,
  name: 'run_command',
  args: '{}',
  status: 'waiting',
  startedAt: 0,
  approval,
})

const enter = () => act(() => fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Enter' }))

test('Enter answers the lowest card once, and nothing while the user is elsewhere', () => {
  const first = vi.fn()
  const second = vi.fn()
  render(
    <>
      <textarea data-testid="composer" />
      <ApprovalCard part={waiting('a')} onAnswer={first} />
      <ApprovalCard part={waiting('b')} onAnswer={second} />
    </>,
  )
  screen.getByTestId('composer').focus()
  enter()
  expect(second).not.toHaveBeenCalled()
  screen.getByTestId('composer').blur()
  const popover = document.body.appendChild(document.createElement('div'))
  popover.className = 'popover'
  enter()
  expect(second).not.toHaveBeenCalled()
  popover.remove()
  enter()
  enter()
  expect(second.mock.calls).toEqual([['allow']])
  expect(first).not.toHaveBeenCalled()
})

test('a payment can only be allowed once at a time, an empty call shows no arguments', () => {
  const pay: ApprovalRequest = { risk: 'browser', title: 'Buy', site: 'a.b', pay: true, once: true }
  const { container, rerender } = render(<ApprovalCard part={waiting('a', pay)} />)
  expect(screen.queryAllByRole('button').map(button => button.textContent)).toEqual(['允许Enter', '拒绝'])
  const call: ApprovalRequest = { risk: 'mcp', title: 'Call', server: 'Files', detail: '{}' }
  rerender(<ApprovalCard part={waiting('a', call)} />)
  expect(container.querySelector('pre')).toBeNull()
})
