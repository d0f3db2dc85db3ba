/*
 * Renders figure cards from made-up calls and reads what they show: the texts of the step's line,
 * the bar below a picture and the effect of its buttons. Each test installs the fake bridge before
 * it shows a card, and the bridge also records the calls that a click causes. The cleanup after
 * each test keeps one card from being found by the next.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ToolPart } from '../../../shared/chat/conversation'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState } from '../../state'
import { call, line, showCall } from '../card.fixture'

afterEach(cleanup)

const pdf = (more: object) => ({ kind: 'pdf', file: 'a.pdf', ...more })
const figure = { id: 'i1', src: 'a', name: '', w: 1, h: 1, page: 3, label: 'Fig. 1', box: [0, 0, 1, 1] }

// The second text is the detail, with the id run together with it: "i2" and the page. The first
// row has no result, so its box alone makes it a cut; the last shows that the name is trimmed.
test.each<[ToolPart, string[]]>([
  [call('pdf_page', { page: 4, box: [0, 0, 1, 1] }, { status: 'running' }), ['正在从 PDF 截取', '第 4 页', '']],
  [call('pdf_page', {}, { meta: pdf({ op: 'cut', id: 'i2', page: 4 }) }), ['从 PDF 截取', 'i2第 4 页', '']],
  [call('pdf_figures', {}, { meta: pdf({ op: 'figures', figures: [figure] }) }), ['从 PDF 截图', 'a.pdf · 1 张图', '']],
  [call('pdf_figures', {}, { meta: pdf({ op: 'figures' }) }), ['从 PDF 截图', 'a.pdf · 没找到图', '']],
  [call('draw_figure', { name: ' Errors ' }, { status: 'error' }), ['绘制示意图', 'Errors', '失败']],
])('%o reads %j', (part, expected) => {
  fakeBridge()
  showCall(part)
  expect(line()).toEqual(expected)
})

test('a page is seen large, and saved under the name of its file', async () => {
  const main = fakeBridge({ saveAs: () => true })
  showCall(call('pdf_page', { page: 4 }, { meta: pdf({ op: 'page', src: 'zivel-file://att/p.jpg' }) }))
  // The result holds neither page nor page count: the 4 comes from the arguments, and the total
  // stays a question mark.
  expect(document.querySelector('.result-bar')?.textContent).toBe('第 4 页 / 共 ? 页')
  fireEvent.click(screen.getByRole('button', { name: '查看大图' }))
  expect(getStoreState().viewer).toBe('zivel-file://att/p.jpg')
  // Awaiting act lets the promises started by the click settle before the recorded calls are read.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: '另存为' })))
  expect(main.callsOf('saveAs')).toEqual([['zivel-file://att/p.jpg', 'a.pdf-p4.jpg']])
})

// The first row fills two languages, and the result's own choice must win over svg, which comes
// first in the card's order. In the second, only the result holds the code.
test.each([
  [{ svg: '<svg/>', mermaid: 'graph TD' }, {}],
  [{ from: 'i1', edits: [] }, { args: { mermaid: 'graph TD' } }],
])('the code of a drawing can be copied, in the language that was drawn: %j', async (args, more) => {
  fakeBridge()
  const copy = vi.spyOn(navigator.clipboard, 'writeText')
  showCall(call('draw_figure', args, { meta: { kind: 'draw', lang: 'mermaid', src: 'a', ...more } }))
  await act(async () => fireEvent.click(screen.getByRole('button', { name: '代码' })))
  expect(copy).toHaveBeenCalledWith('graph TD')
})
