/*
 * Feeds Markdown through the renderer and checks what comes out: as a piece of HTML, as nodes
 * counted by a selector, or as attributes collected from the whole tree. Rows about backslash
 * notations go through `normalizeMathDelimiters` first, while those that use `html` are read as
 * they stand. The typesetter has to be loaded before the first test. What was allowed from the web
 * is state that outlives a call, so the test that sets it also starts a new chat.
 */
import { beforeAll, expect, test } from 'vitest'
import { fakeBridge } from '../../../tests/fake-bridge'
import { allowFromWeb, newChat } from '../../state'
import { BlockReader } from './block-reader'
import { renderMath, typesetter } from './formulas'
import { normalizeMathDelimiters } from './math'
import { markdownNodes, updateChildren } from './nodes'
import { markdownBlocks, markdownHtml } from './renderer'
import { richCopyOf } from './rich-copy'

// Until the typesetter has loaded, `renderMath` gives back the escaped source, and the checks for
// typeset output would fail.
beforeAll(async () => {
  fakeBridge()
  await typesetter.ready
})

/**
 * Leaves out `normalizeMathDelimiters`, so only dollars make formulas here. The nodes are turned
 * back into a string, which shows attributes and entities as the DOM writes them, not as the
 * renderer did.
 */
function html(text: string): string {
  const box = document.createElement('div')
  box.append(markdownNodes(markdownBlocks(text).tokens))
  return box.innerHTML.trim()
}

// Each row gives a text and a part that its HTML must contain; the rest stays open. Bars in tables
// are a delicate case: the row with `$P(A|B)$` counts three cells under a head of two, so its
// inner bar is hidden before the table is cut. `|$5|$x|` has just the two it should have and is
// left alone, though a formula could be read across its bar.
test.each([
  ['**注意：**这里', '<strong>注意：</strong>这里'],
  ['见 https://a.b/c。谢谢', '>https://a.b/c</a>。谢谢'],
  ['5~10元，重20~30克，~~贵~~', '5~10元，重20~30克，<del>贵</del>'],
  ['2*3*4=24, 2**3**2=512, *so*', '2*3*4=24, 2**3**2=512, <em>so</em>'],
  ['a<br>b', 'a<br>b'],
  ['CO<sub>2</sub>, <sub onclick="x">3</sub>', 'CO<sub>2</sub>, &lt;sub onclick="x"&gt;3'],
  ['##一、标题\n#标签', '<h2>一、标题</h2>\n<p>#标签</p>'],
  ['[注]: 仅供参考。', '[注]: 仅供参考。'],
  ['[a][1]\n\n[1]: https://a.b', '<a href="https://a.b"'],
  ['it costs $5 or $6, $ 7 or $ 8', 'it costs $5 or $6, $ 7 or $ 8'],
  ['let $ n $ be', '<annotation encoding="application/x-tex">n</annotation>'],
  ['$x$ and `$y$`', '<code>$y$</code>'],
  ['[[3]](https://a.b "the passage")', '<a class="cite" href="https://a.b" data-quote="the passage"'],
  ['[³](https://a.b)', 'rel="noreferrer">3</a>'],
  [
    'so [1](https://a.b "a "good" day").',
    'data-quote="a &quot;good&quot; day" target="_blank" rel="noreferrer">1</a>.',
  ],
  ['[1](https://a.b "a" ) so [2](https://a.b "b")', '1</a> so <a class="cite"'],
  ['[song](https://a.b/c.mp3)', '<span class="mf-sub">音频 · a.b · 点击加载</span>'],
  ['![cat](zivel-file://att/a.png)', 'data-src="zivel-file://att/a.png"'],
  ['![clip](zivel-file://att/a.avi)', 'data-media-open="" role="button"'],
  ['> [!WARNING]\n> Wet paint', '<blockquote>\n<p><strong>注意</strong><br>Wet paint</p>'],
  ['> [!note]\n>\n> - a', '<p><strong>说明</strong></p>\n<ul>'],
  ['> [!42] is the answer', '<p>[!42] is'],
  ['- [x] done', '<li class="task-item"><span class="task done"'],
  ['| a | b |\n|---|---|\n| 4 °C | 1.5 kg |', '<td>4 °C</td>\n<td align="right">1.5 kg</td>'],
  ['| a | b |\n|---|---|\n| $P(A|B)$ | last |', '<td>last</td>'],
  ['| a | b |\n|---|---|\n| `ps | grep x` | last |', '<td><code>ps | grep x</code></td>'],
  ['|a|b|\n|-|-|\n|$5|$x|', '<td>$x</td>'],
  ['*（笑）*你好，*他说：*“好”', '<em>（笑）</em>你好，<em>他说：</em>“好”'],
  ['标有*的为必填，*的为选填，*的可空。', '标有*的为必填，*的为选填，*的可空。'],
  ['In C:\\Jörg Müller\\.ssh\\_a und *\\\\nas\\#1*', 'In C:\\Jörg Müller\\.ssh\\_a und <em>\\\\nas\\#1</em>'],
  ['So [*it*](C:\\Mia Roth\\.a (1).pdf).', '<span data-path="C:\\Mia Roth\\.a (1).pdf" data-tip='],
  ['[it](file:///C:/a%20b.txt)', 'data-tip="C:/a b.txt">it</span>'],
  ['[main.ts](src/main.ts#L12)', 'data-tip="src/main.ts:12">main.ts</span>'],
  ['[it](main.ts:12)', 'data-path="main.ts:12"'],
  ['[it](file://nas/my files/a.pdf)', 'data-path="//nas/my files/a.pdf"'],
  ['[it](file:///home/mia/a.pdf)', 'data-path="/home/mia/a.pdf"'],
  ['[it](javascript:alert)', '<p>it</p>'],
  ['C:\\\\a\\\\.b, \\\\\\\\nas\\\\c, 1\\. für:\\$5', 'C:\\a\\.b, \\\\nas\\c, 1. für:$5'],
])('%j becomes %s', (text, part) => {
  expect(html(text)).toContain(part)
})

