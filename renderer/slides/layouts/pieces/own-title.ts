/*
 * Draws a slide's title in one of several looks, together with its ornaments and the logo, and
 * tells where it ends. ownTitle picks the look, shrinks the words until they take two lines at
 * most, and hands the measured block to the look's draw function. That returns the lower end first
 * and then the layers from back to front. Widths set aside before measuring, for the logo and the
 * ornaments, have to match what the look draws later.
 */
import type { TitleLook } from '../../../../shared/slides/deck'
import type { Box, ImageElement, SlideElement } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext, Logo } from '../context'
import { shrink } from './fit'
import { bottomOf } from './geometry'
import { white } from './ink'
import { bar, type Layer, layers, rect } from './shapes'
import { heading, paragraph, spaced, type TextBlock, textAt } from './text'

/** What a look has to draw with. */
interface Drawn {
  block: TextBlock
  /** Where the words start, clear of the logo. */
  x: number
  color: string
  /** The left edge of an ornament of that width: under the start of the title, or under its middle. */
  leftOf(w: number): number
}

interface Look {
  /**
   * The theme colour of the words, used where the theme has no titleColor.
   */
  ink: keyof Pick<DeckTheme, 'text' | 'accent' | 'onAccent'>
  /** How much of the width its ornaments take. */
  inset?: number
  /**
   * The bottom is a number in front of the layers, so that ownTitle can split it off.
   */
  draw(title: Drawn, context: LayoutContext): [bottom: number, ...Layer[]]
}

const looks: Record<TitleLook, Look> = {
  band: {
    ink: 'onAccent',
    draw({ block, x, color }, context) {
      // The band grows with the title, with 17 above and below it: a block 60 high gives 94, and
      // the reported bottom is 86, 8 above the band's edge.
      const h = Math.max(66, block.h + 34)
      // The band places the logo itself, in the middle of its height and on a white plate;
      // ownTitle leaves out the corner logo for this look.
      const logo = context.logo && logoAt((h - context.logo.h) / 2, context.logo, context)
      return [
        h - 8,
        rect({ x: 0, y: 0, w: context.page.w, h }, context.theme.accent, { name: 'Band' }),
        textAt('Title', block, x, (h - block.h) / 2, color),
        logo && [logoBack(logo, 8, 6, 6), logo],
      ]
    },
  },
  tab: {
    ink: 'onAccent',
    inset: 40,
    draw({ block, color, leftOf }, context) {
      const { m, theme, contentFrame } = context
      const oneLine = block.h <= block.line + 1
      // A title of one line gets a tab as wide as its words, with 2 to spare. One that wraps keeps
      // the width it was measured with, since another width could break its lines elsewhere.
      const w = oneLine ? Math.min(block.w, m.width(block.paras, { ...heading, size: block.size }) + 2) : block.w
      // The 40 are 20 on both sides of the words and equal this look's inset, so the widest tab
      // still fits the room. The words start at 32, which leaves 10 above and below them.
      const tab = { x: leftOf(w + 40), y: 22, w: w + 40, h: block.h + 20 }
      return [
        bottomOf(tab) + 5,
        rect(tab, theme.accent, { name: 'Title Block' }),
        textAt('Title', { ...block, w }, tab.x + 20, 32, color),
        rect({ ...contentFrame, y: bottomOf(tab), h: 5 }, theme.line, { name: 'Rule' }),
      ]
    },
  },
  underline: {
    ink: 'accent',
    draw({ block, x, color, leftOf }, { theme, contentFrame }) {
      const y = 34 + block.h + 12
      // The accent is 3 high and starts 1 above the thin rule, so it covers it evenly and ends at
      // y + 2.
      return [
        y + 2,
        textAt('Title', block, x, 34, color),
        rect({ ...contentFrame, y, h: 1 }, theme.line, { name: 'Rule' }),
        rect({ x: leftOf(72), y: y - 1, w: 72, h: 3 }, theme.accent, { name: 'Accent' }),
      ]
    },
  },
  bar: {
    ink: 'text',
    inset: 18,
    // The words move 18 to the right of the stroke. The inset of 18 has already made the block
    // narrower, so its right edge stays within the room.
    draw: ({ block, x, color }, { theme }) => [
      40 + block.h,
      bar({ x, y: 43, w: 5, h: Math.max(8, block.h - 6) }, theme.accent, 'Accent'),
      textAt('Title', block, x + 18, 40, color),
    ],
  },
  plain: { ink: 'accent', draw: ({ block, x, color }) => [40 + block.h, textAt('Title', block, x, 40, color)] },
  mark: {
    ink: 'text',
    draw: ({ block, x, color, leftOf }, { theme }) => [
      46 + block.h,
      bar({ x: leftOf(26), y: 34, w: 26, h: 4 }, theme.accent, 'Accent'),
      textAt('Title', block, x, 46, color),
    ],
  },
}

/** The title of a slide without a template, in the look of its deck. */
export function ownTitle(text: string, context: LayoutContext): { els: SlideElement[]; bottom: number } {
  const { m, theme, logo, contentFrame: frame } = context
  const name = theme.look ?? (theme.band ? 'band' : 'mark')
  const { ink, inset = 0, draw } = looks[name]
  // The bar look is never centred, because its stroke stands at the left edge of the block.
  const centred = theme.titleAlign === 'c' && name !== 'bar'
  const logoRoom = logo ? logo.w + 24 : 0
  // A centred title gives up the logo's room on both sides, or its middle would shift. With a
  // frame 880 wide and a logo of 76, the room is 100: the words get 680 and start 100 in, around
  // the frame's middle at 440.
  const w = frame.w - (centred ? 2 : 1) * logoRoom - inset
  const paras = [paragraph(text, ink === 'onAccent' ? theme.onAccent : theme.accent, { align: centred ? 'c' : 'l' })]
  const [block, fits] = shrink(
    name === 'band' ? { from: 24, to: 18 } : { from: 26, to: 19 },
    size => m.text(paras, w, { ...heading, ...spaced(size, 1.28) }),
    ({ h, line }) => h <= 2 * line + 1,
  )
  // A title that is too long even at the smallest size is still drawn, and the bottom follows its
  // real height.
  if (!fits) context.warn('the title is too long for two lines — shorten it')

  const x = frame.x + (centred ? logoRoom : 0)
  const leftOf = (width: number) => frame.x + (centred ? (frame.w - width) / 2 : 0)
  const [bottom, ...drawn] = draw({ block, x, color: theme.titleColor ?? theme[ink], leftOf }, context)
  const corner = logo && name !== 'band' && logoAt(name === 'underline' ? 30 : 32, logo, context)
  return { els: layers(drawn, corner), bottom }
}

function logoAt(y: number, logo: Logo, { contentFrame }: LayoutContext): ImageElement {
  return { ...logo, x: contentFrame.x + contentFrame.w - logo.w, y }
}

/** Logos are made for white paper. */
export function logoBack({ x, y, w, h }: Box, beside: number, above: number, radius: number): SlideElement {
  // The plate grows on all four sides: a logo of 80 by 40 with 8 beside and 6 above gets one of 96
  // by 52. It has to be layered before the logo.
  return rect({ x: x - beside, y: y - above, w: w + 2 * beside, h: h + 2 * above }, white, {
    radius,
    name: 'Logo Back',
  })
}
