/** Errands as a model does them, on pages of component libraries: it knows only what the last answer said. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { serveComponents } from '../../../tests/components/serve'
import type { LocalServer } from '../../../tests/services/local-server'
import { browserForTests } from '../browser.fixture'

const visit = browserForTests()
/**
 * One server for all errands, which run at the same time: it has to be up before the first and may
 * stop only after the last.
 */
let site: LocalServer
beforeAll(async () => {
  site = await serveComponents()
})
afterAll(() => site.stop())

/**
 * `step` and `shows` share `seen`, the text of the last answer. What is wanted is looked for there
 * first, and a snapshot is taken only if it is missing. The steps of one errand must be awaited in
 * turn, since each overwrites `seen`.
 */
async function errandOn(page: string) {
  const { act } = await visit(`${site.origin}/${page}.html`)
  let seen = ''
  /** Looks again while the page is still drawing what it was asked for. */
  const shows = async (wanted: RegExp): Promise<RegExpExecArray> => {
    // The new text is stored before it is matched, so later steps and the error below have the
    // newest one. A match ends the wait and hands its groups to the caller.
    const look = async () => wanted.exec(seen) ?? wanted.exec((seen = (await act('snapshot')).text))
    return vi.waitUntil(look, { interval: 300 }).catch(() => {
      throw new Error(`No ${wanted} in:\n${seen}`)
    })
  }
  /** `what` is how the line of the element begins behind its number. */
  const step = async (action: string, what = '', args: object = {}) => {
    // For `switch "保价"` this finds a line such as `[12] switch "保价"` and takes 12 as the ref; the
    // first match wins. Only dots and round brackets are escaped. A quote left open, as in `button
    // "Salary`, fits any name that begins so.
    const line = what && (await shows(new RegExp(`\\[(\\d+)\\] ${what.replace(/[.()]/g, '\\$&')}`)))
    // A click on something covered fails before the mouse is used, so it can be repeated without
    // acting twice. Any other answer, an error too, ends the wait.
    const attempt = async () => {
      seen = (await act(action, { ...(line && { ref: line[1] }), ...args })).text
      return !/^Error: .* is covered by/.test(seen) // by a list that is still closing
    }
    await vi.waitUntil(attempt, { interval: 300 })
    // Errors come back as text, so without this check a failed step would go unnoticed.
    expect(seen, `${action} ${what}`).not.toMatch(/^Error/)
  }
  return { step, shows }
}

test.concurrent('a form of Element Plus: drop-downs, several choices, a date, a switch', async () => {
  const { step, shows } = await errandOn('element-plus')
  await step('type', 'textbox "姓名"', { text: '小明' })
  await step('click', 'combobox "城市" value="请选择"')
  await step('click', 'option "上海"')
  await shows(/combobox "城市" value="上海"/)
  await step('click', 'combobox "课程"')
  await step('click', 'option "绘画"')
  await step('click', 'option "编程"')
  await shows(/combobox "课程" value="绘画 编程"/)
  // Closes the list, which stays open after a choice as it takes several.
  await step('press', '', { key: 'Escape' })
  await step('click', 'combobox "入营日期"')
  // Only the day is picked; July 2027 in the result is the month that the calendar opens with.
  await step('click', 'clickable "12"')
  await step('click', 'switch "需要接送" (unchecked)')
  await step('click', 'radio "素食"')
  await step('click', 'button "提交"')
  await shows(
    /已收到：.*"小明","city":"上海","courses":\["绘画","编程"\],"day":"2027-07-12","pickup":true,"meal":"素食"/,
  )
})

test.concurrent('a list that grows while it is scrolled, inside a page that stands still', async () => {
  const { step, shows } = await errandOn('element-plus')
  // Waits for the last message of each batch, 20 to 60, before scrolling on: otherwise the next
  // scroll could reach the same end again.
  for (let count = 20; count <= 60; count += 10) {
    await step('scroll', '', { direction: 'bottom' })
    await shows(new RegExp(`第 ${count} 条消息`))
  }
  await shows(/第 47 条消息：集合地点是东门/)
})

