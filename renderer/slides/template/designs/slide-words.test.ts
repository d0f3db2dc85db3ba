import { expect, test } from 'vitest'
import { prefixes, shape } from '../../../../shared/office/template.fixture'
import type { TextElement } from '../../../../shared/slides/elements'
import { children, descendants, rootOf } from '../nodes'
import { withWords } from './slide-words'

test('under a quote, a name keeps the free line before it, and what that person does is not bold as that is', () => {
  const line = (text: string, look: string) => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`
  const old = [line('“Owls!”', 'sz="3200"'), '<a:p/>', line('Bo', 'sz="2000" b="1"'), line('Ranger', 'sz="2000" b="0"')]
  const body = `<p:txBody><a:bodyPr/>${old.join('')}</p:txBody>`
  const node = children(rootOf(`<p:t ${prefixes}>${shape('', body)}</p:t>`))[0]
  if (!node) throw new Error('no shape')
  const paras = ['“Bats!”', 'Ann', 'Cook'].map((text, i) => ({ runs: [{ text }], before: i === 1 ? 24 : 0 }))
  withWords(
    node,
    { t: 'text', x: 0, y: 0, w: 9, h: 9, size: 32, line: 40, color: '#000000', paras } as TextElement,
    1 / 12700,
  )
  const written = descendants(node, 'p')
  expect(written.map(one => descendants(one, 'rPr')[0]?.getAttribute('b'))).toEqual([null, '1', '0'])
  expect(written.map(one => descendants(one, 'spcBef').length)).toEqual([0, 1, 0])
})
