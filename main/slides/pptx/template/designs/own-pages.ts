import type { ColumnContent, SlideSpec, TableSpec } from '../../../../../shared/slides/deck'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { toldDesigns } from './describe-designs'

export interface OwnPage {
  name: string
  /** A slide of the template, by its path, or a page of ours in one of its designs. */
  shows: string | SlideSpec
}

/** What fits into one picture. */
const most = 16

/**
 * The template's pages: the designs that the model is told of, each as a finished slide has it, or else with its prompts.
 * The other slides show what its people do besides.
 */
export function ownPages(parts: TemplateParts): OwnPage[] {
  const designs = toldDesigns(parts.designs ?? [])
  const told = designs.map(design => ({
    design,
    example: parts.slides.find(({ part, layout }) =>
      design.slide ? part === design.slide : layout === design.part && !designs.some(({ slide }) => slide === part),
    ),
  }))
  const used = told.filter(({ example }) => example)
  const others = parts.slides.filter(slide => !told.some(({ example }) => example === slide))
  const quote = parts.designs?.find(({ isForQuotes }) => isForQuotes)
  const unused = told.filter(({ example }) => !example).slice(0, Math.max(0, most - used.length - others.length))
  return [
    ...told.flatMap((one): OwnPage | [] => {
      const { design, example } = one
      if (example) return { name: design.name, shows: example.part }
      return unused.includes(one) ? { name: design.name, shows: withPrompts(design) } : []
    }),
    ...others.map(({ part }) => ({ name: part === quote?.slide ? 'layout quote' : "(can't be chosen)", shows: part })),
  ].slice(0, most)
}

function withPrompts({ name, places }: NamedDesign): SlideSpec {
  const contents = places.map(({ kind, prompt, housePicture }): ColumnContent => {
    if (kind === 'picture') return housePicture ? {} : { image: anyPicture }
    if (kind === 'chart') return { chart: anyChart }
    if (kind === 'table') return { table: anyTable }
    return kind === 'room' ? {} : { text: prompt || (kind === 'figure' ? '00' : kind) }
  })
  const [title, ...rest] = places[0]?.kind === 'title' ? contents : [{}, ...contents]
  return { layout: 'design', design: name, title: title?.text ?? '', places: rest }
}

const anyPicture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="900"><rect width="1600" height="900" fill="#B8BEC6"/></svg>')}`

const anyChart: ColumnContent['chart'] = {
  type: 'bar',
  labels: ['A', 'B', 'C', 'D'],
  series: [{ name: '', values: [3, 5, 4, 7] }],
}

const anyTable: TableSpec = { header: ['A', 'B', 'C'], rows: Array(3).fill(['1', '2', '3']) }
