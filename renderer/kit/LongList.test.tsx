/*
 * Renders 2000 items in a faked layout, since the test DOM measures nothing, and checks which of
 * them `LongList` draws.
 */
import { render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { LongList } from './LongList'

test('far down in a long list, what is seen is drawn, also while its dialog opens and is still smaller', () => {
  const [scale, scrolled, height] = [0.96, 50_000, 400]
  // Rectangles are scaled, `offsetHeight` below is not: 384 / 400 gives the list its 0.96 back.
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
    const isBox = this.classList.contains('box')
    return new DOMRect(0, isBox ? 0 : -scrolled * scale, 300, (isBox ? height : 80_000) * scale)
  })
  for (const name of ['offsetHeight', 'clientHeight'] as const) {
    vi.spyOn(HTMLElement.prototype, name, 'get').mockReturnValue(height)
  }
  const { container } = render(
    <div className="box" style={{ overflowY: 'auto' }}>
      <LongList items={Array.from({ length: 2000 }, (_, i) => `item ${i}`)} keyOf={item => item} heightOf={() => 40}>
        {item => item}
      </LongList>
    </div>,
  )
  const drawn = [...container.querySelectorAll('[data-long]')].map(({ textContent }) => textContent)
  // At 40 px each, 50,000 to 50,400 holds items 1250 to 1259; unscaled, drawing would stop at
  // 48,720, before item 1218.
  for (const seen of ['item 1250', 'item 1259']) expect(drawn).toContain(seen)
  expect(drawn.length).toBeLessThan(40)
})
