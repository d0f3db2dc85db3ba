/*
 * Renders `Markdown` with a fake bridge and checks that file names in code, pictures and links
 * open the right file in the preview. Each test first puts a current chat with one open folder
 * into the store, then clicks and reads `preview` back from the store.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { Markdown } from './Markdown'

// Queries on `screen` search the whole document, so leftovers of one test would be counted in the
// next.
afterEach(cleanup)

test('files that an answer names open beside the chat, if they are there', async () => {
  const main = fakeBridge({
    // The answer has one entry for each name, in the same order, with null for a file that isn't
    // there.
    findFiles: (names: string[]) =>
      names.map(name => (/^(?:out\/cv 2\.pdf|Makefile|服务 2\/bin\/serve)$/.test(name) ? `/desk/${name}` : null)),
  })
  setStoreState(() => ({ currentId: 'chat', cache: { chat: { folders: ['/desk'] } } }) as never)
  render(
    <Markdown
      idPrefix="a"
      text={
        'Made `out/cv 2.pdf:12`, not `gone.pdf`; `Array.map` and `x = 1.5 / 2` are code, `Makefile` and `服务 2/bin/serve:7` files.'
      }
    />,
  )
  // Names are looked up only after the text has stood still for a while, so the button has to be
  // awaited.
  fireEvent.click(await screen.findByRole('button', { name: 'out/cv 2.pdf:12' }))
  // The ":12" is no part of the path; it arrives as the line to open.
  expect(getStoreState().preview).toEqual({ path: '/desk/out/cv 2.pdf', name: 'cv 2.pdf', line: 12 })
  // The PDF, "Makefile" and "serve" are found. The missing file and the two pieces of code stay
  // plain.
  expect(screen.getAllByRole('button')).toHaveLength(3)
  expect(main.callsOf('findFiles')[0]?.[1]).toEqual(['/desk'])
})

test('a picture that lies in an open folder is shown, and opens beside the chat', async () => {
  const main = fakeBridge({
    findFiles: (names: string[]) => names.map(name => (name.startsWith('out/') ? `/desk/${name}` : null)),
    readFile: () => new Uint8Array(1),
  })
  // Fixed answers for the object URLs, as the single byte from `readFile` is no real picture.
  Object.assign(URL, { createObjectURL: () => 'blob:picture', revokeObjectURL: () => {} })
  setStoreState(() => ({ currentId: 'chat', cache: { chat: { folders: ['/desk'] } } }) as never)
  render(
    <Markdown
      idPrefix="a"
      text={'![Before](out/改 前.png) ![After](out/b.svg) ![Gone](gone.png) ![Talk](out/c.pdf)'}
    />,
  )
  const before = await screen.findByRole('img', { name: 'Before' })
  fireEvent.click(before)
  expect(getStoreState().preview).toEqual({ path: '/desk/out/改 前.png', name: '改 前.png' })
  // A picture that can't be drawn turns into a button with its description.
  fireEvent.error(await screen.findByRole('img', { name: 'After' })) // it is no picture
  expect(screen.getAllByRole('img')).toEqual([before])
  // The first button holds only the picture and so has no text. "Talk" is a PDF and was never
  // tried as a picture; "Gone" wasn't found and gets no button.
  expect(screen.getAllByRole('button').map(button => button.textContent)).toEqual(['', 'After', 'Talk'])
  // One read each for the PNG and the SVG, none for the PDF or the missing file.
  expect(main.callsOf('readFile')).toHaveLength(2)
})

test('a link to a file opens it beside the chat', async () => {
  fakeBridge({ findFiles: (names: string[]) => names })
  setStoreState(() => ({ currentId: 'chat', cache: { chat: { folders: ['C:\\'] } } }) as never)
  // The target has backslashes and a space in it, which standard Markdown would not accept as a
  // bare link target.
  render(<Markdown idPrefix="a" text={'Saved: [the offer](C:\\Mia Roth\\offer.pdf).'} />)
  fireEvent.click(await screen.findByRole('button', { name: 'the offer' }))
  expect(getStoreState().preview).toEqual({ path: 'C:\\Mia Roth\\offer.pdf', name: 'offer.pdf' })
})
