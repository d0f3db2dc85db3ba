import { beforeAll, expect, test } from 'vitest'
import { fakeBridge } from '../../../tests/fake-bridge'
import { typesetter } from './formulas'
import { markdownNodes, updateChildren } from './nodes'
import { markdownBlocks } from './renderer'

beforeAll(async () => {
  fakeBridge()
  await typesetter.ready
})

function html(text: string): string {
  const box = document.createElement('div')
  box.append(markdownNodes(markdownBlocks(text).tokens))
  return box.innerHTML.trim()
}

test.each([
  ['**注意：**这里', '<strong>注意：</strong>这里'],
  ['见 https://a.b/c。谢谢', '>https://a.b/c</a>。谢谢'],
  ['a<br>b', 'a<br>b'],
  ['it costs $5 or $6', 'it costs $5 or $6'],
  ['$x$ and `$y$`', '<code>$y$</code>'],
  ['[[3]](https://a.b "the passage")', '<a class="cite" href="https://a.b" data-quote="the passage"'],
  ['[³](https://a.b)', 'rel="noreferrer">3</a>'],
  ['[song](https://a.b/c.mp3)', '<audio class="md-audio" src="https://a.b/c.mp3"'],
  ['![cat](zivel-file://att/a.png)', 'data-src="zivel-file://att/a.png"'],
  ['![clip](zivel-file://att/a.avi)', 'data-media-open="" role="button"'],
  ['- [x] done', '<li class="task-item"><span class="task done"'],
  ['| a | b |\n|---|---|\n| x | 1.5 kg |', '<td align="right">1.5 kg</td>'],
])('%j becomes %s', (text, part) => {
  expect(html(text)).toContain(part)
})

test('formulas are set', () => {
  expect(html('so $x^2$ is').match(/class="katex"/g)).toHaveLength(1)
  expect(html('$$\nx^2\n$$')).toContain('katex-display')
  expect(html('$\\href{javascript:alert(1)}{x}$')).not.toContain('href=')
})

test.each([
  '<script>alert(1)</script>',
  '<img src=x onerror=alert(1)>',
  '[x](javascript:alert(1))',
  '[x](JaVaScRiPt:alert(1))',
  '[x](data:text/html,<script>alert(1)</script>)',
  '![x](javascript:alert(1))',
  '![x" onerror="alert(1)](https://a.b/c.png)',
  '[x](https://a.b "q" onmouseover="alert(1)")',
  '[1](https://a.b/"onmouseover="alert(1))',
  '```html"><img src=x onerror=alert(1)>\nx\n```',
  '| <img src=x onerror=alert(1)> |\n|---|\n| <style>*{display:none}</style> |',
  '$<img src=x onerror=alert(1)>$',
])('nothing of %j runs', text => {
  const box = document.createElement('div')
  box.append(markdownNodes(markdownBlocks(text).tokens))
  const attributes = [...box.querySelectorAll('*')].flatMap(element => [...element.attributes])
  expect(box.querySelector('script, style, iframe, object, form')).toBeNull()
  expect(attributes.filter(({ name }) => name.startsWith('on'))).toEqual([])
  expect(attributes.filter(({ value }) => /^\s*(javascript|data:text)/i.test(value))).toEqual([])
})

test.each(['>', '- '])('%j over and over shows as it is', mark => {
  expect(html(`${mark.repeat(5000)}x`)).toMatch(/^<p>(&gt;|- )+x<\/p>$/)
})

test('what has not changed keeps its nodes when more is written', () => {
  const box = document.createElement('div')
  const write = (text: string) => updateChildren(box, markdownNodes(markdownBlocks(text).tokens))
  write('- ![a](https://a.b/c.png)\n- one tw')
  const picture = box.querySelector('img')
  write('- ![a](https://a.b/c.png)\n- one **two**\n- three')
  expect(box.querySelector('img')).toBe(picture)
  expect(box.innerHTML.trim()).toBe(html('- ![a](https://a.b/c.png)\n- one **two**\n- three'))
  write('one')
  expect(box.innerHTML.trim()).toBe('<p>one</p>')
})