// The selector says where the formulas must stand, the number how many elements it finds.
// `ol:only-child > li` with 3 fails if a formula ends the list early, because a second list would
// begin after it. In the long row the seven are the four in backslashes, `$5 - x$`, `$3, 4$` and
// `$ 5 $`; `$5 - $6` is none because a digit follows the second dollar.
test.each([
  ['1. First:\n   \\[ x \\]\n   so\n2. Next:\n\n   \\[\n   y\n   \\]\n3. Last', 'ol:only-child > li', 3],
  ['- so\n  - \\[ x \\] and\n    \\begin{align}y\\end{align}\n  - last', 'ul ul > li:first-child > .math-block', 2],
  ['> so\n> \\[\n> x\n> \\]\n> is', 'blockquote:only-child > .math-block', 1],
  ['| a | b |\n|---|---|\n| \\[ x \\] | c |', 'td:first-child > .math', 1],
  ['So:\n\n    \\[ x \\].', '.math-block:last-child', 1],
  [
    '\\(3x + 2\\), \\(2 n\\), \\(a\n+ b\\), \\(k\\)2, $5 - x$, $3, 4$ and $ 5 $, not $5 - $6, $ 7 or $ 8, $9 a day or ``\\(x\\)``',
    '.math',
    7,
  ],
  ['5 $ - 10 $, 3 $ a 4 $, [c](https://a.b/c_\\(d\\)), <b title="\\(e\\)">, \\(x\\)', '.math', 1],
])('the formulas of %j stay where they are written', (text, place, count) => {
  expect(markdownNodes(markdownBlocks(normalizeMathDelimiters(text)).tokens).querySelectorAll(place)).toHaveLength(
    count,
  )
})

/**
 * Holds three backticks inside a string and a formula after the fence. Within four backticks all
 * of it is code, so there only the `\(x\)` after the outer fence counts.
 */
