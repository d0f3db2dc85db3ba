import type { SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide } from '../../../shared/slides/elements'
import type { MediaIndex } from '../../../shared/tool'

/** The labels of a printed figure have about 8 points. Below this scale nobody in a room reads them. */
const leastScale = 1.15

/** Warns of figures out of a PDF that are shown too small, once for each on a slide. */
export function checkPdfFigureSizes(
  laid: readonly LaidSlide[],
  index: MediaIndex,
  written: readonly SlideSpec[],
): string[] {
  return laid.flatMap(({ els }, i) => {
    const warnings = new Map<string, string>()
    for (const image of els.filter(element => element.t === 'image')) {
      const { id, pt } = index.items.find(({ ref, from }) => ref === image.src && from === 'pdf') ?? {}
      if (!id || !pt || warnings.has(id)) continue
      const [left, , right] = image.crop ?? [0, 0, 0, 0]
      const scale = image.w / (pt * Math.max(0.05, 1 - left - right))
      if (scale >= leastScale) continue
      warnings.set(
        id,
        `slide ${i + 1} (${written[i]?.layout}): ${id} (cut out of the PDF) is shown at ${Math.round(scale * 100)} % of its size in print — its labels come out about ${Math.max(3, Math.round(8 * scale))} pt, too small to read; show it bigger, or only the part that matters (cut out with pdf_page box), bigger`,
      )
    }
    return [...warnings.values()]
  })
}
