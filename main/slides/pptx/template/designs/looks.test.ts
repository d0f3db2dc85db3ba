/*
 * Checks how the designs of a file with two looks are told and kept, on made-up masters and slides
 * that are linked only by the path of a layout, such as "New page". One test marks rare looks and
 * reads the text that describes the designs. The other narrows the file to one look and then
 * brings back the rest.
 */
import { expect, test } from 'vitest'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { describeDesigns } from './describe-designs'
import { withOtherLooks, withRareLooks } from './looks'

const part = (path: string) => ({ part: path, xml: '', rels: {} })
const master = (look: string) => ({ look, theme: '', master: part(look), layouts: [part(`${look} page`)] })
const [fresh, old] = [master('New'), master('Old')]
const slidesIn = (...looks: string[]) =>
  looks.map((look, i) => ({ ...part(`slide${i + 1}`), layout: `${look} page`, charts: [] }))
const slides = slidesIn('New', 'New', 'New', 'Old', 'New', 'New')
const form = (slide: number, look: string): NamedDesign => ({
  name: `slide ${slide}`,
  part: `${look} page`,
  slide: `slide${slide}`,
  isForm: true,
  places: [{ kind: 'text', order: 0, letters: 40 }],
})
const forms = [form(4, 'Old'), form(5, 'New')]

test('a design whose look few slides have is told as such, and not to be taken first', () => {
  const told = (all: typeof slides) => describeDesigns(withRareLooks(forms, [fresh, old], all)).join('\n')
  expect(told(slides)).toMatch(/have drawn "slide 5"\..*Few of its slides have the look of "slide 4":/s)
  // Two old slides of six are more than a quarter, 1.5, so the look is no longer rare. The single
  // one above was, as neither the first nor the last slide had it.
  expect(told(slidesIn('New', 'Old', 'New', 'Old', 'New', 'New'))).toMatch(/have drawn "slide 4", "slide 5"\./)
})

test('in a chosen look, designs of the others keep their names, and only its own cover is taken unasked', () => {
  const cover = { ...form(1, 'New'), end: 'cover' as const }
  const layout = { ...form(1, 'Old'), name: 'Cover', slide: undefined }
  const size = { cx: 12192000, cy: 6858000 }
  const whole: TemplateParts = {
    ...fresh,
    size,
    others: [old],
    slides,
    designs: [cover, { ...cover, name: 'Cover' }, ...forms],
    media: {},
  }
  const alone = slides.filter(({ layout }) => layout === 'Old page')
  const read = {
    ...whole,
    ...old,
    others: [],
    slides: alone,
    designs: [layout, { ...form(1, 'Old'), slide: 'slide4' }],
  }
  const { designs = [], otherSlides = [], spare = [] } = withOtherLooks(read, whole)
  // The layout takes the place of the other look's "Cover". "slide 1" stays the other look's,
  // since the chosen design of that name has a slide. Own designs come first, and the other cover
  // loses its end.
  expect(designs.map(({ name, slide, end }) => [name, slide, end])).toEqual([
    ['Cover', undefined, undefined],
    ['slide 4', 'slide4', undefined],
    ['slide 1', 'slide1', undefined],
    ['slide 5', 'slide5', undefined],
  ])
  expect([otherSlides.length, spare.map(({ master }) => master.part)]).toEqual([5, ['New']])
})
