/*
 * Checks how facts get into memory, stay out of it and are taken back, by reading the system
 * message, the tool results and the files in the memory folder. One program and one model service
 * serve the whole file, so the tests run in order and build on the files that earlier ones leave.
 * The prompts carry the script for the model: what follows #call, #wait or #say decides how the
 * service answers. Requests that end in "JSON only." get `memoryAnswer` instead, which tests
 * change as they go.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { answerEndsWith, openSettingsTab, say } from './program/user'
import { type ModelService, startModelService } from './services/model'

let service: ModelService
let program: RunningProgram
/** What the model says when it is asked about memory. */
let memoryAnswer = '#say {"ops": []}'

beforeAll(async () => {
  // `memoryAnswer` is read at each request, so a new value counts from the next one on.
  service = await startModelService({ answer: asked => (/JSON only\.$/.test(asked) ? memoryAnswer : '#say Hello') })
  program = await startProgram({ settings: { ...service.settings, language: 'zh', autoTitle: false } })
})
afterAll(async () => {
  await program.stop()
  service.stop()
})

/**
 * A function, because the root is known only once the program has started.
 */
const fileOf = (name: string) => join(program.root, 'orva-data/memory', name)
const button = (name: string) => program.page.getByRole('button', { name, exact: true })
const toast = (text: string) => program.page.locator('.toast', { hasText: text }).waitFor()
const newChat = () => program.page.keyboard.press('Control+n')

let asked = 0
/** Answers the system message of the request. */
async function ask(message: string): Promise<string> {
  // The number makes each ending new, so an earlier answer on the page cannot be taken for this
  // one.
  const end = `Answer ${++asked}.`
  await say(program.page, `${message} #say ${end}`)
  await answerEndsWith(program.page, end)
  return String(service.lastAsked()?.messages[0]?.content)
}

test('what the model is asked to remember is known in the next chat, until the user takes it back', async () => {
  const { page } = program
  await ask(
    '记住我喜欢简洁的回答 #call memory_edit {"command": "add", "path": "preferences", "text": "喜欢简洁"} #then',
  )
  await newChat()
  // The closing tag right after the line shows that this fact is the last in its file.
  expect(await ask('上次说的 #call search_chats {"query": "简洁的回答"} #then')).toContain('- 喜欢简洁\n</file>')
  await page.getByText('1 个对话').click()
  await page.locator('.chat-hit').click()
  await button('撤销').click()
  await toast('已撤销这次记忆修改')
  // Taking back the only fact removes the file too, rather than leaving it empty.
  expect(existsSync(fileOf('preferences.md'))).toBe(false)
  await newChat()
  expect(await ask('你好')).toContain('Nothing is remembered')
})

test('an incognito chat neither reads nor changes memory', async () => {
  await newChat()
  await button('无痕').click()
  const edit = '#call memory_edit {"command": "add", "path": "profile", "text": "秘密"} #then'
  // Both sides are checked: the system message holds no memory, and the tool refuses when the
  // model calls it all the same.
  expect(await ask(`记住这个 ${edit}`)).not.toContain('user_memory')
  expect(service.toolResults().at(-1)).toContain('memory is not available')
  expect(existsSync(fileOf('profile.md'))).toBe(false)
})

test('incognito holds at once for an answer that is being written, and for good', async () => {
  await newChat()
  // The wait leaves a second and a half to switch to incognito after the answer has begun and
  // before the tool is called.
  const edit = '#wait 1500 #call memory_edit {"command": "add", "path": "profile", "text": "秘密"} #then'
  await say(program.page, `记住我的秘密 ${edit} #say Too late.`)
  await program.page.locator('.composer .stop').waitFor()
  await button('无痕').click()
  await answerEndsWith(program.page, 'Too late.')
  expect(service.toolResults().at(-1)).toContain('memory is not available')
  // Switching incognito off again must not make this chat searchable: the search from a new chat
  // still finds nothing.
  await button('无痕').click()
  await newChat()
  await ask('上次说的 #call search_chats {"query": "秘密"} #then')
  expect(service.toolResults().at(-1)).toContain('No earlier conversation matches')
  expect(existsSync(fileOf('profile.md'))).toBe(false)
})

test('when the model does not, learning remembers it; a password gets neither into memory nor into the log', async () => {
  // The second edit holds a password and must be dropped while the first is kept. The words around
  // the JSON show that it is picked out of a longer answer.
  const ops = ['看守灯塔', '密码是 hunter2'].map(text => ({ op: 'add', path: 'profile', text }))
  memoryAnswer = `#say 好的：${JSON.stringify({ ops })} 就这些。`
  await newChat()
  await ask('记住我看守灯塔')
  await toast('已记住：看守灯塔')
  memoryAnswer = '#say {"ops": []}' // the chats that were left are still to be learned from
  expect(readFileSync(fileOf('profile.md'), 'utf8')).toBe('- 看守灯塔\n')
  // The log tells that an edit was skipped, without quoting it.
  expect(program.log()).toContain('skipped an edit')
  expect(program.log()).not.toContain('hunter2')
})

test('the settings change what the files hold, and keep what was remembered and forgotten there meanwhile', async () => {
  const { page } = program
  const profile = () => readFileSync(fileOf('profile.md'), 'utf8')
  writeFileSync(fileOf('profile.md'), '- 一\n- 二\n')
  await openSettingsTab(page, '记忆')
  await page.getByText('记住的内容 · 2 条').waitFor()
  await page.waitForTimeout(600) // a card that opens comes into view after a while
  expect(await page.locator('.settings-body').evaluate(body => body.scrollTop)).toBe(0)
  // The file gains a line while the settings show the older two. Forgetting 一 must take out that
  // line alone and not write back the old list, which would lose 零.
  writeFileSync(fileOf('profile.md'), '- 零\n- 一\n- 二\n')
  await button('忘掉这一条：一').click()
  await expect.poll(profile).toBe('- 零\n- 二\n')

  // The editor has to open on 零 and 二, the base for the merge below, so the page must have caught
  // up with the file first.
  await page.locator('.memory-facts').getByText('零').waitFor()
  await page.locator('.memory-file').getByText('编辑').click()
  await page.getByRole('textbox', { name: '关于你' }).fill('- 二\n- 三')
  writeFileSync(fileOf('profile.md'), '- 零\n- 四\n')
  await button('保存').click()
  // Both sides' changes are merged against that base. The user dropped 零 and added 三; the file
  // meanwhile dropped 二 and gained 四. What remains is 三 and 四.
  await expect.poll(profile).toBe('- 三\n- 四\n')

  // A failed tidying comes first: its error is shown, and the next attempt still finds two facts
  // to tidy.
  memoryAnswer = '#error auth'
  await button('整理记忆').click()
  await page.locator('.toast.error', { hasText: 'API Key 无效' }).waitFor()
  memoryAnswer = '#say {"body": "- 三和四"}'
  await button('整理记忆').click()
  await toast('整理好了：2 条 → 1 条')
  // Undo brings back both lines from before the tidying.
  await page.locator('.memory-change', { hasText: '整理了' }).getByRole('button', { name: '撤销' }).click()
  await expect.poll(profile).toBe('- 三\n- 四\n')

  await page.getByPlaceholder('添加一条').fill('先给结论')
  await page.keyboard.press('Enter')
  await button('看看模型收到的记忆').click()
  await page.locator('.memory-preview pre', { hasText: '- 先给结论' }).waitFor()
  await expect.poll(() => accessibilityFindings(page)).toEqual([])
})
