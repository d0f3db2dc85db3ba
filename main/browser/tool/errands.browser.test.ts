/** Errands as a model does them, on pages of component libraries: it knows only what the last answer said. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { serveComponents } from '../../../tests/components/serve'
import type { LocalServer } from '../../../tests/services/local-server'
import { browserForTests } from '../browser.fixture'

const visit = browserForTests()
let site: LocalServer
beforeAll(async () => {
  site = await serveComponents()
})
afterAll(() => site.stop())

async function errandOn(page: string) {
  const { act } = await visit(`${site.origin}/${page}.html`)
  let seen = (await act('snapshot')).text
  /** `what` is how the line begins behind its number. */
  return async (action: string, what = '', args: object = {}): Promise<string> => {
    const line = seen.split('\n').find(line => line.includes(`] ${what}`))
    const ref = Number(line?.match(/\[(\d+)\]/)?.[1])
    if (what && !ref) throw new Error(`No "${what}" in:\n${seen}`)
    const answer = await act(action, { ...(what && { ref }), ...args })
    expect(answer.text, `${action} ${what}`).not.toMatch(/^Error/)
    return (seen = answer.text)
  }
}

test.concurrent('a form of Element Plus: drop-downs, several choices, a date, a switch', async ({ expect }) => {
  const step = await errandOn('element-plus')
  await step('type', 'textbox "姓名"', { text: '小明' })
  await step('click', 'combobox "城市" value="请选择"')
  expect(await step('click', 'option "上海"')).toContain('combobox "城市" value="上海"')
  await step('click', 'combobox "课程"')
  await step('click', 'option "绘画"')
  expect(await step('click', 'option "编程"')).toContain('combobox "课程" value="绘画 编程"')
  await step('press', '', { key: 'Escape' })
  await step('click', 'combobox "入营日期"')
  await step('click', 'clickable "12"')
  await step('click', 'switch "需要接送" (unchecked)')
  await step('click', 'radio "素食"')
  const form = { name: '小明', city: '上海', courses: ['绘画', '编程'], day: '2027-07-12', pickup: true, meal: '素食' }
  expect(await step('click', 'button "提交"')).toContain(`已收到：${JSON.stringify(form)}`)
})

test.concurrent('a list that grows while it is scrolled, inside a page that stands still', async ({ expect }) => {
  const step = await errandOn('element-plus')
  let seen = ''
  for (let i = 0; i < 9 && !seen.includes('nothing more'); i++) {
    seen = await step('scroll', '', { direction: 'bottom' })
    if (seen.includes('第 47 条消息')) break
  }
  expect(seen).toContain('第 47 条消息：集合地点是东门')
})

test.concurrent('a table of Ant Design is sorted and read, a form filled in, and a file left to the user', async ({
  expect,
}) => {
  const step = await errandOn('antd')
  expect(await step('click', 'clickable "数量"')).toMatch(/\n *赵一 \| 女 \| 1\n *王二 \| 男 \| 2\n/)
  await step('click', 'tab "配送"')
  await step('click', 'combobox "快递"')
  expect(await step('click', 'clickable "京东"')).toContain('combobox "快递" value="京东"')
  expect(await step('click', 'textbox "送达日期"')).toContain('button "Choose a month: May"')
  await step('click', 'button "Next month"')
  await step('click', 'clickable "9"')
  await step('click', 'switch "保价"')
  expect(await step('click', 'button "选择文件"')).toMatch(/asks for a file.* ask_user/)
  expect(await step('click', 'button "提 交"')).toMatch(/已发出：.*"京东","day":"2027-06-09.*"insured":true/)
})

test.concurrent('the end of a long table of DataTables, once it is sorted', async ({ expect }) => {
  const step = await errandOn('datatables')
  await step('select', 'combobox "entries per page"', { value: 'all' })
  expect(await step('click', 'button "Salary')).toMatch(/… \(\d+ more lines below: scroll down to see them\)$/)
  const end = await step('scroll', '', { direction: 'bottom' })
  expect(end).toMatch(
    /… \(\d+ more lines above: scroll up to see them\).*\n *Person 88 \\| Kyoto \\| 32 \\| 7999\n.*700 entries/s,
  )
})

test.concurrent('dates of flatpickr and jQuery UI, whose arrows are no buttons', async ({ expect }) => {
  const [table, trip] = await Promise.all([errandOn('flatpickr'), errandOn('jquery-ui')])
  await table('click', 'textbox "Day"')
  await table('click', 'clickable ".flatpickr-next-month"')
  expect(await table('click', 'clickable "April 9, 2027"')).toContain('Free on 2027-04-09.')

  await trip('click', 'textbox "Leave on"')
  await trip('click', 'clickable "Next"')
  await trip('click', 'link "3"')
  await trip('click', 'combobox "Class')
  await trip('click', 'option "First"')
  await trip('click', 'checkbox "Meal"')
  expect(await trip('click', 'button "Look it over"')).toContain('\n  2027-06-03, First, meal\n')
})

test.concurrent('a card is moved to an empty column, and another beside a third', async ({ expect }) => {
  const step = await errandOn('sortable')
  await step('click', 'draggable "Paint the fence"', { to: 'Done' })
  expect(await step('snapshot')).toMatch(/## Done\n *\[\d+\] draggable "Paint the fence"/)
  const to = /\[(\d+)\] draggable "Clean/.exec(await step('snapshot'))?.[1]
  await step('click', 'draggable "Order seeds"', { to })
  expect(await step('snapshot')).toMatch(/## Doing\n.*"Order seeds"[^#]*## Done/)
})

test.concurrent('a post with a heading in the editor of Quill, behind a banner, and a link for a new window', async ({
  expect,
}) => {
  const step = await errandOn('quill')
  expect(await step('click', 'button "Reject all"')).not.toContain('Cookies')
  await step('click', 'button "Normal"')
  await step('click', 'button "Heading 1"')
  await step('type', 'textbox', { text: 'Spring party' })
  expect(await step('click', 'button "Preview"')).toMatch(/\n# Spring party\n/)
  expect(await step('click', 'link "Book a table"')).toContain('Page: Book a table')
})
