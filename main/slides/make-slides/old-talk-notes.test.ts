/*
 * Checks which sentences come out for pictures and drawings that new slides keep from their
 * template. The template, the decks and the laid slides are made by hand and cast, with little
 * more than the fields that the code under test reads. `noteOn` pairs each slide's spec with the
 * pictures on it and joins the notes, so an empty string means that there was nothing to tell.
 */
import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { LaidSlide } from '../../../shared/slides/elements'
import type { NamedDesign } from '../../../shared/slides/template-designs'
import type { LoadedTemplate } from '../pptx'
import { keptOfOldTalk } from './old-talk-notes'

test('the pictures that stay on new slides are named, as nobody else knows whether they suit the talk', () => {
  const title = { kind: 'title', order: 0, letters: 40 } as const
  const barn = { kind: 'picture', order: 1, letters: 0, housePicture: 'barn.jpg', prompt: 'The old barn' } as const
  // Names can come from what a design shows, from the prompt of a place with a house picture, or
  // from `told` below; each source is used once.
  const designs: NamedDesign[] = [
    {
      name: 'slide 1',
      part: 'a',
      slide: 's1',
      places: [title],
      shows: [{ said: 'Owl Valley', picture: 'valley.jpg' }],
    },
    { name: 'Barn', part: 'b', places: [title, barn] },
    { name: 'slide 4', part: 'a', slide: 's4', places: [title], onlyFor: 'drawings' },
  ]
  // Order matters: valley.jpg stands first and has a `where`, hence "-p1". The owl and the dusk
  // have none and get no such hint, and the logo has no name to tell.
  const told = [
    { part: 'valley.jpg', where: 'on 2 slides' },
    { part: 'owl.png', thing: 'Owl' },
    { part: 'dusk.jpg', onCover: 'Owls at dusk' },
    { part: 'logo.png', where: 'on 9 slides' },
  ]
  const template = { parts: { designs, slides: [] }, pictures: { told } } as unknown as LoadedTemplate
  /** What each slide is, and the pictures on it. */
  const noteOn = (...slides: [slide: object, ...pictures: string[]][]) => {
    // The pictures stand only in the laid slide, not in its spec, unless a test names them there
    // too. That difference tells kept pictures from those asked for.
    const laid = slides.map(([, ...pictures]) => ({ els: pictures.map(src => ({ t: 'image', src })) }))
    const deck = { slides: slides.map(([slide]) => slide) } as unknown as DeckSpec
    return keptOfOldTalk(laid as unknown as LaidSlide[], deck, template).join()
  }
  const quote = { layout: 'quote', quote: 'Owls are quiet.' }
  expect(noteOn([quote, 'tpl:valley.jpg', 'tpl:owl.png'], [quote, 'tpl:barn.jpg'], [quote, 'tpl:dusk.jpg'])).toContain(
    'stay: "Owl Valley" (without it: "-p1" after the template\'s id), "Owl" on slide 1, "The old barn" on slide 2, "Owls at dusk" on slide 3. ',
  )
  // A logo says nothing of the old talk, and this owl was asked for.
  expect(noteOn([quote, 'tpl:logo.png'], [{ layout: 'image', image: 'tpl:owl.png' }, 'tpl:owl.png'])).toBe('')
  // No picture is on this slide: the design's `onlyFor` alone brings the note.
  expect(noteOn([{ layout: 'design', design: 'slide 4' }])).toContain('drawings at the parts on slide 1')
})
