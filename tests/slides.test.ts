/*
 * Lets a scripted model cut figures from a paper, draw a diagram and build slide decks in the real
 * program. A test pastes a document if it needs one, sends the tool calls as a message, waits for
 * the closing words and checks what the tools told the model. The tests share one program and one
 * conversation of numbered results, so they must run in order: the last one starts from deck d2,
 * which the second one makes.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { talk } from '../main/slides/deck/deck.fixture'
import { settingsDefaults } from '../shared/settings/settings'
import { browserProcess, type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEndsWith, pasteFile, say, workIn } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

const folder = mkdtempSync(join(tmpdir(), 'talks-'))
let service: ModelService
let program: RunningProgram

beforeAll(async () => {
  // The service comes first, as the program's settings point to it.
  service = await startModelService()
  const workspace = { ...settingsDefaults.workspace, folders: [folder] }
  program = await startProgram({
    settings: { ...service.settings, workspace, onboarded: true, introSeen: true, language: 'en' },
  })
  await workIn(program.page, folder)
})
afterAll(async () => {
  await program.stop()
  service.stop()
  await removeFolder(folder)
})

async function pasteDocument(name: string): Promise<void> {
  await pasteFile(program.page, name, readFileSync(join(import.meta.dirname, 'documents', name)))
  // The composer shows a count of pages or slides once the file has been read; only then may a
  // message refer to it.
  await program.page
    .locator('.composer')
    .getByText(/\d+ (page|slide)/)
    .waitFor()
}

/** Sends the steps and answers what the model had been told by its tools when it ended. */
async function work(ending: string, ...steps: string[]): Promise<string[]> {
  // Each call in these tests has an ending of its own, so an earlier answer in the thread is not
  // taken for this one.
  await say(program.page, ...steps, `#say ${ending}`)
  await answerEndsWith(program.page, ending)
  return service.toolResults()
}

/** How many of these pictures the window has really loaded. */
function loaded(selector: string): Promise<number> {
  // A broken or unfinished picture has a naturalWidth of 0. With no match this gives 0 at once
  // instead of waiting, so callers poll it.
  return program.page
    .locator(selector)
    .evaluateAll(pictures => pictures.filter(picture => (picture as HTMLImageElement).naturalWidth > 0).length)
}

test('the figures of a paper are cut out, and a diagram is drawn beside them', async () => {
  await pasteDocument('paper-two-columns.pdf')
  const told = await work(
    'Four pictures.',
    call('pdf_figures', { file: 'f1' }),
    call('draw_figure', { mermaid: 'flowchart LR\n Ships --> Harbour' }),
  )
  // The three figures take i1 to i3, which makes the diagram i4.
  expect(told).toEqual([
    expect.stringMatching(/^Done: 3 cut out of f1.*\n- i1 · Fig\. 1 · page 1/),
    expect.stringMatching(/^Done: i4 — a 2400×/),
  ])
  await expect.poll(() => loaded('.thread img[src$=".png"]')).toBe(4)
})

test('they go on slides; the deck is changed in a later answer, also after the hidden browser has been killed', async () => {
  const made = await work('The talk.', call('make_slides', { slides: talk.slice(0, 7) }))
  expect(made.at(-1)).toMatch(/^Done: d1 — 7 slides/)
  await expect.poll(() => loaded('.deck-thumb img')).toBeGreaterThan(3)

  const many = Array(50).fill({ layout: 'section', title: 'Part' })
  // Not awaited yet: the kill below has to happen while this deck of 7 + 50 slides is being drawn.
  const killed = work('It broke.', call('make_slides', { from: 'd1', edits: [{ after: 7, insert: many }] }))
  // Without this wait the browser could die before the drawing has begun.
  await program.page.getByText('Drawing the slides').waitFor()
  process.kill(browserProcess(program.root, 'hidden'), 'SIGKILL')
  // The failure reaches the model as the result of its tool, and the answer still comes to its
  // end.
  expect((await killed).at(-1)).toMatch(/^Error: the slide/)

  // Starts from d1 again: 7 − 1 = 6 slides. The new deck is d2, so the failed attempt has used up
  // no number.
  const changed = await work('Shorter.', call('make_slides', { from: 'd1', edits: [{ slide: 2, remove: true }] }))
  expect(changed.at(-1)).toMatch(/^Done: d2 — 6 slides .* changed from d1\./)
})

test('a PowerPoint file that is sent becomes the template of the deck', async () => {
  await pasteDocument('talk.pptx')
  const told = await work('In your template.', call('make_slides', { from: 'd2', template: 't1' }))
  // Requests without tools are passed over; the last one with tools must describe the template to
  // the model.
  expect(JSON.stringify(service.requests.findLast(({ body }) => body.tools)?.body)).toContain('— 16:9 · typefaces: ')
  expect(told.at(-1)).toMatch(/^Done: d3 — 6 slides \(in the template "talk.pptx"\)/)
})
