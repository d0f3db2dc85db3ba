import type { Pictures } from '../../../desktop'
import { slidesPage } from '../../../shared/helper-pages/slides'
import { type Box, type Size, usualPage } from '../../../shared/slides/elements'
import type { JobPayload, JobResult, JobType, SlidesJob } from '../../../shared/slides/jobs'
import { answerHelperPage, JobPage, type OpenJobPage, type Program } from '../../shell'

/** Pixels of a photograph to a point of the page: formulas and charts stay sharp on a large screen. */
export const pageScale = 3

/** Milliseconds. A PDF may have hundreds of pages. */
const timeLimitOf = (type: JobType) => (type.startsWith('pdf:') ? 180_000 : 90_000)

/** The window, while one operation has it. */
export interface SlidesPage {
  send<Type extends JobType>(type: Type, payload: JobPayload<Type>): Promise<JobResult<Type>>
  /** The page as the last job left it. A PNG is transparent where nothing is drawn. */
  photograph(options: { area: Box; scale: number; jpeg?: number }): Promise<Uint8Array>
  /** Before the first photograph: nothing is drawn beyond the page, which has the size that the last one needed. */
  resize(size: Size): void
}

/** The hidden page that lays out and draws: slides, figures, pages of PDFs. Stopped work fails with its signal's reason. */
export class SlidesWindow {
  readonly pictures: Pictures
  private readonly jobs: JobPage<SlidesJob, unknown>

  constructor(program: Pick<Program, 'platform' | 'appDir' | 'onMainWindowClosed'>) {
    this.pictures = program.platform.pictures
    this.jobs = new JobPage(program, {
      table: slidesPage,
      name: 'the slides window',
      look: { size: sizeOf(usualPage), scale: pageScale, transparent: true },
      idleMs: Number(process.env.TAVRIN_SLIDES_IDLE_MS) || 60_000,
    })
    answerHelperPage(program.platform.channels, slidesPage, this.jobs.handlers)
  }

  /** For jobs and photographs that belong together: nothing else is drawn between them. */
  use<T>(operation: (page: SlidesPage) => Promise<T>, signal?: AbortSignal): Promise<T> {
    return this.jobs.use(open => operation(slidesPageOf(open, signal)), signal)
  }

  queueSlidesJob<Type extends JobType>(
    type: Type,
    payload: JobPayload<Type>,
    signal?: AbortSignal,
  ): Promise<JobResult<Type>> {
    return this.use(page => page.send(type, payload), signal)
  }
}

const sizeOf = ({ w, h }: Size) => ({ width: w, height: h })

function slidesPageOf({ page, start }: OpenJobPage<SlidesJob, unknown>, signal?: AbortSignal): SlidesPage {
  let size: Size | undefined
  return {
    async send(type, payload) {
      signal?.throwIfAborted()
      const { result, giveUp } = start({ ...payload, type } as SlidesJob, timeLimitOf(type))
      const stop = () => giveUp(signal?.reason)
      signal?.addEventListener('abort', stop)
      return (await result.finally(() => signal?.removeEventListener('abort', stop))) as JobResult<typeof type>
    },
    async photograph({ area, ...options }) {
      // What was shown since it got another size would be photographed with fewer pixels.
      if (size) page.resize(sizeOf(size))
      const bytes = await page.photograph({ ...options, area: { x: area.x, y: area.y, ...sizeOf(area) } })
      if (bytes.length === 0) throw new Error('the slide could not be drawn')
      return bytes
    },
    resize(to) {
      size = to
      page.resize(sizeOf(to))
    },
  }
}
