/*
 * Checks that changes a user made to a deck's file are told to the model before a new version is
 * made, and told once. Each test works on real files in a temporary folder, since changedDeck and
 * assertKnown look at the stored file itself. The calls within a test build on each other: what
 * was told is remembered in the context, so their order and step numbers matter.
 */
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { AttachmentStore, storeFile } from '../../shell'
import type { Slides } from '../setup'
import { turnOn } from '../tools.fixture'
import { assertKnown, changedDeck } from './changed-deck'

test('what the user did to a deck in PowerPoint is told before a new version is made', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'deck-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const attachments = new AttachmentStore(folder)
  const src = await storeFile({ attachments }, 'a.pptx', Buffer.from('as made'))
  // The 7 bytes are the length of "as made", so the record fits the file until change rewrites it.
  const deck = { id: 'd1', spec: '', title: 'Talk', slides: 1, src, bytes: 7 }
  const change = (words: string) => writeFileSync(attachments.attachmentPathOfRef(src) ?? '', words)
  const { context } = turnOn({ attachments } as Slides, { decks: [deck] })
  const known = (step: number) => assertKnown('d1', step, context)
  await known(0)
  change('with a title of their own')
  const told = /changed the file of d1 since.*<deck>\nwith a title of their own\n<\/deck>/s
  expect(await changedDeck(deck, context)).toMatch(told)
  // The same words were already told by changedDeck just above, without a step, so the call goes
  // through.
  await known(0)
  change('with another title')
  // The first refusal of step 1 carries the new words. The second call of that step is refused
  // too, but only points to the answer before, because the remembered step is still 1; in step 2
  // nothing holds it up.
  await expect(known(1)).rejects.toThrow(/^nothing was made yet.*another title/s)
  await expect(known(1)).rejects.toThrow(/^nothing was made yet.*the call before/) // written before that was read
  await known(2) // it is told once
})

test('what the user still does in the file of an older version is told, too', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'deck-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const attachments = new AttachmentStore(folder)
  const made = async (id: string, from?: string) => {
    const src = await storeFile({ attachments }, 'a.pptx', Buffer.from('as made'))
    const spec = await storeFile({ attachments }, 'slides.json', Buffer.from('{}'))
    return { id, from, spec, title: 'Talk', slides: 1, src, bytes: 7 }
  }
  const change = ({ src }: { src: string }, words: string, at: number) => {
    const path = attachments.attachmentPathOfRef(src) ?? ''
    writeFileSync(path, words)
    // Sets the file's time by hand, in seconds as utimesSync takes them, so the test doesn't hang
    // on how fast it runs.
    utimesSync(path, at, at)
  }
  const now = Date.now() / 1000
  const decks = [await made('d1'), await made('d2', 'd1')]
  const [older] = decks
  const { context } = turnOn({ attachments } as Slides, { decks })
  // A minute before d2 was made, so d1 counts as already taken in and is passed over; a minute
  // after, further down, it is newer than d2's spec and has to be told.
  if (older) change(older, 'taken in long ago', now - 60)
  await assertKnown('d2', 0, context)
  if (older) change(older, 'in the window that was still open', now + 60)
  await expect(assertKnown('d2', 1, context)).rejects.toThrow(/changed the file of d1 since.*still open/s)
  await assertKnown('d2', 2, context)
})
