/*
 * Tests the preview panel by what a user would see. A test sets what the fake bridge answers,
 * opens the panel with a target and waits for a text or a frame. The files are read from the
 * tests' folder or made in memory, some of them just large enough to pass a limit. Only the last
 * test calls the column functions directly.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Attachment } from '../../shared/chat/conversation'
import { endlessWorkbook, oddDocument, oddWorkbook, sharedCell } from '../../tests/documents/office-files'
import { fakeBridge } from '../../tests/fake-bridge'
import { columnName } from '../documents'
import { getStoreState, type PreviewTarget } from '../state'
import { FilePreviewPanel } from './FilePreviewPanel'
import { columnWidths, placesOf, visibleSpan } from './sheet-columns'

/**
 * Stands in for the main process: `answers` holds what each call returns, and `callsOf` lists the
 * arguments that it got.
 */
const main = fakeBridge()

beforeEach(() => {
  // Idle work runs on timers here. Both functions are replaced together, because an id from
  // `setTimeout` can only be cancelled by `clearTimeout`.
  vi.stubGlobal('requestIdleCallback', setTimeout)
  vi.stubGlobal('cancelIdleCallback', clearTimeout)
})
// `screen` searches the whole page, and would otherwise find the panels of earlier tests.
afterEach(cleanup)

/**
 * Hides the global `document` in this module. The path starts from this folder, so it doesn't
 * matter where the tests are started.
 */
const document = (name: string) =>
  new Uint8Array(readFileSync(join(import.meta.dirname, '../../tests/documents', name)))
const text = (content: string) => new TextEncoder().encode(content)
const open = (src: PreviewTarget) => render(<FilePreviewPanel src={src} />)
const file = (name: string): PreviewTarget => ({ path: `/desk/${name}`, name })

/**
 * The second cell has a line break and doubled quotes inside its quotes. Counting plain lines
 * would give 5000 rows instead of 2500.
 */
const table = Array.from({ length: 2500 }, (_, i) => `row ${i + 1},"a\n""b"""`).join('\n')
/**
 * Far more than the 400,000 characters that the hint for long texts speaks of.
 */
const long = 'x'.repeat(3_000_000)
const cantShow = '文件暂时无法在这里预览'

// Each entry has a file's name, its bytes and a text that must appear. Some names come twice, to
// look for a second text or to try damaged bytes; the `%#` in the title is the entry's index and
// tells them apart. The workbook with 2001 rows is just one over the limit.
test.each<[string, Uint8Array, string | RegExp]>([
  ['notes.MD', text('# Plan'), '排版'],
  ['notes.ipynb', text('{"cells":[{"source":["Some ","words"]}]}'), 'Some words'],
  ['broken.ipynb', text('{"cells":'), '{"cells":'],
  ['Makefile', text('all: build'), /^all:/],
  ['server.log', text(long), /^x+$/],
  ['server.log', text(long), /^只显示前 40 万字/],
  ['notes.md', text(long), /^只显示前 40 万字/],
  ['settings.ini', new Uint8Array(Buffer.from('\ufeffwide letters', 'utf16le')), 'wide letters'],
  ['one-line.txt', text('湖'.repeat(600_000)), /^湖+$/],
  ['constructor', text('few words'), 'few words'],
  ['server.dump', text(long), `DUMP ${cantShow}`],
  ['small.dump', text('few words'), 'few words'],
  ['small.bin', new Uint8Array(1000), `BIN ${cantShow}`],
  ['film.avi', new Uint8Array(1000), `AVI ${cantShow}`],
  ['table.csv', text(table), '只显示前 2000 行，共 2500 行'],
  ['table.tsv', text('a,b\tc'), 'a,b'],
  ['table.csv', new Uint8Array(1000), '这个表格无法预览'],
  ['budget.xlsx', document('budget.xlsx'), 'Second'],
  ['budget.xlsx', text('no workbook'), '这个表格无法预览'],
  ['long.xlsx', oddWorkbook('a', `<x:row>${sharedCell}</x:row>`.repeat(2001)), '只显示前 2000 行，共 2001 行'],
  ['drawn.xlsx', oddWorkbook('a', `<x:row>${sharedCell}</x:row>`), '这里不显示图表'],
  ['endless.xlsx', endlessWorkbook(), /文字太多/],
  ['report.docx', document('report.docx'), '第二点 Second'],
  ['long.docx', oddDocument('x'.repeat(9_000_000)), /^文档太长，只显示前面的部分/],
  ['report.docx', text('no document'), '文件已损坏'],
  ['talk.pptx', document('talk.pptx'), '标题 Title 2'],
  ['talk.pptx', document('talk.pptx'), /备注 2/],
  ['talk.pptx', text('no slides'), '这个演示文稿没有可预览的文字'],
])('%s shows %#', async (name, bytes, seen) => {
  main.answers.readFile = () => bytes
  open(file(name))
  // Several matches are fine here, where `findByText` would fail on more than one.
  expect((await screen.findAllByText(seen)).length).toBeGreaterThan(0)
})

