/*
 * Runs withFormulas over snippets and expects a result that matches a pattern from start to end
 * or, where the row has undefined, the input back unchanged.
 */
import { expect, test } from 'vitest'
import { withFormulas } from './formulas'

test.each([
  ['<p>$$a^2 &lt; b$$</p>', /^<p><span class="katex"><math [^>]*display="block".*<\/p>$/s],
  ['Here $X\\beta$, $n$ and \\(p = 1\\)', /^Here <span.*<\/span>, <span.*<\/span> and <span.*<\/span>$/s],
  ['$5 and $6, $A$1, US$5–$6, $HOME_DIR:$PATH', undefined],
  ['<style>a::after { content: "$x^2$" }</style><pre>$x^2$</pre><a title="$x^2$">$\\nonsense{$</a>', undefined],
])('of %s only formulas are set', async (html, set) => {
  expect(await withFormulas(html)).toEqual(set ? expect.stringMatching(set) : html)
})
