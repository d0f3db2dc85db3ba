import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { NamedDesign } from '../../../shared/slides/template-designs'
import type { LoadedTemplate } from '../pptx'
import { keptOfOldTalk } from './old-talk-notes'

test('the pictures that stay on new slides are named, as nobody else knows whether they suit the talk', () => {
  const title = { kind: 'title', order: 0, letters: 40 } as const
  const barn = { kind: 'picture', order: 1, letters: 0, housePicture: 'barn.jpg', prompt: 'The old barn' } as const
  const shows = [{ said: 'Owl Valley in May', picture: 'valley.jpg' }]
  const designs: NamedDesign[] = [
    { name: 'slide 1', part: 'a', slide: 's1', places: [title], shows },
    { name: 'Barn', part: 'b', places: [title, barn] },
    { name: 'slide 4', part: 'a', slide: 's4', places: [title], onlyFor: 'drawings' },
  ]
  const slides = ['slide 1', 'Barn', 'Barn'].map((design, i) => {
    return { layout: 'design', design, title: 'Owls', places: i === 2 ? [{ svg: '<svg/>' }] : [] }
  })
  const notesWithout = (...gone: string[]) => {
    const template = {
      parts: { designs, slides: [] },
      pictures: { told: [{ part: 'valley.jpg', where: 'on 2 slides' }] },
      gone,
    } as unknown as LoadedTemplate
    return keptOfOldTalk([], { slides } as unknown as DeckSpec, template)
  }
  expect(notesWithout()).toEqual([
    expect.stringContaining(
      'pictures stay: "Owl Valley in May" (without it: "-p1" after the template\'s id) on slide 1, "The old barn" on slide 2. ',
    ),
  ])
  expect(notesWithout('valley.jpg', 'barn.jpg')).toEqual([])
  slides.push({ layout: 'design', design: 'slide 4', title: 'Owls', places: [] })
  expect(notesWithout('valley.jpg', 'barn.jpg')).toEqual([expect.stringContaining('drawings at the parts on slide 4')])
  // On a cover, another slide may say what it shows.
  const cover = { name: 'Cover', part: 'c', slide: 's1', places: [title, { ...barn, prompt: undefined }] }
  const coverWith = (...places: object[]) => {
    const pictures = { told: [{ part: 'barn.jpg', onCover: 'Our barn' }] }
    const template = { parts: { designs: [cover], slides: [{ part: 's1', xml: '' }] }, pictures, gone: [] }
    const [slide] = [{ layout: 'design', design: 'Cover', title: 'Owls', places }]
    return keptOfOldTalk([], { slides: [slide] } as unknown as DeckSpec, template as unknown as LoadedTemplate).length
  }
  expect([coverWith(), coverWith({ svg: '<svg/>' })]).toEqual([1, 0])
})
