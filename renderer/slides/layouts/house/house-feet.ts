import { ellipsize } from '../../../../shared/basics/values'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import type { DeckDesigns, PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { liesInside } from '../pieces/geometry'
import { designOf } from './house-page'

/**
 * On many a finished deck, the line at the foot is typed on each slide, and so one of the places that a model fills there.
 * Slides in other layouts have the same, and so have those where it was left out or only repeats the title. Where nothing
 * was written there, all have what the usual page shows.
 */
export function withOneFoot(
  { slides, title, footer: wanted }: Pick<DeckSpec, 'slides' | 'title' | 'footer'>,
  designs: DeckDesigns | undefined,
  foot: FrameBox | undefined,
): { slides: SlideSpec[]; footer?: string } {
  const isFoot = ({ kind, box }: PlaceLook) => kind === 'text' && !!foot && liesInside(foot, box, 6)
  const placed = slides.map(slide => {
    const places = designOf(slide, designs)?.places ?? []
    const at = places.findIndex(isFoot) - Number(places[0]?.kind === 'title')
    const content = slide.layout === 'design' && at >= 0 ? slide.places?.[at] : undefined
    return { slide, at, text: content && 'text' in content ? content.text?.trim() : undefined }
  })
  const texts = placed.flatMap(({ text }) => text || [])
  const timesOf = (text: string) => texts.filter(other => other === text).length
  // What stands there once may be the source of that slide.
  const telling = texts.filter(text => text !== title && (text.includes(title) || timesOf(text) > 1))
  const isPlain = !!foot && !foot.around && !foot.counted && !foot.isAfterTitle
  const usual =
    isPlain && placed.some(({ at }) => at >= 0) ? (wanted ?? foot.words ?? ellipsize(title.trim(), 60)) : undefined
  const [footer = texts.find(text => text === title) ?? usual] = telling.toSorted((a, b) => timesOf(b) - timesOf(a))
  if (!footer) return { slides }
  return {
    footer,
    slides: placed.map(({ slide, at, text }) => {
      if (slide.layout !== 'design' || at < 0 || slide.footer === false || (text && text !== title)) return slide
      const places = Array.from(
        { length: Math.max(at + 1, slide.places?.length ?? 0) },
        (_, i) => slide.places?.[i] ?? {},
      )
      return { ...slide, places: places.with(at, { text: footer }) }
    }),
  }
}
