/*
 * Sets three layouts with a title column against one wide layout for tables, and checks that the
 * content frame keeps the column though two of the three slides use the wide one.
 */
import { expect, test } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import { design, framesOf } from '../template.fixture'

/**
 * The title ends at 40 + 230 = 270, left of the body at 340, and reaches below the body's top.
 */
const column = placeholder('title', [40, 40, 230, 280])
const beside = [column, placeholder('body', [340, 40, 580, 420])]

test.each([
  ['with its title on top', [placeholder('title', [40, 30, 880, 60]), placeholder('body', [40, 110, 880, 380])]],
  [
    'with a narrow strip for a turned title',
    [placeholder('title', [10, 40, 50, 460]), placeholder('body', [90, 40, 830, 440])],
  ],
])(
  'where titles have a column of their own, new slides do, and don’t stand on the one roomy page %s',
  async (_, wide) => {
    const look = design('m', { obj: beside, titleOnly: [column], chart: beside, twoObj: beside, tbl: wide })
    const slides = ['tbl', 'chart', 'tbl'].map(type => ({
      shapes: [placeholder('title', undefined, 'Owls')],
      layout: `m/${type}`,
    }))
    const { content } = await framesOf(look, slides)
    // The width tells them apart: a title on top also starts at 40, but is 880 wide.
    expect(content.title).toMatchObject({ x: 40, w: 230 })
  },
)