test.concurrent('a table of Ant Design is sorted and read, a form filled in, and a file left to the user', async () => {
  const { step, shows } = await errandOn('antd')
  await step('click', 'clickable "数量"')
  // Spans two rows, so it checks their order: quantity 1 directly above 2.
  await shows(/\n *赵一 \| 女 \| 1\n *王二 \| 男 \| 2\n/)
  await step('click', 'tab "配送"')
  await step('click', 'combobox "快递"')
  await step('click', 'clickable "京东"')
  await shows(/combobox "快递" value="京东"/)
  await step('click', 'textbox "送达日期"')
  await shows(/button "Choose a month: May"/)
  await step('click', 'button "Next month"')
  // The 9 must be clicked only once June is drawn, or it could be the one in May.
  await shows(/button "Choose a month: Jun"/)
  await step('click', 'clickable "9"')
  await step('click', 'switch "保价"')
  await step('click', 'button "选择文件"')
  await shows(/asks for a file.* ask_user/)
  await step('click', 'button "提 交"')
  await shows(/已发出：.*"京东","day":"2027-06-09.*"insured":true/)
})

test.concurrent('the end of a long table of DataTables, once it is sorted', async () => {
  const { step, shows } = await errandOn('datatables')
  await step('select', 'combobox "entries per page"', { value: 'all' })
  await step('click', 'button "Salary')
  await shows(/… \(\d+ more lines below: scroll down to see them\)$/)
  await step('scroll', '', { direction: 'bottom' })
  // The note now counts lines above, and the `s` flag lets the last `.*` run across lines to the
  // total.
  await shows(
    /… \(\d+ more lines above: scroll up to see them\).*\n *Person 88 \| Kyoto \| 32 \| 7999 \| .*220 entries/s,
  )
})

test.concurrent('dates of flatpickr and jQuery UI, whose arrows are no buttons', async () => {
  const [table, trip] = await Promise.all([errandOn('flatpickr'), errandOn('jquery-ui')])
  await table.step('click', 'textbox "Day"')
  // An arrow without a name is listed by its class, dot included.
  await table.step('click', 'clickable ".flatpickr-next-month"')
  await table.step('click', 'clickable "April 9, 2027"')
  await table.shows(/Free on 2027-04-09\./)

  await trip.step('click', 'textbox "Leave on"')
  await trip.step('click', 'clickable "Next"')
  // June must be showing before the 3 is clicked, as the result is to be 2027-06-03.
  await trip.shows(/\nJune\n/)
  await trip.step('click', 'link "3"')
  await trip.step('click', 'combobox "Class"')
  await trip.step('click', 'option "First"')
  await trip.step('click', 'checkbox "Meal"')
  await trip.step('click', 'button "Look it over"')
  await trip.shows(/\n *2027-06-03, First, meal\n/)
})

test.concurrent('a card is moved to an empty column, and another beside a third', async () => {
  const { step, shows } = await errandOn('sortable')
  await step('click', 'draggable "Paint the fence"', { to: 'Done' })
  await shows(/## Done\n *\[\d+\] draggable "Paint the fence"/)
  // The third card has a number, unlike the empty column before, so its ref is read from the text
  // and passed as `to`.
  const [, to] = await shows(/\[(\d+)\] draggable "Clean the attic"/)
  await step('click', 'draggable "Order seeds"', { to })
  // `[^#]*` can't cross a heading, so the card has to stand between Doing and Done.
  await shows(/## Doing\n[^#]*"Order seeds"[^#]*## Done/)
})

test.concurrent('a post with a heading in the editor of Quill, behind a banner, and a link for a new window', async () => {
  const { step, shows } = await errandOn('quill')
  await step('click', 'button "Reject all"')
  await step('click', 'button "Normal"')
  await step('click', 'button "Heading 1"')
  await step('type', 'textbox', { text: 'Spring party' })
  await step('click', 'button "Preview"')
  await shows(/\n# Spring party\n/)
  await step('click', 'link "Book a table"')
  // The link asks for a new window, yet the same errand goes on reading there.
  await shows(/Page: Book a table/)
})
