import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { footerElements } from './footer'

test("a talk's long title is cut at the foot after a whole word, rather than set over the number, or left out", () => {
  const title = 'How owls come back to all twelve valleys by summer'
  const footerIn = (w: number) => {
    const foot = { x: 700, y: 500, w, h: 20, size: 10 }
    const context = {
      theme: pickDeckTheme({ theme: 'clarity' }),
      page: usualPage,
      contentFrame: { x: 40, w: 880 },
      frame: { role: 'content', under: [], foot },
      m: { width: ([para]: Parameters<typeof runsOf>) => 5 * runsOf(para).length },
      languages: {},
    } as unknown as LayoutContext
    const [footer] = footerElements({ title, slides: [] }, 2, context)
    return footer?.t === 'text' ? footer.paras.map(runsOf).join() : undefined
  }
  expect([400, 150, 60].map(footerIn)).toEqual([title, 'How owls come back to all…', undefined])
})

const runsOf = ({ runs }: { runs: { text: string }[] }) => runsText(runs)