const readme = '```py\nline.startswith("```") \\[a\\]\n```\n\\( b \\)'
// The number counts the formulas outside the code. Every row needs `\[` somewhere in its code, as
// the last check asks for it.
test.each([
  ['three signs within the code', '```py\nif a.startswith("```"):\n  b = r"\\[ \\( x \\) \\]"\n```', 0],
  ['more signs around it', `\`\`\`\`md\n${readme}\n\`\`\`\`\n\\(x\\)`, 1],
  ['unfinished', '\\(x\\)\n\n~~~~\n~~~\n\\[ a \\]', 1],
  ['in a list', '1. So:\n\n   ```sh\n   grep "\\[a\\]" "```"\n       ```\n   ```\n   \\[ x \\]\n2. Next', 1],
  ['unfinished in a list', '- ```\n  \\[ a \\]\n\nSo \\(x\\)', 1],
  ['unfinished in a quotation', '> ```\n> \\[ a \\]\n\nSo \\(x\\)', 1],
  ['set in by blanks', 'So:\n\n    r"\\( a \\)"\n    r"\\[a\\]"\n\nand `\\[`', 0],
  ['in a line', 'so ``\\[ ` \\]`` or `"```" \\[ a \\]`, \\(x\\)', 1],
])('code stays letter for letter, and formulas beside it are set: %s', (_, text, formulas) => {
  const nodes = markdownNodes(markdownBlocks(normalizeMathDelimiters(text)).tokens)
  const written = markdownNodes(markdownBlocks(text).tokens)
  const codeIn = (all: DocumentFragment) => [...all.querySelectorAll('code')].map(code => code.textContent)
  // The same text read without normalizing is the measure: a delimiter changed inside code and not
  // changed back would show here.
  expect(codeIn(nodes)).toEqual(codeIn(written))
  // Without the look for `\[`, two empty lists of code would pass as equal.
  expect([codeIn(nodes).join().includes('\\['), nodes.querySelectorAll('.math').length]).toEqual([true, formulas])
})

test('formulas are set', () => {
  expect(html('so $x^2$ is').match(/class="katex"/g)).toHaveLength(1)
  expect(html('$$\nx^2\n$$')).toContain('katex-display')
  expect(html('$\\href{javascript:alert(1)}{x}$')).not.toContain('href=')
  // Two backslashes end a row, so neither `\\[4pt]` nor `\\(c)` may open a formula. The `\[x\]`
  // after them does, and gets line breaks on both sides because words stand before and after it.
  const rows = '$$\na \\\\[4pt] b \\\\(c)\n$$\n'
  expect(normalizeMathDelimiters(`${rows}so \\[x\\] and y`)).toBe(`${rows}so \n$$\nx\n$$\n and y`)
})

test.each([
  ['\\ce{2H2 + O2 -> 2H2O}', ''],
  ['20%', '%'],
  ['\\text{user_id, user_x}', 'user_id'],
  ['\\begin{equation}\\label{eq:1} x \\end{equation}', 'x'],
  ['\\begin{multline} a \\\\ b \\end{multline}', 'b'],
  ['\\begin{flalign*} a &= b \\end{flalign*}', 'b'],
  ['\\begin{eqnarray} a &\\le& b \\\\ c &=& d \\end{eqnarray}', 'd'],
])('%j is set without an error', (tex, part) => {
  const set = renderMath(tex, true)
  expect(set).toContain(part)
  // Faults don't throw, they are coloured with `errorColor`, so the name of that colour in the
  // output is the sign of one.
  expect(set).not.toContain('--danger')
  expect(set).not.toContain('eqn-num') // counted by itself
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
  // Looks at parsed attributes, not at the string: text such as `onerror=` may well be shown as
  // words.
  const attributes = [...box.querySelectorAll('*')].flatMap(element => [...element.attributes])
  expect(box.querySelector('script, style, iframe, object, form')).toBeNull()
  expect(attributes.filter(({ name }) => name.startsWith('on'))).toEqual([])
  expect(attributes.filter(({ value }) => /^\s*(javascript|data:text)/i.test(value))).toEqual([])
})

test('what would come from the web shows its host, until the user has loaded just that', () => {
  const addresses = [
    'https://a.b/c.png?d=1',
    'http:a.b/c.png',
    'HTTPS://a.b/c.mp4',
    'https://a.b/c.mp3',
    'https://a.b/c.avi',
  ]
  const text = addresses.map(address => `![x](${address})`).join('\n')
  // The blank before `src` keeps `data-src` from matching. With no match the result is null, not
  // an empty list.
  const sources = () => html(text).match(/ src="[^"]*/g)
  expect(sources()).toBeNull()
  expect(html(text).match(/ · a\.b · /g)).toHaveLength(5)
  // Allows one address, query included; the four others on the same host must stay unloaded.
  allowFromWeb('https://a.b/c.png?d=1')
  expect(sources()).toEqual([' src="/web/https://a.b/c.png?d=1'])
  newChat()
  expect(sources()).toBeNull()
})

