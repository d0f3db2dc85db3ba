import { mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { FakePlatform } from '../../../desktop/fake'
import { attachmentUrl } from '../../../shared/chat/conversation'
import type { MediaItem } from '../../../shared/media/media-item'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import { type SlideElement, usualPage } from '../../../shared/slides/elements'
import type { SlidesJob } from '../../../shared/slides/jobs'
import type { TemplateParts } from '../../../shared/slides/template'
import { pickDeckTheme } from '../../../shared/slides/themes'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { AttachmentStore } from '../../shell'
import { type DeckWriteInput, loadPptxTemplate, writeDeck } from '../pptx'
import type { SlidesContext } from '../tool-context'
import { lookOf, turnOn } from '../tools.fixture'
import type { SlidesPage, SlidesWindow } from '../window/slides-window'
import { runMakeSlides } from './run-make-slides'

// Layouts and files have tests of their own. Here stands what the tool does between them.
vi.mock('../pptx', async importOriginal => ({
  ...(await importOriginal<object>()),
  writeDeck: vi.fn(async (_, path: string) => writeFileSync(path, 'PK')),
  loadPptxTemplate: vi.fn(),
}))

/**
 * One folder holds the folders of all turns, so a single removal at the end clears them even when
 * a test fails.
 */
const root = mkdtempSync(join(tmpdir(), 'make-slides-'))
afterAll(() => rmSync(root, { recursive: true }))

/**
 * The half pixel makes rounding visible: around the formula, the first test expects y 98 and h 56,
 * so a bottom edge at 154 where the element itself ends at 150.5.
 */
const corner = { x: 0, y: 100.5, w: 300, h: 50 }

/**
 * Gives at most one element for a slide, so it has index 0 within its slide, which is what the
 * reported part in `shown` and keys such as "part:1:0" count on.
 */
function elementsOf(slide: SlideSpec): SlideElement[] {
  if (slide.layout === 'equation') return [{ t: 'math', ...corner, latex: slide.equation, size: 20, color: '#000000' }]
  if (slide.layout !== 'image') return []
  return [slide.video ? { t: 'video', ...corner, src: slide.video } : { t: 'image', ...corner, src: slide.image ?? '' }]
}

/** This window puts the one thing that a slide shows into `corner`. */
function plainWindow(): SlidesWindow {
  // Warnings and notes stay empty here, so whatever a test finds in the answer was added by the
  // tool's own code and not by the layout.
  const layOut = (deck: DeckSpec) => ({
    slides: deck.slides.map(slide => ({ els: elementsOf(slide) })),
    page: usualPage,
    warnings: [],
    notes: [],
    theme: pickDeckTheme(deck),
  })
  // The same answer for every deck: one part, at the place where `elementsOf` puts its element.
  const shown = { parts: [{ index: 0, ...corner }], broken: [] }
  async function send(type: SlidesJob['type'], job: { deck: DeckSpec }) {
    // Only conversion fails. A job that is neither layout nor show gets one byte back, which is
    // enough for a contact sheet to count as a picture.
    if (type === 'convert') throw new Error('it cannot be decoded')
    return type === 'layout' ? layOut(job.deck) : type === 'show' ? shown : new Uint8Array(1)
  }
  // The picture's bytes are text that tells its pixel size, area times scale, so that a test can
  // read the size of a preview: "jpeg 1600x900".
  const photograph: SlidesPage['photograph'] = async ({ area, scale }) =>
    Buffer.from(`jpeg ${area.w * scale}x${area.h * scale}`)
  const page = { send, photograph, resize() {} } as SlidesPage
  // Queued jobs and jobs sent within `use` reach the same function. The cast hides that other
  // members of the window are absent.
  return {
    pictures: new FakePlatform().pictures,
    queueSlidesJob: send,
    use: operation => operation(page),
  } as SlidesWindow
}

/**
 * Each turn has a store of its own, so ids and files start afresh. `more` overrides the context,
 * for example with a look, earlier decks or templates.
 */
function newTurn(more: Partial<SlidesContext> = {}) {
  const dir = mkdtempSync(join(root, 'turn-'))
  const attachments = new AttachmentStore(dir)
  const turn = turnOn({ window: plainWindow(), attachments }, more)
  return {
    ...turn,
    // `show` gets the card at each step of progress, while the tool is still running. That lets a
    // test collect the stages or stop the turn in the middle.
    make: (args: Record<string, unknown>, show?: (meta: SlidesToolMeta) => void) =>
      turn.call<SlidesToolMeta>(runMakeSlides, 'make_slides', args, meta => show?.(meta as SlidesToolMeta)),
    // `megabytes` decides two things: 0 makes a picture whose bytes are its name, and more makes a
    // video. Truncating to a greater length extends the file, so 250 gives a file of 250 MB
    // without a buffer of that size.
    async add(name: string, megabytes: number, more: Partial<MediaItem> = {}) {
      const stored = await attachments.saveAttachment(name, Buffer.from(name))
      if (megabytes) truncateSync(attachments.attachmentPath(stored) ?? '', megabytes * 1024 ** 2)
      return turn.context.index.add({
        kind: megabytes ? 'video' : 'image',
        ref: attachmentUrl(stored),
        from: 'user',
        ...more,
      })
    },
    stored: () => readdirSync(join(dir, 'attachments')),
  }
}

/**
 * The mock is shared by the whole file and only its last call is read, so this must be asked
 * before the next deck is written.
 */
const written = () => vi.mocked(writeDeck).mock.lastCall?.[0] as DeckWriteInput
const section = { layout: 'section', title: 'Part' }
/**
 * Its layout needs bullets. Beside good slides it is left out of the deck, and alone it makes the
 * whole call fail.
 */
const wrong = { layout: 'bullets', title: 'Empty' }

test('a deck is stored with its previews, the model hears how to mend it, and can in the same turn', async () => {
  const turn = newTurn({ look: 'full', decks: [{ id: 'd1', spec: '', title: '', slides: 1 }] })
  const cover = { layout: 'title', title: 'A/B: test', authors: '李伟、Ada' }
  const stages = new Set<string | undefined>()
  // Slide 2 is the faulty one, and slide 3 names no layout: its equation is enough to make it a
  // formula slide.
  const first = await turn.make({ slides: [cover, wrong, { equation: 'x', title: 'E' }] }, meta =>
    stages.add(meta.progress?.stage),
  )
  // A Set keeps the order of first insertion, so this checks the order of the stages as well as
  // their names, however often each was reported.
  expect([...stages]).toEqual(['排版', '绘制幻灯片', '写入 PPT 文件'])
  // The id is d2 because the turn began with d1. Of three slides two are made, and `left` says
  // that the second as written belongs after slide 1 of the new deck. The 2 bytes are the mock's
  // "PK".
  expect(first.meta).toMatchObject({ id: 'd2', name: 'A B test.pptx', slides: 2, bytes: 2, left: [{ n: 2, at: 1 }] })
  expect(first.meta.previews?.map(address => String(turn.bytesOf(address)))).toEqual(['jpeg 1600x900', 'jpeg 1600x900'])
  expect(first.text.split('\n').slice(0, 4)).toEqual([
    expect.stringMatching(
      /^Done: d2 — 2 slides \(theme clarity\), "A B test.pptx" \(1 KB\)\. The user .* are pictures\)\.$/,
    ),
    expect.stringMatching(/^Left out — a slide that had something wrong; d2 was made without it\./),
    '- slide 2 as you wrote it: slide 2 (bullets): bullets are needed → put it back: {after: 1, insert: [the slide, fixed]}',
    expect.stringMatching(/^No fault found on any slide, as far as that is checked: /),
  ])
  // The point is number 5 because four checks are always asked, and the ones for a reference and a
  // template drop out here.
  expect(lookOf(first).at(-1)).toMatch(/\n5\. Each thing listed above.*\n.*from: "d2"/)
  // The formula goes in as a picture with a margin, which ends at the page's edge.
  expect([written().author, written().slides[1]?.els[0]]).toMatchObject([
    '李伟',
    { src: 'part:1:0', x: 0, y: 98, w: 303, h: 56 },
  ])
  expect(written().media.get('part:1:0')?.ext).toBe('png')

  // The new slide goes in after slide 1 and becomes slide 2, so only that one is shown to the
  // model again. The last part, cut off below, is the request to check it.
  const second = await turn.make({ from: 'd2', edits: [{ after: 1, insert: [section] }] })
  expect(second.meta).toMatchObject({ id: 'd3', from: 'd2', slides: 3, changed: [2] })
  expect(lookOf(second).slice(0, -1)).toEqual([
    '[Tavrin: the slides of d3 that were drawn anew, as PowerPoint shows them]',
    'Slide 2:',
    'picture',
  ])
  // Removing a slide draws none anew, so there is nothing to look at.
  expect((await turn.make({ from: 'd3', edits: [{ slide: 1, remove: true }] })).look).toBeUndefined()
  // The file names nobody whom the deck no longer does.
  expect(written().author).toBe(undefined)
})

