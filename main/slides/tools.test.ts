/*
 * Checks which tools a turn is offered and what the model is told with them, without a browser or
 * real files. The stub of `Slides` finds no path for any address, so every attachment counts as
 * gone. `offersOf` builds a turn and asks the slides family first and the PDF family second, and
 * the tests rely on that order when they take the offers apart.
 */
import { expect, test } from 'vitest'
import type { ChatRequest } from '../../shared/chat/chat'
import type { MediaItem } from '../../shared/media/media-item'
import type { FunctionTool } from '../../shared/tools/tool'
import type { ToolRun, Turn } from '../chat'
import { MediaList } from '../chat/state/media-list'
import type { Slides } from './setup'
import { safeNamePart } from './tool-context'
import { pdfTools, slidesTools } from './tools'

const slides = { attachments: { attachmentPathOfRef: () => null } } as unknown as Slides
const families = [slidesTools(slides, () => 'copy-a-look'), pdfTools(slides)]

/**
 * The list is renewed from the request before a family is asked, because templates and decks are
 * read from the list, but PDFs from the request itself. `more` comes last, so a case can override
 * `mayChange` or `needs`. A family with nothing to offer leaves its null in place.
 */
function offersOf(question: string, request: Partial<ChatRequest> = {}, more: Partial<Turn> = {}) {
  const media = new MediaList()
  media.renew(request)
  const turn = {
    question,
    request,
    mayChange: true,
    needs: new Set(),
    media,
    ...more,
  } as Turn
  return Promise.all(families.map(family => family.offer(turn)))
}

const decks = [{ id: 'd1', spec: 'gone', title: 'Talk', slides: 3, theme: 'ink' }]
const pdfs = [{ id: 'f1', ref: 'gone', name: 'paper.pdf', pages: 9 }]
const both = 'make_slides draw_figure'
const template: MediaItem = { id: 't1', kind: 'template', ref: 'gone', from: 'user', name: 'ours' }
const inTemplate = 'Use my template for ten pages about the company'

// Some rows differ in one thing only: the same question about a template brings both tools with a
// template in the media and none without, and `isOllama` takes the PDF tools away unless slides
// are asked for.
test.each<[string, Partial<ChatRequest>, Partial<Turn>, string]>([
  ['下周要汇报工作', {}, {}, both],
  ['shorter, please', { decks }, {}, both],
  [inTemplate, { media: [template] }, {}, both],
  [inTemplate, {}, {}, ''],
  ['go on', {}, { needs: new Set(['slides']) }, both],
  ['Draw a Flowchart', {}, {}, 'draw_figure'],
  ['slides with a diagram', {}, { mayChange: false }, ''],
  ['sum it up', { pdfs }, {}, 'pdf_figures pdf_page'],
  ['sum it up', { pdfs }, { isOllama: true }, ''],
  ['a keynote on it', { pdfs }, { isOllama: true }, `${both} pdf_figures pdf_page`],
])('"%s" with %j, %j brings: %s', async (question, request, more, names) => {
  const tools = (await offersOf(question, request, more)).flatMap(offer => (offer?.tools ?? []) as FunctionTool[])
  expect(tools.map(tool => tool.function.name).join(' ')).toBe(names)
})

test('a turn that only draws makes no deck, and is not advised on one', async () => {
  // The family still makes an offer here, for the figure tool, so a call to make_slides reaches
  // its `run` and has to be turned down there.
  const [offer] = await offersOf('a diagram')
  expect(offer?.guidance?.slides).toBe('')
  expect(await offer?.run({ name: 'make_slides', args: {} } as ToolRun)).toMatchObject({
    text: 'Error: make_slides is not available in this request.',
  })
})

test('the model is told what it can use, also of what is gone', async () => {
  const media: MediaItem[] = [
    { id: 'i1', kind: 'image', ref: 'a', from: 'user', look: true, name: 'like this.png', w: 4, h: 3 },
    { id: 'i2', kind: 'image', ref: '', from: 'gen', pending: true },
    { id: 'a1', kind: 'audio', ref: 'b', from: 'user' },
    { id: 'v1', kind: 'video', ref: 'c', from: 'anim', duration: 12.6 },
    { id: 't1', kind: 'template', ref: 'gone', from: 'user', name: 'lab.pptx' },
  ]
  const [deck, pdf] = await offersOf('slides', { media, decks, pdfs })
  // Only lines of these three kinds are kept, so the equality also shows that the pending picture
  // i2 and the audio a1 are not listed, and that no line begins with "The latest". The 12.6
  // seconds of v1 are told as 13.
  const listed = deck?.guidance?.slides?.split('\n').filter(line => /^- [a-z]\d|^Slide|^The latest/.test(line))
  expect(listed).toEqual([
    expect.stringMatching(/^- i1 · picture · "like this.png" · 4×3 · sent by the user — .*a style reference/),
    '- v1 · video · 13 s · made with render_animation',
    expect.stringContaining('- i1 is a style reference: before make_slides, call use_skill with "copy-a-look"'),
    expect.stringContaining(`- t1 "lab.pptx" — can't be read (`),
    'Slide decks made in this conversation (newest last): d1 "Talk" (3 slides, ink).',
  ])
  expect(pdf?.guidance?.pdfs).toMatch(/:\n- f1 "paper.pdf" \(9 pages\)$/)
})

test('of twenty papers, the newest are listed, and the figures of every one can be had', async () => {
  // Papers f15 to f20 get a line each, and one line stands for the older ones. Neither f1 nor
  // "paper 3.pdf" has its own line, yet both are found, one by id and one by name: the error
  // speaks of their files, not of unknown papers.
  const papers = Array.from({ length: 20 }, (_, i) => ({ id: `f${i + 1}`, ref: 'gone', name: `paper ${i + 1}.pdf` }))
  const [, pdf] = await offersOf('compare them', { pdfs: papers }, { signal: new AbortController().signal })
  expect(pdf?.guidance?.pdfs).toMatch(/:\n- f1 and so on: .*\n- f15 "paper 15.pdf"\n/)
  for (const file of ['f1', 'paper 3.pdf'])
    expect((await pdf?.run({ name: 'pdf_figures', args: { file }, show() {} } as unknown as ToolRun))?.text).toMatch(
      /^Error: the file of f[13] is gone/,
    )
})

test.each([
  ['A/B: test', 'A B test'],
  ['Rain for all of us, and what it costs', 'Rain for all of us'],
  ['Regenwasserrückhaltebecken im Tal', 'Regenwasserrückhalteb'],
  ['我们的水在哪里，谁来付钱，明年怎么办，后年又怎么办', '我们的水在哪里，谁来付钱，明年怎么办，后年'],
])('a file named after "%s" ends with a whole word, if it can', (title, name) => {
  // Within 21 characters, the title about rain is cut after "us", where a whole word ends. The
  // long German word has no such place and is cut at exactly 21, as is the Chinese title.
  expect(safeNamePart(title, 21)).toBe(name)
})
