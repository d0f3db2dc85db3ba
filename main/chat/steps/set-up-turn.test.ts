/*
 * Runs whole turns with handmade tool families and checks what set-up made of them, mostly in the
 * bodies of the requests that reach the practice service. Directives in the user's text script the
 * model: #call asks for a tool, #say answers, and #then parts one step from the next. So
 * requests[0] shows the state right after set-up, and later entries show what a tool call changed.
 * Where a request doesn't tell enough, a family's offer catches the turn itself.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import { textBlock } from '../../../shared/model-texts/text-block'
import { settingsDefaults } from '../../../shared/settings/settings'
import { moreTools } from '../calls/more-tools'
import { familyOf, startChat, textIn } from '../engine.fixture'
import type { ToolFamily } from '../tool-family'
import type { Turn } from '../turn'

const namesIn = (tools: unknown) => (tools as { function: { name: string } }[]).map(tool => tool.function.name)

test('tools come in the order of their families, what is said about them in the order of topics', async () => {
  // Its offer throws in the middle of the list. The families before and after it must still be
  // offered.
  const failing: ToolFamily = {
    owns: () => false,
    offer: () => {
      throw new Error('no skills today')
    },
  }
  const chat = await startChat({
    families: [
      familyOf({ use_skill: null }, { guidance: { skills: 'Skills.' } }),
      failing,
      familyOf({ computer: null }, { guidance: { computer: 'The screen.' } }),
      familyOf({ mcp__a__b: null }, { guidance: { mcp: 'Servers.' }, background: () => 'Memory.' }),
    ],
  })
  await chat.ask('#say Hi.', {
    messages: [
      { role: 'system', content: 'Be kind.' },
      { role: 'user', content: '#say Hi.' },
    ],
  })
  const asked = chat.service.requests[0]?.body
  expect(namesIn(asked?.tools)).toEqual(['use_skill', 'computer', 'mcp__a__b'])
  // Guidance comes as mcp, skills, computer, although the families stand as skills, computer, mcp.
  // The background goes before all of it, right after the chat's own system text. The s flag lets
  // the dot run across line breaks.
  expect(asked?.messages[0]?.content).toMatch(
    /^Be kind\.\n\nMemory\.\n\nAbout tools: .*\n\nServers\.\n\nSkills\.\n\nThe screen\.$/s,
  )
})

test('a model that calls no tools, as its service says, is offered none', async () => {
  const chat = await startChat({ families: [familyOf({ look: null })] })
  const { settings } = chat.program
  const model = { id: 'practice-large', enabled: true, vision: false, caps: { tools: false } }
  const providers = chat.service.settings.providers.map(service => ({ ...service, models: [model] }))
  // Replaced after the start and before the question, so the turn has to go by the settings as
  // they are when it begins.
  settings.replace({ ...settings.current, providers })
  expect(textIn(await chat.ask('#say By heart.'))).toBe('By heart.')
  // A single request: the model is not tried with tools first and asked again without them.
  expect(chat.service.requests.map(({ body }) => body.tools)).toEqual([undefined])
})

test('only folders that are allowed and there are open, and the user learns of the others', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'open-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const gone = join(folder, 'gone')
  // Set-up calls offer with the turn, which is kept here to read its roots afterwards; null offers
  // nothing.
  let turn: Turn | undefined
  const offer = (asking: Turn) => {
    turn = asking
    return null
  }
  const chat = await startChat({
    settings: { workspace: { ...settingsDefaults.workspace, folders: [folder, gone] } },
    families: [{ owns: () => false, offer }],
  })
  // `gone` is allowed but was never made, and /etc is not among the allowed folders. Just the one
  // in the middle passes both conditions.
  const events = await chat.ask('#say Hi.', { folders: [gone, folder, '/etc'] })
  expect(turn?.roots).toEqual([folder])
  expect(events[0]).toMatchObject({ type: 'notice', message: `文件夹不可用（不存在或已取消授权）：${gone}、/etc` })
  expect(chat.service.requests[0]?.body.messages[0]?.content).toMatch(`${gone}, /etc`)
})

test('how a file looks is shown where it was sent, and a model that refuses pictures works on without a word', async () => {
  const look = { file: 'lab.pptx', text: '[Tavrin: how t1 looks]', jpeg: Buffer.from('jpeg') }
  const chat = await startChat({
    families: [familyOf({ make_slides: null }, { look })],
    // Refuses as long as a picture is in the request, so the second try succeeds if the picture
    // was taken out.
    answer: (_, { messages }) => (JSON.stringify(messages).includes('image_url') ? '#error vision' : '#say Done.'),
  })
  const sent = '<file name="lab.pptx">\nOld words\n</file>\n\nSlides in this, please'
  const messages: ChatRequest['messages'] = [
    { role: 'user', content: 'Hello' },
    { role: 'assistant', content: 'Hello!' },
    { role: 'user', content: sent },
    { role: 'assistant', content: 'On what?' },
    { role: 'user', content: 'Bees' },
  ]
  const events = await chat.ask('', { messages })
  // The refusal leaves no trace for the user: no notice, just the answer.
  expect([events.filter(({ type }) => type === 'notice'), textIn(events)]).toEqual([[], 'Done.'])
  const [first, second] = chat.service.requests.map(({ body }) => body.messages.filter(({ role }) => role === 'user'))
  // The caption and the picture follow the text of the message that brought the file, which is the
  // second of three, and not the latest one.
  expect(first).toMatchObject([
    { content: 'Hello' },
    { content: [{ text: sent }, { text: look.text }, { image_url: { url: 'data:image/jpeg;base64,anBlZw==' } }] },
    { content: 'Bees' },
  ])
  // The caption has to go together with the picture, or the model would read about a look that it
  // can't see.
  expect(JSON.stringify(second)).not.toMatch(/image_url|how t1 looks/)
})

test('a loaded skill brings in the tools it needs', async () => {
  const slides: ToolFamily = {
    ...familyOf({ make_slides: null }, { arrival: 'The make_slides tool is ready.' }),
    neededFor: ['slides'],
  }
  // Taken out before it is replaced: the new offer calls the old one, and would call itself
  // without end if it looked it up on `slides`.
  const { offer } = slides
  slides.offer = turn => (turn.needs.has('slides') ? offer(turn) : null)
  // `tools` names the same need as neededFor above; that is what joins the skill to the family.
  const load = () => ({ ok: true, text: 'How to talk.', meta: { kind: 'skill' }, tools: ['slides'] })
  const chat = await startChat({ families: [familyOf({ use_skill: load }), slides] })
  // The first step calls make_slides too early, beside the skill that brings it. The second step
  // calls it again, now that it is offered.
  await chat.ask('#call make_slides {} #call use_skill {} #then #call make_slides {} #then #say Done.')
  const [first, second, third] = chat.service.requests.map(({ body }) => body)
  expect(namesIn(first?.tools)).toEqual(['use_skill'])
  expect(namesIn(second?.tools)).toEqual(['use_skill', 'make_slides'])
  // Results stand in the order of the calls. The family's arrival text is added to the skill's
  // result, so the model learns of the new tool where it reads the skill.
  expect(second?.messages.slice(-2)).toMatchObject([
    { content: 'Error: make_slides is not available in this request.' },
    { content: 'How to talk.\n\nThe make_slides tool is ready.' },
  ])
  expect(third?.messages.at(-1)).toMatchObject({ role: 'tool', content: '{}' })

  // A model that may ask for more tools has one that it remembers at once.
  const other = await startChat({ families: [moreTools, slides] })
  // No skill is loaded here, and the very first call of make_slides already gets its result.
  await other.ask('#call make_slides {} #then #say Done.')
  expect(other.service.requests[1]?.body.messages.at(-1)).toMatchObject({ role: 'tool', content: '{}' })
})

test('an attached table stays whole in later questions, also where a tool could read it', async () => {
  const chat = await startChat({ families: [familyOf({ read_file: null })] })
  // The rows are numbered, so finding 899, the last one, shows that the end of the table was not
  // cut off.
  const rows = Array.from({ length: 900 }, (_, i) => `2026-01-01,York station,${i}`).join('\n')
  const table = textBlock('file', `Day,Town,Sum\n${rows}`, { name: 'sales.csv' })
  const messages = [
    { role: 'user' as const, content: `${table}\n\nWhat is it?` },
    { role: 'assistant' as const, content: 'Sales.' },
    { role: 'user' as const, content: '#say York.' },
  ]
  await chat.ask('', { messages })
  expect(JSON.stringify(chat.service.requests[0]?.body.messages)).toContain('York station,899')
})
