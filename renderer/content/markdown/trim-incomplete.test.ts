import { expect, test } from 'vitest'
import { trimIncompleteMarkdown } from './trim-incomplete'

test.each([
  ['plain text', 'plain text'],
  // Citations, links and pictures.
  ['as shown [1', 'as shown '],
  ['as shown [[12]]', 'as shown '],
  ['see [the docs](https://a.b/c', 'see '],
  ['see [[3]](https://a.b "a quoted pass', 'see '],
  ['see [the docs](https://a.b/c) now', 'see [the docs](https://a.b/c) now'],
  ['look ![a long alt te', 'look '],
  // Formulas.
  ['so $x^2', 'so '],
  ['so $x^2$ is', 'so $x^2$ is'],
  ['it costs $5 and then', 'it costs $5 and then'],
  ['first\n$$\nx = 1', 'first\n'],
  ['echo $$ prints it.\n\nThen more', 'echo $$ prints it.\n\nThen more'],
  ['first \\[x', 'first '],
  ['first\n\\begin{align}\na &= b \\\\', 'first\n'],
  ['so $\\begin{align}', 'so '],
  ['the `\\begin{align}` is', 'the `\\begin{align}` is'],
  ['$$a \\\\[4pt] b$$ is', '$$a \\\\[4pt] b$$ is'],
  ['a `$` sign', 'a `$` sign'],
  // Emphasis shows at once, its stars don't.
  ['this is **very import', 'this is very import'],
  // Signs that begin a block.
  ['Points:\n-', 'Points:\n'],
  ['Points:\n- a\n2', 'Points:\n- a\n'],
  ['Code:\n\n``', 'Code:\n\n'],
  ['| a | b |\n| --', ''],
  ['| a | b |\n| -- | -- |\n', '| a | b |\n| -- | -- |\n'],
  ['| a | b |\n| -- | -- |\n| 1', '| a | b |\n| -- | -- |\n| 1'],
  // An open code block keeps every character but the signs of its own ends.
  ['```py', ''],
  ['```py\nprint("$x **[1', '```py\nprint("$x **[1'],
  ['```py\nprint()\n``', '```py\nprint()'],
  ['- so\n  ````md\n  ```\n  a \\[b', '- so\n  ````md\n  ```\n  a \\[b'],
])('%j shows as %j', (text, shown) => {
  expect(trimIncompleteMarkdown(text)).toBe(shown)
})