test('a letter for Word and a web page are shown as pages that greet no other server, and as their source', async () => {
  const shown: string[] = []
  Object.assign(main.answers, {
    readFile: () =>
      text(
        '<link rel=preconnect href="https://a.org"><p>Dear Ada<a href="https://b.org">b</a><a href="c.html">c</a><svg><a xlink:href="https://d.org">d',
      ),
    // `push` returns the new length, which is truthy, so the HTML is kept and the address is still
    // the answer.
    showPage: (html: string) => shown.push(html) && 'zivel-preview://site/a.doc',
  })
  open(file('letter.doc'))
  // `getByTitle` throws until the frame is there, so `shown[0]` is set by the time it is read
  // below.
  await waitFor(() => expect(screen.getByTitle('预览').getAttribute('sandbox')).not.toContain('scripts'))
  expect(shown[0]).not.toContain('preconnect')
  // The dots match the slashes without escapes. Links to the web, also within SVG, get a new
  // window, while the link to a neighbouring page leads nowhere.
  expect(shown[0]).toMatch(
    /<p>Dear Ada<a href="https:..b.org" target="_blank">b<.a><a href="#">c<.a><svg><a xlink:href="https:..d.org" target="_blank">d/,
  )
  fireEvent.click(screen.getByText('源码'))
  // The source is the file's own text, so it still has the link that the page lost.
  expect(await screen.findByText(/preconnect/)).toBeTruthy()
})

// 60,000 elements inside one another give the note. The second page has 3000 rows without end tags
// and as many "<b;" in a script; HTML closes the former itself and reads the latter as text, so
// neither is deep nesting.
test('a page that a browser would read for minutes is shown as its source only, others with all their rows', async () => {
  const rows = '<tr><td>x'.repeat(3000)
  const script = `<script>${'a<b;'.repeat(3000)}</script>`
  Object.assign(main.answers, {
    readFile: () => text(`${'<div>'.repeat(60_000)}hi`),
    showPage: () => 'zivel-preview://a',
  })
  open(file('deep.html'))
  expect(await screen.findByText('页面太复杂，画不出来')).toBeTruthy()
  main.answers.readFile = () => text(`${script}<table>${rows}</table>`)
  open(file('long.html'))
  // The first panel is still on the page, and `findByTitle` fails on two matches, so this also
  // proves that the deep page has no frame.
  expect(await screen.findByTitle('预览')).toBeTruthy()
})

test('a file that nobody can show opens in the program that the system has for it', async () => {
  Object.assign(main.answers, { readFile: () => new Uint8Array(10), openFile: () => false })
  open(file('a.bin'))
  fireEvent.click(await screen.findByText('用系统程序打开'))
  await waitFor(() => expect(getStoreState().toasts.at(-1)?.text).toBe('没有找到可以打开这个文件的程序'))
  expect(main.callsOf('openFile')).toEqual([['/desk/a.bin', 'a.bin']])
  // The panel stays open, and the same button now has to show the message of a rejected call.
  main.answers.openFile = () => Promise.reject(new Error('文件已不在了'))
  fireEvent.click(screen.getByText('用系统程序打开'))
  await waitFor(() => expect(getStoreState().toasts.at(-1)?.text).toBe('文件已不在了'))
})

// A null is a successful answer, for which the page has its own message; a rejection brings its
// message along.
test.each<[string, () => unknown, string]>([
  ['is gone', () => null, '文件不存在或已被移动'],
  ['is too large', () => Promise.reject(new Error('文件太大，无法预览')), '文件太大，无法预览'],
])('a file that %s says so', async (_, answer, note) => {
  main.answers.readFile = answer
  open(file('a.txt'))
  expect(await screen.findByText(note)).toBeTruthy()
})

test('an attachment of an old message shows the text that was kept of it', () => {
  // Without a `file` there is nothing to read, so the kept text is there at once and the test
  // needn't wait.
  const att: Attachment = { id: 'a', kind: 'file', name: 'old.pdf', mime: '', size: 2048, pages: 3, text: 'Kept words' }
  open({ att })
  expect(screen.getByText('PDF · 3 页 · 2.0 KB')).toBeTruthy()
  expect(screen.getByText('这条消息来自旧版本，只保存了提取出的文字')).toBeTruthy()
  expect(screen.getByText('Kept words')).toBeTruthy()
  expect(screen.queryByLabelText('另存为')).toBeNull()
})

test('the answer for an earlier file comes too late', async () => {
  const answers = new Map<string, (bytes: Uint8Array) => void>()
  // Keeps each `resolve` by its address, so that the test decides which file is answered first.
  main.answers.readFile = (address: string) => new Promise(resolve => answers.set(address, resolve))
  const { rerender } = open(file('first.txt'))
  // The same panel gets another target and stays mounted, so a late answer could still reach it.
  rerender(<FilePreviewPanel src={file('second.txt')} />)
  answers.get('/desk/second.txt')?.(text('second'))
  answers.get('/desk/first.txt')?.(text('first'))
  expect(await screen.findByText('second')).toBeTruthy()
  expect(screen.queryByText('first')).toBeNull()
})

test('columns have the names and places that they have in a spreadsheet', () => {
  expect([0, 25, 26, 701, 702].map(columnName)).toEqual(['A', 'Z', 'AA', 'ZZ', 'AAA'])
  // The longer row makes three columns. The 500 letters are held at 320 px, and the empty and
  // short texts are raised to 64, so the columns end at 64, 384 and 448.
  const places = placesOf(
    columnWidths([
      ['', 'x'.repeat(500)],
      ['', '', 'x'],
    ]),
  )
  expect(places).toEqual([0, 64, 384, 448])
  // A column that only touches an edge of the view is left out: column 0 ends at 64, and column 2
  // begins at 384.
  expect(visibleSpan(places, 64, 384)).toEqual({ from: 1, to: 2 })
  // A view that reaches past both ends is held to the columns there are.
  expect(visibleSpan(places, -400, 2000)).toEqual({ from: 0, to: 3 })
})