// Taken as Markdown, these would be 5000 quotations or lists, each inside the one before.
test.each(['>', '- '])('%j over and over shows as it is', mark => {
  expect(html(`${mark.repeat(5000)}x`)).toMatch(/^<p>(&gt;|- )+x<\/p>$/)
})

test('what has not changed keeps its nodes when more is written', () => {
  const box = document.createElement('div')
  const write = (text: string) => updateChildren(box, markdownNodes(markdownBlocks(text).tokens))
  write('- ![a](zivel-file://att/c.png)\n- one tw')
  const picture = box.querySelector('img')
  write('- ![a](zivel-file://att/c.png)\n- one **two**\n- three')
  // `toBe` asks for the very same node. A picture drawn anew would have equal HTML and pass the
  // next check.
  expect(box.querySelector('img')).toBe(picture)
  expect(box.innerHTML.trim()).toBe(html('- ![a](zivel-file://att/c.png)\n- one **two**\n- three'))
  write('one')
  expect(box.innerHTML.trim()).toBe('<p>one</p>')
})

test('text after the name of a tag is all there', () => {
  const box = document.createElement('div')
  box.innerHTML = html('a <code> element. While i<n holds &amp; <br>more')
  expect([box.textContent, box.querySelectorAll('br').length]).toEqual(['a <code> element. While i<n holds & more', 1])
})

// The name `forged` occurs only in the pieces, so an element, attribute or class called so must
// have come from the text.
test('no mixture of tags and Markdown brings an element or an attribute of its own, however far it is written', () => {
  const pieces = [
    ...['kbd', 'code', 'pre', 'script', 'textarea', 'a href="x"'].flatMap(tag => [`<${tag}>`, `</${tag}>`]),
    ...['<forged/', '<div/forged="1">', '<p/class="forged">', '<b forged', '" forged="', "' forged='"],
    ...['&lt;forged&gt;', '<!--', '-->', '<?', '<![CDATA[', '<br>', '<', '>', '\\', '$&', "$'", '{1}'],
    ...[' ', 'word', '注意：', '。', '\n', '\n\n', 'https://a.b/', '.mp3'],
    ...['**', '*', '~~', '`', '\n```', '$', '$$', '\\(', '\\)', '\n- ', '\n- [x] ', '\n> ', '\n# ', '|', '\n|-|\n'],
    ...['[', '![', ']', '](https://a.b/', '](zivel-file://att/a.avi)', ' "', ')', '\n[word]: '],
  ]
  // A fixed seed gives the same texts on every run, so a failure can be repeated. The products
  // stay below 2^53 and are therefore exact.
  let seed = 1
  const pick = () => {
    seed = (seed * 48_271) % 2_147_483_647
    return pieces[seed % pieces.length]
  }
  // The content of a template is inert: scripts in it don't run and pictures don't load, though
  // the HTML has not been cleaned.
  const box = document.createElement('template')
  const forged: string[] = []
  for (let round = 0; round < 600; round++) {
    // One reader serves a whole round, as the text grows by three pieces at a time up to 24. This
    // also tries what it keeps from one call to the next; the second argument turns false at the
    // last length.
    const reader = new BlockReader()
    let text = ''
    for (let length = 1; length <= 8; length++) {
      text += `${pick()}${pick()}${pick()}`
      box.innerHTML = markdownHtml(reader.blocks(text, length < 8).tokens) // before any cleaning
      if (box.content.querySelector('forged, kbd, b, script, textarea, [forged], .forged')) forged.push(text)
    }
  }
  // Three texts are enough to start from, and keep the message of a failure short.
  expect(forged.slice(0, 3)).toEqual([])
})

// Both blocks mix the two scripts. The list begins in Hebrew and gets `dir`, the paragraph begins
// in Latin letters and gets none.
test('what is copied for a letter or a mail says which paragraphs run from the right', () => {
  const copied = richCopyOf('1. אחת, Dana\n\nHello שלום').replace(/\n/g, '')
  expect(copied).toBe('<ol dir="rtl"><li>אחת, Dana</li></ol><p>Hello שלום</p>')
})