test('of two changes to one deck, the second version names the first, and how to have both', async () => {
  const turn = newTurn()
  await turn.make({ slides: [section, section] })
  // The first two calls both start from d1 and give d2 and d3, which is when the second must
  // mention the first. The third starts from d2, which has no other version.
  const change = (slide: number, from = 'd1') =>
    turn.make({ from, edits: [{ slide, set: { ...section, title: 'New' } }] })
  expect((await change(1)).text).not.toContain('a version of')
  expect((await change(2)).text).toMatch(/\nd2 is a version of d1, too, .* isn't in d3\..* from: "d2"/)
  expect((await change(2, 'd2')).text).not.toContain('a version of')
})

// Full: one reference, 20 slides singly and 16 on four sheets, which leaves 24 of 60. Compact: one
// reference and the four sheets, which leaves 44.
test.each([
  ['full', 1 + 20 + 4, ' (24 more not shown)]'],
  ['compact', 1 + 4, ' (44 more not shown)]'],
] as const)('of 60 slides a %s look shows %d pictures, the reference first', async (look, count, rest) => {
  const turn = newTurn({ look })
  await turn.add('png 9x9', 0, { look: true })
  const seen = lookOf(await turn.make({ slides: Array(60).fill(section) }))
  expect(seen.slice(0, 3)).toEqual([
    expect.stringContaining('the look the user asked for (i1)'),
    'picture',
    expect.stringContaining(rest),
  ])
  expect(seen.filter(part => part === 'picture')).toHaveLength(count)
})

// The first video is too big by itself. The fourth is as big as the second, which goes in, so what
// the file already holds counts too. The last is refused for its format.
test('what cannot go into the file, or is too small to read, is told and the deck is made', async () => {
  const turn = newTurn()
  const videos = [
    await turn.add('a.mp4', 250),
    await turn.add('b.mp4', 150),
    await turn.add('c.mov', 150),
    await turn.add('d.mp4', 150),
    await turn.add('e.webm', 1),
  ]
  // 400 against the 300 of `corner` gives the 75 % in the warning below.
  await turn.add('broken.png', 0, { from: 'pdf', pt: 400 })
  const { text, meta } = await turn.make({
    slides: [...videos.map(({ id }) => ({ layout: 'image', video: id })), { layout: 'image', image: 'i1' }],
  })
  expect(videos.map(({ ref }) => written().media.get(ref)?.ext)).toEqual([
    undefined,
    'mp4',
    'mov',
    undefined,
    undefined,
  ])
  // This is the video of 250 MB that stayed out of the file: its slide still has a poster in the
  // same place.
  expect(written().slides[0]?.els[0]).toMatchObject({ ...corner, poster: 'poster:0:0' })
  expect(text).toContain('; its videos play in the slide show.')
  // With its only video left out, the answer must not promise that videos play.
  const still = await turn.make({ slides: [{ layout: 'image', video: 'v5', author: 'Ann' }] })
  expect(still.text).not.toContain('its videos play')
  expect(still.text).toMatch(/What is wrong .*\n- slide 1 \(image\): "Ann" \(author\) isn't shown/)
  expect(text).toMatch(/\nNote: v1 is too big .*\(250\.0 MB\).*; v4 is too big .*; v5 is WEBM, /)
  expect(meta.warnings).toEqual([
    expect.stringMatching(/^i1 can't be read as a picture/),
    expect.stringMatching(/^slide 6 \(image\): i1 .* at 75 % .* about 6 pt/),
  ])
})

test('a template is written into, and one that cannot be read is named as the reason', async () => {
  const turn = newTurn({ templates: [{ id: 't1', ref: 'at', name: 'lab.pptx' }] })
  const make = () => turn.make({ template: 't1', slides: [section] })
  const parts = { slides: [] as TemplateParts['slides'], size: { cx: 4, cy: 3 }, media: {} } as TemplateParts
  vi.mocked(loadPptxTemplate, { partial: true }).mockResolvedValue({ name: 'lab.pptx', parts })
  expect((await make()).text).toContain('(in the template "lab.pptx")')
  expect(written().template).toMatchObject({ name: 'lab.pptx' })
  // The tool first opens the template for its page size and passes over a failure there; the error
  // surfaces when the deck is made.
  vi.mocked(loadPptxTemplate).mockRejectedValue(new Error('not a PowerPoint file'))
  expect(await make()).toMatchObject({ ok: false, meta: { error: '模板读不了：not a PowerPoint file' } })
})

test('a stop, a full disk or a wrong call leaves nothing behind', async () => {
  const turn = newTurn()
  // It writes before it throws, so there is a half-written file to clean up. The replacement
  // serves one call: the faulty slide below never gets as far as writing, so the second call uses
  // it up and the third has the usual mock.
  vi.mocked(writeDeck).mockImplementationOnce(async (_, path) => {
    writeFileSync(path, 'P')
    throw new Error('no space left')
  })
  const results = [
    await turn.make({ slides: [wrong] }),
    await turn.make({ slides: [section] }),
    await turn.make({ slides: [section] }, ({ progress }) => progress?.stage === '写入 PPT 文件' && turn.stop()),
  ]
  expect(results.map(({ ok, meta }) => !ok && meta.error)).toEqual([
    'slide 1 (bullets): bullets are needed',
    'no space left',
    '已停止',
  ])
  // Neither a file in the store nor an entry among the turn's decks may remain after any of the
  // three.
  expect([turn.stored(), turn.context.decks]).toEqual([[], []])
})
